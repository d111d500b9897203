#pragma once

class MainWorkbench;
struct PaletteLinks;

/// "Negativ" in the palette, and the negative dialog, which is open for as long as that is chosen.
void wireNegatives(MainWorkbench& workbench, PaletteLinks& palette);
