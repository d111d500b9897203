#pragma once

#include <QPixmap>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "imaging/geometry/orientation.h"

class QMimeData;
class QWidget;

/// The program's own format for pictures in a drag.
inline constexpr char multiImageFormat[] = "application/x-BL_MultiImage";

enum class EblDragSourceKind : std::int32_t {
  files = 2,  ///< from a folder list or a search; a path may be a folder
  album = 3,  ///< a whole album, by its folder
  overview = 4,
  albumPane = 5,
  outside = 6,  ///< files and folders from another program
  printList = 7,
  printPage = 8,
};

struct DraggedPicture {
  std::string path;
  std::optional<PreviewOrientation> orientation = {};  ///< as in `ListedPicture`
  Point offset = {};  ///< from the middle of the picture's cell to the pointer

  bool operator==(const DraggedPicture&) const = default;
};

struct PictureDrag {
  EblDragSourceKind kind = EblDragSourceKind::files;
  std::vector<DraggedPicture> pictures;

  bool operator==(const PictureDrag&) const = default;
};

PictureDrag dragOfPaths(EblDragSourceKind kind, const std::vector<std::string>& paths);

/// It offers nothing that another program takes.
std::unique_ptr<QMimeData> pictureDragData(const PictureDrag& drag);
/// Reads a drag of this process, or the local files and folders that another program offers. The latter have
/// the kind `outside` and must be accepted as a copy, so that their sender deletes nothing. The name of at
/// least one says that it is a picture or folder. Whoever takes the drop looks at the files, and names those
/// that he can't take, since the user may delete them afterwards. The answer is never an empty list.
std::optional<PictureDrag> readPictureDrag(const QMimeData& data);

/// Runs the drag until the user lets go. Whoever takes the drop does all the work, also for a move.
void startPictureDrag(QWidget& source, const PictureDrag& drag, const QPixmap& image = {},
                      QPoint hotSpot = {});
