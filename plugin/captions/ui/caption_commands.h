#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "captions/ui/rename_dialog.h"

/// What editing and renaming need of the rest of the program.
struct CaptionLinks {
  TaggedRecordFile& appStore;
  /// Frames and albums take the new captions over, and the open picture is read anew.
  std::function<void(std::span<const CaptionChange> changes)> onCaptionsMade = {};
};

// These run the dialog and then the work, and tell the user what failed.

void editIptcOfSelection(QWidget* owner, const std::vector<std::string>& paths, const CaptionLinks& links);
/// The answer is the folder that the files went to. It is empty when they stayed in theirs.
std::string runMoveAndRename(QWidget* owner, const std::vector<std::string>& paths, TargetAlbums albums,
                             const CaptionLinks& links);

/// Tells that some kinds of files take no caption, unless the user has ticked that off.
void showRenameNoticeOnce(QWidget* owner);
/// The same for the end of a run in the background.
std::function<void()> renameNoticeFor(QWidget* owner);
