#pragma once

#include <string>
#include <vector>

#include "batch/ui/job_links.h"
#include "captions/ui/caption_commands.h"

class AlbumShelf;
class MainWorkbench;
class Session;

/// All that follows a picture to its new name.
void wireCaptions(MainWorkbench& workbench);
/// The frame's caption. Where the file has none, the picture's album shows it.
void wireFrameCaption(MainWorkbench& workbench, AlbumShelf& shelf);
/// Looks up what was typed below these pictures in their albums. Each caption comes with the other data of
/// its file.
TypedCaption captionsTypedBelow(AlbumShelf& shelf, const std::vector<std::string>& paths);
/// The open picture's frames take what stands below it in its album by now, but for what was edited here.
void followTypedCaption(Session& session, AlbumShelf& shelf);
/// What `editIptcOfSelection` and `runMoveAndRename` need of the program.
CaptionLinks captionLinksOf(MainWorkbench& workbench, AlbumShelf& shelf);
