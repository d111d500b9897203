#pragma once

#include "browser/picture_supply.h"
#include "lighttable/ui/light_table_links.h"

class AlbumShelf;
class MainWorkbench;

/// Adds the commands for the light table and for the frame on the whole screen. Other topics fill their slots
/// of the links while they are wired; the window is made at its first use.
LightTableLinks& wireLightTable(MainWorkbench& workbench, AlbumShelf& shelf);

/// Gives thumbnails with the preferences and the monitor's colours of this moment.
PictureSupply pictureSupplyOf(MainWorkbench& workbench);
