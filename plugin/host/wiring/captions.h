#pragma once

#include "captions/ui/caption_commands.h"

class AlbumShelf;
class MainWorkbench;

/// The frame's caption, and all that follows a picture to its new name.
void wireCaptions(MainWorkbench& workbench);
/// What `editIptcOfSelection` and `runMoveAndRename` need of the program.
CaptionLinks captionLinksOf(MainWorkbench& workbench, AlbumShelf& shelf);
