#pragma once

class MainWorkbench;
class Proofing;
struct LightTableLinks;

/// Lets the light table open the print dialog.
void wirePrintLayout(MainWorkbench& workbench, LightTableLinks& lightTable, Proofing& proofing);
