#pragma once

#include <memory>
#include <optional>

#include "imaging/preview_pictures.h"
#include "imaging/statistics/bitmap_statistics.h"
#include "pipeline/preview/preview_view.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"
#include "settings/frames/frame_list.h"
#include "tonal/frame_place.h"

class FrameLook;
class MonitorColors;

/// The preview at one moment. It never changes; copies are cheap and any thread may keep and ask them.
struct RenderedPreview {
  /// The `source` of a camera file is developed here, so it must never go into the preview's caches.
  PreviewPictures pictures;
  /// What the window shows: in the monitor's colours, turned and mirrored, shaded outside the frames. Bytes
  /// are red, green, blue and 255.
  std::shared_ptr<const Bitmap> screen;
  /// In the quick views `darkest` and `brightest` this is what `findExtremePoint` gives, for the marker.
  std::optional<DibPixel> extremePoint;
  /// It tells the user why the soft proof that was asked for isn't shown.
  std::string softProofProblem;

  struct Colors {
    RgbColor before, after;
  };
  /// The mean of the square around a pixel of `screen`, without and with the corrections of the current
  /// frame, in the working space. It gives nothing outside the picture.
  std::optional<Colors> readColor(Point position, int radius) const;
  /// The darkest or brightest pixel of `pictures.corrected` in a frame without its border of `borderPercent`;
  /// of equal ones the last. Its position is one of `screen`.
  std::optional<DibPixel> findExtremePoint(const FrameSettings& frame, bool brightest,
                                           int borderPercent) const;
  /// Pixels of the working space as the monitor must get them; 32 bits.
  Bitmap toScreen(const Bitmap& bitmap) const;

  std::shared_ptr<const FrameLook> plainLook, currentLook;  ///< without and with corrections
  int sizeOfLookPixel = 1;  ///< so many pixels of the preview, across and down, are one for `currentLook`
  /// Where the current frame's colours depend on their surroundings, so that only the picture knows them.
  std::optional<FramePlace> placeOfDependentColors;
  std::shared_ptr<const MonitorColors> monitor;
};

/// Shows frames' corrections on the preview, by the steps of the run that delivers them. It keeps from call
/// to call whatever hasn't changed, so it is simply called after every change. One thread at a time.
class PreviewRenderer {
 public:
  PreviewRenderer();
  ~PreviewRenderer();

  /// `loaded` comes from `loadPreview`; the orientation of its geometry may have been changed since. The
  /// first frame is the current one and lies on top; without frames, `order.frame` fills the whole preview.
  /// `order.records` holds what any of them names. Throws `WorkFailed` or `WorkCancelled`.
  RenderedPreview render(const PreviewPictures& loaded, const RunOrder& order, const FrameList& frames,
                         const PreviewView& view, Progress& progress);

 private:
  struct Kept;
  std::unique_ptr<Kept> kept_;
};
