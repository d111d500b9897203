#pragma once

class MainWorkbench;
struct PaletteLinks;

/// While `Internal_IsInMARLDMode` is set, the compact window of the library `marld` stands in for palette and
/// tools.
void wireCompactWindow(MainWorkbench& workbench, const PaletteLinks& palette);
