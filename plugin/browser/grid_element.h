#pragma once

#include <QPoint>
#include <optional>
#include <string>
#include <vector>

#include "imaging/geometry/orientation.h"
#include "thumbnails/folder_listing.h"
#include "thumbnails/readability.h"

/// One picture of a `CblThumbnailGrid`.
struct CblRotatableElement {
  PictureFile file;
  QPoint place = {};  ///< the top left corner of its cell
  /// It has no value until the file's own is known, which it then takes.
  std::optional<PreviewOrientation> orientation = {};
  Readability readability = Readability::unknown;
  std::string caption = {};
  bool isSelected = false;
  bool isMarked = false;
  bool isEdited = false;
  bool isCached = false;     ///< the cache holds the decoded camera file
  bool isHidden = false;     ///< its file is still to be copied into the album
  bool isDuplicate = false;  ///< another element has the same file name
  std::optional<float> progress = {};

  /// Tells whether it is shown otherwise than its pixels are stored.
  bool hasPendingOrientation() const {
    return orientation && orientationEntry(*orientation) != OrientationEntry();
  }
};
using GridElements = std::vector<CblRotatableElement>;

enum class EblItemFilter { all, selected, unreadable, marked, pendingOrientation };

/// No filter lets a hidden element pass.
inline bool passesFilter(const CblRotatableElement& element, EblItemFilter filter) {
  if (element.isHidden) return false;
  switch (filter) {
    case EblItemFilter::selected:
      return element.isSelected;
    case EblItemFilter::unreadable:
      return element.readability == Readability::damaged;
    case EblItemFilter::marked:
      return element.isMarked;
    case EblItemFilter::pendingOrientation:
      return element.hasPendingOrientation();
    default:
      return true;
  }
}
