#pragma once

class MainWorkbench;
struct LightTableLinks;

/// The button that prints the current frame, and the light table's contact sheets.
void wirePrinting(MainWorkbench& workbench, LightTableLinks& lightTable);
