#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "interfaces/dialog_library.h"
#include "interfaces/hot_folder.h"

// What the library `marld` offers for the window of the hot folders. The window edits the list and shows the
// progress; the caller does the work.

constexpr std::int32_t mostHotFolders = 100;

/// The values of `HotFolderRecord::fileFormat` and `HotFolderRecord::sizeMode`.
namespace hot_folder_format {
inline constexpr std::int32_t tiff = 0, jpeg = 1, jpeg2000 = 2;
}
namespace hot_folder_size {
inline constexpr std::int32_t unchanged = 0, byResolution = 1, byScale = 2;
}

/// A settings set or an option set that the user can choose. The id 0 describes the current settings.
struct HotFolderChoiceEntry {
  std::int32_t id = 0;
  std::string name = {}, description = {};
};

/// The window asks something of the caller.
struct HotFolderRequest {
  enum class Kind : std::int32_t {
    leave = 0,
    guideMovie = 1,
    start = 2,
    stop = 3,
    synchronize = 4,    ///< `records` holds the whole list.
    formatOptions = 5,  ///< `records` holds the selected entry.
    cancelAndLeave = 6  ///< The user has closed the window.
  };
  Kind kind{};
  std::vector<HotFolderRecord> records = {};
};

struct HotFolderBlock {
  /// It runs inside the window's own event, so it queues whatever calls the library again.
  std::function<void(const HotFolderRequest&)> callback = {};
  std::string title = {};
  std::vector<HotFolderChoiceEntry> settingsChoices = {}, optionChoices = {};
  std::vector<HotFolderRecord> records = {};
  std::int32_t maxRecords = 0;  ///< 0 stands for `mostHotFolders`.
  bool hasGuideMovie = false;
};

enum class HotFolderSignal : std::int32_t {
  close = 0,
  activate = 1,
  status = 2,           ///< string
  progressStatus = 3,   ///< string
  progressWork = 4,     ///< string
  progressValue = 5,    ///< double, from 0 to 1
  jpegOptions = 6,      ///< JPEGOptions, for the selected entry
  jpeg2000Options = 7,  ///< JPEG2000Options, for the selected entry
  problem = 8,          ///< string; it stays in the status line until the next one, or the next start
  startRefused = 9      ///< string; the window is stopped again and shows the reason
};
using HotFolderMessage =
    BridgeSignalMessage<HotFolderSignal, double, std::string, JPEGOptions, JPEG2000Options>;

struct HotFolderPicture {
  std::int32_t rows = 0, columns = 0;
  std::span<const std::uint32_t> pixels = {};  ///< They are 0xffRRGGBB, row after row.
};

/// `createHotFolderDialog` makes the window anew and shows it; null stands for an empty block.
using HotFolderBlockExport = void(const HotFolderBlock* block);
/// `signalToHotFolderDialog`
using HotFolderMessageExport = void(const HotFolderMessage* message);
/// `signalImageToHotFolderDialog`; null clears the picture.
using HotFolderPictureExport = void(const HotFolderPicture* picture);
