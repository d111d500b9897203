#pragma once

#include <memory>
#include <mutex>
#include <optional>

#include "retouch/defect_detail.h"
#include "retouch/defect_removal.h"
#include "workbench/detail/detail_geometry.h"
#include "workbench/workbench.h"

/// The preferences keep these numbers.
enum class DustView { original = 0, marked = 1, corrected = 2 };

/// A part of the frame at its full size, as the user sees it: turned and mirrored.
struct DustPictures {
  Rect pixels;  ///< of the whole picture, as `DetailGeometry` counts them
  Bitmap cleaned;
  /// The same objects for as long as the part is the same. `infrared` is null until a layer has used it.
  std::shared_ptr<const Bitmap> original, infrared;
};

/// Makes the pictures of the dust dialog, on any thread. It keeps what a slider doesn't change: the last
/// detail as the earlier layers leave it, and what it has learnt of the whole infrared channel. Every
/// operation throws as the road does.
class DustRenderer {
 public:
  /// Only the layers of `frame` may change from call to call.
  DustRenderer(const FrameSettings& frame, const PictureFacts& picture, Road road);

  /// The whole frame, reduced to fit a square.
  Bitmap renderOverview(int side, Progress& progress) const;

  /// The layers before the current one are removed; that one is shown as `view` says.
  DustPictures render(const Rect& pixels, const DefectLayerBlock& layers, DustView view, const DustRoad& dust,
                      Progress& progress);

  /// The layer with the values that the picture suggests; without infrared, its part `pixels`.
  DefectRemovalSettings estimate(DefectRemovalSettings layer, const Rect& pixels, const DustRoad& dust,
                                 Progress& progress);

 private:
  struct Detail {
    Rect pixels;
    Image<std::uint8_t> samples;
    std::shared_ptr<const Bitmap> original = {}, infrared = {};
    std::vector<DefectLayer> earlierLayers = {};
    Image<std::uint8_t> afterEarlierLayers = {};
  };
  struct InfraredStudy {
    std::unique_ptr<ScratchPicture> channel;
    InfraredScan scan;
    Point shift;
    InfraredStatistics statistics;
  };

  void readDetail(const Rect& pixels, Progress& progress);
  Image<std::uint8_t> afterLayers(const std::vector<DefectLayer>& layers, const DustRoad& dust,
                                  Progress& progress);
  void applyLayer(Image<std::uint8_t>& samples, const DefectLayer& layer, DustView view, const DustRoad& dust,
                  Progress& progress);
  const InfraredStudy& studyInfrared(const DustRoad& dust, Progress& progress);
  /// A part among the pixels of the frame as it lies in the file.
  Rect placeInFrame(const Rect& pixels) const;
  Bitmap asSeen(ImageView<const std::uint8_t> samples) const;

  const FrameSettings frame_;
  const DeviceDescription device_;
  const DetailGeometry geometry_;
  const Road road_;

  std::mutex mutex_;
  std::optional<Detail> detail_;
  std::optional<InfraredStudy> infrared_;
};
