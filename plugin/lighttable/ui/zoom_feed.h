#pragma once

#include <QImage>
#include <array>
#include <functional>
#include <optional>

#include "browser/picture_supply.h"
#include "lighttable/large_picture.h"
#include "thumbnails/folder_listing.h"
#include "widgets/background_work.h"

/// A picture for the large view.
struct ZoomItem {
  PictureFile file;
  std::optional<PreviewOrientation> orientation = {};  ///< as in `ListedPicture`
  QImage thumbnail = {};                               ///< what is shown at once
};

/// Reads the sharp picture of the large view, and that of the next one ahead. The newest request wins, so a
/// held key builds no queue.
class ZoomFeed {
 public:
  /// What is known of a picture so far.
  struct Picture {
    QImage fitted;
    std::shared_ptr<const LargePicture> whole;
    std::optional<PreviewOrientation> fileOrientation;
    bool isDraft = false;
    std::string failure;
    std::optional<float> progress;  ///< of decoding a camera file
  };

  explicit ZoomFeed(const PictureSupply* supply) : supply_(*supply) {}

  /// Without a room all pixels are read. Nothing is read again that is there or on its way.
  void want(const ZoomItem& item, const ZoomItem* ahead, std::optional<PixelSize> room);
  void clear();
  const Picture& current() const { return slots_[current_].picture; }
  bool isBusy() const {
    return slots_[0].reading.isBusy() || slots_[1].reading.isBusy() || converting_.isBusy();
  }

  std::function<void()> onChange;
  /// The cache holds the camera file now.
  std::function<void(const std::string& path)> onConverted;

 private:
  struct Slot {
    PictureFile file;
    ZoomPreviewRequest request;
    Picture picture;
    BackgroundWork reading;

    bool serves(const ZoomItem& item, std::optional<PixelSize> room) const;
  };

  void fill(Slot& slot, const ZoomItem& item, std::optional<PixelSize> room);
  void read(Slot& slot, BackgroundWork& work, bool mayConvert);
  void convertIfDue();

  const PictureSupply& supply_;
  std::size_t current_ = 0;
  std::array<Slot, 2> slots_;
  /// Decoding a camera file is slow to stop, and must not keep the next picture waiting.
  BackgroundWork converting_;
};
