#pragma once

#include <QPoint>

#include "colorcorrection/sector_grid.h"
#include "widgets/edit.h"
#include "workbench/preset_list.h"

/// Gives the presets of the whole grid, for the kind that it has now. Their import brings the presets of
/// sectors along.
Presets gridPresets(Edit<SectorGrid>& grid);

/// Offers the presets of one sector at a place of the screen, and does what the user chooses.
void showSectorPresetMenu(QWidget& owner, QPoint place, TaggedRecordFile& store, Edit<SectorGrid>& grid,
                          int sector);

/// Such as "Rot-Gelb"; `hue` is a multiple of 30 degrees.
std::string sectorName(int hue);
