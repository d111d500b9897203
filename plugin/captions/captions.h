#pragma once

#include <span>
#include <string>
#include <vector>

#include "document/iptc_store.h"
#include "filing/filing.h"
#include "imagefiles/tags/iptc_block.h"
#include "session/recent_images.h"

// A picture's caption may stand in its file, in the shared store, and with its frames. Any thread may use all
// this.

/// Looks captions up as they were stored when the object was made.
class CaptionFinder {
 public:
  CaptionFinder();

  /// This is the caption to edit: the one that the file couldn't take, else the file's own, else its first
  /// frame's. A file that has just been copied or moved is also looked for under `formerPath`.
  CblIptcBlock findForFile(const std::string& path, const std::string& formerPath = {}) const;
  /// This is the caption to print: the first frame's comes first.
  CblIptcBlock findForOutput(const std::string& path) const;

 private:
  CblIptcBlock findInFrames(const std::string& path) const;

  IptcStore store_;
  std::vector<RecentImage> recent_;
};

struct CaptionChange {
  std::string path;
  CblIptcBlock before, after;
};

struct CaptionReport {
  /// These captions are in their files or in the store. The picture's frames are still to follow.
  std::vector<CaptionChange> made;
  std::vector<FileFailure> failures;
  bool someTakeNoData = false;
  std::size_t storedCount = 0;  ///< So many captions went into the store.
};

/// Writes each block into its file, unless the file has it already. Where the file doesn't take it, the store
/// does. Cancelling works between files. The results are added to `report`.
void writeCaptions(std::span<const CaptionChange> changes, Progress& progress, CaptionReport& report);

/// The message is empty when nothing failed.
std::string describeCaptionFailures(const CaptionReport& report);

/// The frames of the picture that have the old caption get the new one.
bool changeFrameCaptions(TaggedRecordFile& deviceStore, const CaptionChange& change);

/// Lets the store's entries follow their pictures.
void followInCaptionStore(std::span<const FiledPicture> changes);
