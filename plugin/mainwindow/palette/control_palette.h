#pragma once

#include "mainwindow/palette/palette_links.h"

class MainWorkbench;

/// Puts the palette and the densitometer beside the preview, and adds their commands. The links live as long
/// as the workbench.
PaletteLinks& addControlPalette(MainWorkbench& workbench);
