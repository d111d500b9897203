#pragma once

class AlbumShelf;
class MainWorkbench;
struct LightTableLinks;
struct PaletteLinks;

/// Adds the job manager's button, and lets the edit mode take over "Scan" and "Beenden". It comes after the
/// topics whose guards may refuse these, so that nobody is asked a question in vain.
void wireJobs(MainWorkbench& workbench, PaletteLinks& palette, LightTableLinks& lightTable,
              AlbumShelf& shelf);
