#pragma once

class MainWorkbench;

/// The button that prints the current frame.
void wirePrinting(MainWorkbench& workbench);
