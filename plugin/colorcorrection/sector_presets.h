#pragma once

#include <optional>

#include "colorcorrection/sector_grid.h"
#include "settings/stores/presets.h"

// Presets of selective corrections, in the application store: of a whole grid, or of one sector. The record
// of a sector is that of a grid in which all others are 0.

RecordType gridPresetType(int sectors);
RecordType sectorPresetType(int sectors, int sector);

RecordBytes recordOfGrid(const SectorGrid& grid);
RecordBytes recordOfSector(const SectorGrid& grid, int sector);
/// It gives nothing when it isn't a record for so many sectors.
std::optional<SectorGrid> gridOfRecord(const RecordBytes& record, int sectors);

/// The presets of single sectors that come with the program. Those for six sectors get their values back; of
/// those for twelve, a sector gets its own while it has none at all. A store that has them isn't written to.
bool installFactorySectorPresets(TaggedRecordFile& store);
