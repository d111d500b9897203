#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "document/frame_iptc.h"
#include "document/iptc_store.h"
#include "filing/filing.h"
#include "imagefiles/picture_print.h"
#include "imagefiles/tags/iptc_block.h"
#include "session/picture_stores.h"

// A picture's caption can stand in its file, in the store for files that take none, with its frames, and
// below the picture in an album. `CaptionFinder::find` alone says which of them holds. Any thread may use all
// this.

struct CaptionedFile {
  std::string path;
  std::string formerPath = {};  ///< The file has just been copied or moved from here.
  std::string typed = {};       ///< The user has typed this below the picture in its album.
};

struct FoundCaption {
  CblIptcBlock holding;  ///< This is the caption to show, to edit and to take along.
  /// The file says this, or the store for a file that takes none. Where there is no caption, what was typed
  /// for the picture's only frame adds what is missing.
  CblIptcBlock ofFile;
  bool isOfFrame = false;  ///< So the text of `ofFile` stands in no file.

  /// What the user has done to the picture's caption by typing in the album. Its other data are those of
  /// `block`.
  IptcEdit typedInAlbum(const CblIptcBlock& block) const;
};

/// Looks captions up as they were stored when the object was made.
class CaptionFinder {
 public:
  /// A caption that was typed in an album is newer than the file's. Throws `WorkFailed` when the file can't
  /// be read.
  FoundCaption find(const CaptionedFile& file) const;
  /// This is the caption to print. What was edited for the picture's only frame comes first.
  CblIptcBlock findForOutput(const CaptionedFile& file) const;
  const IptcStore& store() const { return store_; }
  const PictureStores& pictureStores() const { return stores_; }

 private:
  IptcStore store_;
  PictureStores stores_;
};

/// An album shows so many bytes of a caption.
constexpr std::size_t longestAlbumCaption = 255;
/// The caption as an album shows it: cut, and with "\n" between its lines.
std::string albumCaptionOf(const CblIptcBlock& block);

struct CaptionChange {
  std::string path;
  CblIptcBlock before, after;
  bool replacesTyped = false;   ///< What was typed in the album gives way to the new caption.
  std::string formerPath = {};  ///< The file has just been copied or moved from here.
  /// The file was like this when `before` was read. What another program has written into it since stays,
  /// where `after` changes nothing.
  std::optional<PictureMark> readAs = {};
  std::string typed = {};  ///< This stood below the picture in its album, and so was shown as its caption.
};

struct CaptionReport {
  /// These captions are in their files or in the store.
  std::vector<CaptionChange> made;
  std::vector<FileFailure> failures;
  bool someTakeNoData = false;  ///< Their captions are in the store.
};

/// The picture's frames follow what the user has done to its caption, but for what was edited there.
void followCaption(TaggedRecordFile& pictureStore, const CaptionChange& change);

/// Writes each block into its file, unless the file has it already. Where the file doesn't take it, the store
/// does. Cancelling works between files. The results are added to `report`.
void writeCaptions(std::span<const CaptionChange> changes, Progress& progress, CaptionReport& report);

/// What was typed below pictures in their albums, by the pictures' paths.
using TypedCaptions = std::map<std::string, std::string>;

/// Adds `added` to the caption of a picture that was just filed, and to its sidecar's. What was typed in the
/// album goes into the files when they leave it.
void captionFiledPicture(const CaptionFinder& finder, const FiledPicture& filed, const TypedCaptions& typed,
                         const CblIptcBlock& added, CaptionReport& report);

/// Files pictures and does the above for each. Where a picture's album alone knows what was typed there, its
/// source goes only when that stands with the copy. One that goes to another disk takes its store along.
void filePicturesWithCaptions(std::vector<FilingOrder> orders, const TypedCaptions& typed,
                              const CblIptcBlock& added, Progress& progress, CaptionReport& report,
                              const OnFiled& onFiled);

/// The message is empty when nothing failed.
std::string describeCaptionFailures(const CaptionReport& report);

/// Lets the store's entries follow their pictures.
void followInCaptionStore(std::span<const FiledPicture> changes);
