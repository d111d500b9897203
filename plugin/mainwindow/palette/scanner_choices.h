#pragma once

class CblDialog;
class MainWorkbench;

// What the general page offers only for a scanner.

/// The frame that a batch uses for landscape or for portrait originals, as a combo box.
void fillBatchFrames(const CblDialog& page, int combo, MainWorkbench& workbench, bool isLandscape);
/// Takes the chosen entry, which may also save the current frame's place or delete saved ones.
void chooseBatchFrame(CblDialog& page, int combo, MainWorkbench& workbench, bool isLandscape);

/// Asks how many sheets the feeder takes at most.
void runFeederCountDialog(MainWorkbench& workbench);
