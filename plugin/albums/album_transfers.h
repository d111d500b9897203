#pragma once

#include <set>
#include <string>
#include <vector>

#include "albums/album.h"
#include "albums/copy_queue.h"
#include "imagefiles/tags/iptc_block.h"

// The runs that bring pictures into an album and out of it. No copy changes its source. `onSomeTakeNoData` is
// called at the end when a caption could only be stored beside its file.

/// A taken name gets a number behind it.
CopyRun albumCopyRun(std::vector<AlbumEntry> entries, const std::string& folder);

struct AlbumExport {
  std::vector<AlbumEntry> entries;
  std::string folder;
  std::vector<std::string> replaced = {};  ///< The user has agreed to replace these files.
};
/// The files that stand where the pictures and their sidecars would go.
std::vector<std::string> findReplacedFiles(const AlbumExport& order);
CopyRun albumExportRun(AlbumExport order, std::function<void()> onSomeTakeNoData = {});

/// Tells of copies that lie otherwise than their album has shown the pictures.
std::string describeUnturned(const std::vector<std::string>& paths);

/// Tells of files that only the disk shows, such as films, PDF files and pictures of unknown kinds. Whoever
/// has moved or exported all that was seen takes the folder for empty, and deletes it.
std::string describeUnseenFiles(const std::string& folder);

struct FolderOrder {
  std::vector<std::string> paths;
  std::string folder;
  Transfer transfer = Transfer::copy;
  std::set<std::string> turned = {};  ///< An album alone shows these turned.
};
/// A taken name gets a number behind it; moving into the own folder does nothing.
CopyRun folderRun(FolderOrder order, std::function<void()> onSomeTakeNoData = {});

struct CardImport {
  std::string source;  ///< All pictures in this folder and below it are copied.
  std::string folder;
  std::string nameTemplate = {};
  CblIptcBlock addedIptc = {};
  bool needsDisk = false;  ///< The folder is where a disk is mounted.
};
CopyRun cardImportRun(CardImport order, std::function<void()> onSomeTakeNoData = {});
