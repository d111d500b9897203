#pragma once

class MainWorkbench;
struct PaletteLinks;

/// The image automatic: its button, the list of image types, and its run after a new preview.
void wireAutomatic(MainWorkbench& workbench, PaletteLinks& palette);

/// Runs it on the current frame, unless that has no tones or there is no preview.
void correctFrameIfPossible(MainWorkbench& workbench);
