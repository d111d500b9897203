#pragma once

#include <span>

#include "captions/ui/caption_commands.h"

class AlbumShelf;
class MainWorkbench;

/// All that follows a picture to its new name.
void wireCaptions(MainWorkbench& workbench);
/// The frame's caption. Where the file has none, the picture's album shows it.
void wireFrameCaption(MainWorkbench& workbench, AlbumShelf& shelf);
/// The open picture is read anew when its caption is among these. Others follow when they are opened next.
void followCaptionOfOpenPicture(MainWorkbench& workbench, std::span<const CaptionChange> changes);
/// What `editIptcOfSelection` and `runMoveAndRename` need of the program.
CaptionLinks captionLinksOf(MainWorkbench& workbench, AlbumShelf& shelf);
