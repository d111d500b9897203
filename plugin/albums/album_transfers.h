#pragma once

#include <string>
#include <vector>

#include "albums/album.h"
#include "albums/copy_queue.h"
#include "imagefiles/tags/iptc_block.h"

// The runs that bring pictures into an album and out of it. None of them changes a source.

/// A taken name gets a number behind it. The copy of a JPEG picture that is shown turned is turned.
CopyRun albumCopyRun(std::vector<AlbumEntry> entries, const std::string& folder);

struct AlbumExport {
  std::vector<AlbumEntry> entries;
  std::string folder;
  /// The user has agreed that the files of these entries' names are replaced.
  std::vector<AlbumEntryId> replacing = {};
};
/// The entries whose picture or sidecar would replace another file.
std::vector<AlbumEntryId> findExistingTargets(const AlbumExport& order);
/// A caption that the user has changed in the album is written into the copy.
CopyRun albumExportRun(AlbumExport order);

struct CardImport {
  std::string source;  ///< All pictures in this folder and below it are copied.
  std::string folder;
  std::string nameTemplate = {};
  CblIptcBlock addedIptc = {};
};
/// `onSomeTakeNoData` is called at the end when a caption could only be stored beside its file.
CopyRun cardImportRun(CardImport order, std::function<void()> onSomeTakeNoData = {});
