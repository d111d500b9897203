#pragma once

#include "mainwindow/palette/palette_links.h"

class MainWorkbench;

/// Puts the palette beside the preview, and adds its commands.
PaletteLinks& addControlPalette(MainWorkbench& workbench);
