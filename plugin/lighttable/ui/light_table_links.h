#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "imaging/bitmap.h"
#include "platform/outcome.h"
#include "thumbnails/listed_picture.h"

class QWidget;

/// The pictures of both panes, in their order.
struct LightTablePictures {
  ListedPictures album, overview;
  std::string albumFolder, overviewFolder;
};

/// What the light table needs of the rest of the program; `host/wiring` fills it in. An empty slot has no
/// button and no menu entry. `owner` is the light table's window.
struct LightTableLinks {
  // The main window.
  /// Opens the picture, turned as `orientation` says where it has a value. It is false when the former one
  /// stays.
  std::function<bool(const ListedPicture& picture, bool isFromAlbum)> openPicture;
  std::function<std::string()> openPicturePath;
  /// Turns a JPEG file, so that it is shown like this from now on. Any thread may call it.
  std::function<Outcome(const std::string& path, const PreviewOrientation& shown)> turnFile;
  /// These files were turned, and the open one is read anew.
  std::function<void(const std::vector<std::string>& paths)> onPicturesTurned;
  /// Hides the light table and shows the other windows again.
  std::function<void()> goBack;
  std::function<void()> endProgram;
  std::function<std::optional<RgbColor>(QWidget* owner, RgbColor color)> pickColor;
  /// Asks, and deletes the decoded camera files of an album; of none for an empty name, all without a name.
  std::function<void(QWidget* owner, const std::optional<std::string>& album)> clearCache;

  // Other topics.
  /// Opens the job manager, or brings it to the front.
  std::function<void(QWidget* owner)> showJobManager;
  /// It gets the selected pictures.
  std::function<void(QWidget* owner, const ListedPictures& pictures)> editIptc;
  /// It gets the selected pictures of one pane, and answers with the folder that they went to; empty when the
  /// user cancelled or they stayed in theirs.
  std::function<std::string(QWidget* owner, const ListedPictures& pictures, const std::string& currentAlbum)>
      moveAndRename;
  /// It gets all pictures of one pane. The title is their folder; an album has none.
  std::function<void(QWidget* owner, const ListedPictures& pictures, const std::string& title)>
      printContactSheet;
  /// The light table is hidden while this runs.
  std::function<void(const LightTablePictures& pictures)> runPrintDialog;
};
