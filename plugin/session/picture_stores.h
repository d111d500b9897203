#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "imagefiles/picture_print.h"
#include "platform/progress.h"
#include "settings/stores/record_store.h"

// Every picture that was opened has a store with its frames, corrections, strokes and chosen profile. The
// store is found by the picture itself, so it stays with it whatever the picture's path is by now, and
// whatever has taken that path. The picture's caches have the name of its store.

/// Looks stores up as they were when the object was made. Any thread may have one of its own.
class PictureStores {
 public:
  PictureStores();

  struct Found {
    std::string name;
    /// The picture is a copy of another one, which still needs this store, or will when its disk is back.
    bool isShared = false;
    std::string picturePath = {};  ///< Here the picture was when the store was last in use.
    bool hasWork = false;          ///< The user has done more than look at the picture.
  };
  /// The newest store that was made for this very picture. A picture without one costs next to nothing.
  std::optional<Found> find(const std::string& picturePath) const;
  /// The same, opened for looking; it is closed when there is none.
  TaggedRecordFile open(const std::string& picturePath) const;
  /// The newest store of another picture that stood at this path, if the user has worked on that. A picture
  /// that was renamed has a store of its first name, which only the list of recent pictures tells.
  TaggedRecordFile openFormer(const std::string& picturePath, const PictureMark& mark,
                              const std::string& recentName) const;
  const std::vector<std::string>& names() const { return names_; }

 private:
  std::vector<std::string> names_;  ///< sorted
  std::unordered_multimap<std::uint32_t, std::size_t> byContent_;
};

/// The file's name, cut to what a record's name holds.
std::string imageDisplayName(std::string_view path);
std::string deviceStorePath(std::string_view storeName);
/// A free name for the store of this picture.
std::string newStoreName(const std::string& picturePath, const PictureMark& mark);
/// Renames the picture's store when its name no longer leads to the picture: earlier versions made it of the
/// path, and other programs' tags change the content bit by bit. Gives the name that it has then.
std::string renewStoreName(const std::string& storeName, const std::string& picturePath,
                           const PictureMark& mark);

/// Notes in a store which picture it belongs to.
void claimStore(TaggedRecordFile& store, const std::string& picturePath, const PictureMark& mark);
/// The path comes with the frames, since these have names that follow it.
void noteStorePath(TaggedRecordFile& store, const std::string& picturePath);
/// The user has worked on the picture. Its store stays then, however long ago the picture was opened.
void noteWork(TaggedRecordFile& store);

/// The stores of all pictures by their paths, each with the file name of its picture.
std::map<std::string, std::string> listPictureStores();
/// Deletes the store and the caches, unless they are in use.
void deletePictureStore(const std::string& storeName);
/// The same, but a store with the user's work or choice of a profile stays.
void forgetPicture(const std::string& storeName);
/// When the stores take more than this, those go whose pictures are gone, the oldest first, and those with
/// the user's work last.
void limitPictureStores(std::int64_t mostBytes, const Progress& progress = {});
constexpr std::int64_t largestPictureStores = 200 << 20;
