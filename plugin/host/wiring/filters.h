#pragma once

class MainWorkbench;
struct PaletteLinks;

/// Sharpening, descreening, grain removal and adaptive contrast.
void wireFilters(MainWorkbench& workbench, PaletteLinks& palette);
