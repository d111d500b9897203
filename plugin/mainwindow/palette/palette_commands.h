#pragma once

class MainWorkbench;
struct PaletteLinks;

// The commands that the palette has by itself.

/// They reset the corrections, all frames, and highlight and shadow.
void addResetCommands(MainWorkbench& workbench);
/// The pictures opened last, and the colour space of the output.
void addPaletteMenus(MainWorkbench& workbench, const PaletteLinks& links);
/// Tells those who tap Ctrl which keys have taken its place.
void addChangedKeysNotice(MainWorkbench& workbench);
