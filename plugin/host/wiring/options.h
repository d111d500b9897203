#pragma once

class MainWorkbench;
struct PaletteLinks;

void wireOptions(MainWorkbench& workbench, const PaletteLinks& palette);
