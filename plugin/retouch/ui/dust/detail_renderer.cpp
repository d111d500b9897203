#include "retouch/ui/dust/detail_renderer.h"

#include "imaging/parallel_rows.h"
#include "imaging/resampling/orient_rows.h"
#include "platform/string_table.h"
#include "retouch/infrared/infrared_tuning.h"
#include "retouch/infrared/shift_search.h"
#include "retouch/software/automatic_detection.h"

namespace {

enum Text { readingInfrared = 16052, readingVisible = 16053, initializing = 16202 };

/// Dust is judged in 8 bits, and before the picture is sharpened.
FrameSettings forJudging(FrameSettings frame) {
  frame.setUprightRect(frame.scanRect());
  frame.bitDepth = 8;
  frame.rawOutput = 0;
  frame.filterMode = EblFilterMode::none;
  frame.inScanFilter = 0;
  return frame;
}

/// The pixels that dust removal starts from.
FrameSettings beforeRemoval(FrameSettings frame) {
  frame.defectRemovalMode = DefectRemovalMode::off;
  frame.flipX = frame.flipY = 0;
  frame.quarterTurns = 0;
  return frame;
}

/// Empty for a layer whose mask is gone.
DefectRemovalOrder removalByLayer(FrameSettings frame, const DefectRemovalSettings& layer,
                                  const DustRoad& dust) {
  frame.defectSettings = {1, 1, {layer}};
  return dust.removalOf(frame);
}

/// Masks and samples count from the corner of the detail, so the exposed area has to as well.
InfraredStatistics statisticsFor(InfraredStatistics statistics, const Rect& detail) {
  statistics.exposed = offsetRect(statistics.exposed, -detail.left, -detail.top);
  return statistics;
}

}  // namespace

DustRenderer::DustRenderer(const FrameSettings& frame, const PictureFacts& picture, Road road)
    : frame_(forJudging(frame)),
      device_(describeDevice(picture)),
      geometry_(frame_, picture),
      road_(std::move(road)) {}

Bitmap DustRenderer::renderOverview(int side, Progress& progress) const {
  const Rect whole = geometry_.framePixels();
  const double reduction = std::min(double(side) / std::max(rectWidth(whole), rectHeight(whole)), 1.0);
  FrameSettings small = beforeRemoval(frame_);
  small.resolution = std::int16_t(std::ceil(small.resolution * reduction));
  return asSeen(readAllRows<std::uint8_t>(*road_(small, progress)).view());
}

DustPictures DustRenderer::render(const Rect& pixels, const DefectLayerBlock& layers, DustView view,
                                  const DustRoad& dust, Progress& progress) {
  const std::lock_guard lock(mutex_);
  const Detail& detail = detailOf(geometry_.withSurroundings(pixels, frame_), progress);
  const FrameSettings part = geometry_.frameOf(detail.pixels, frame_);
  Image<std::uint8_t> cleaned = detail.samples;
  DustPictures pictures{detail.pixels, asSeen(cleaned.view()), {}, {}};

  for (int number = 1; number <= layers.currentLayer; ++number) {
    const DefectRemovalOrder removal = removalByLayer(part, layers.layers[number - 1], dust);
    if (removal.layers.empty()) continue;
    const DefectLayer& layer = removal.layers.front();
    const auto shown = number == layers.currentLayer && view == DustView::marked ? DefectView::marked
                                                                                 : DefectView::corrected;
    if (usesInfraredRemoval(layer.settings)) {
      const auto& [channel, shift, statistics] = studyInfrared(dust, progress);
      auto plane = readInfraredUnder<std::uint8_t>(*channel, placeInFrame(detail.pixels), shift);
      pictures.infrared = asSeen(plane.samples.view());
      if (view != DustView::original)
        removeInfraredDefectsInPreview(cleaned.view(), std::move(plane), {}, layer, removal.scan,
                                       statisticsFor(statistics, placeInFrame(detail.pixels)), shown,
                                       progress);
    } else if (usesSoftwareRemoval(layer.settings) && view != DustView::original) {
      removeDefectsInPreview(cleaned.view(), {}, layer, shown, progress);
    }
  }
  pictures.cleaned = asSeen(cleaned.view());
  return pictures;
}

DefectRemovalSettings DustRenderer::estimate(DefectRemovalSettings layer, const Rect& pixels,
                                             const DustRoad& dust, Progress& progress) {
  const std::lock_guard lock(mutex_);
  if (usesInfraredRemoval(layer)) {
    estimateAutomaticStrength(layer, dust.removalOf(frame_).scan, studyInfrared(dust, progress).statistics);
  } else {
    const Rows rows = road_(beforeRemoval(geometry_.frameOf(pixels, frame_)), progress);
    estimateDetectionSettings(layer, readAllRows<std::uint8_t>(*rows).view(),
                              int(frameGeometry(frame_, device_).xScale));
  }
  return layer;
}

const DustRenderer::Detail& DustRenderer::detailOf(const Rect& pixels, Progress& progress) {
  if (!detail_ || detail_->pixels != pixels)
    detail_ = {pixels,
               readAllRows<std::uint8_t>(*road_(beforeRemoval(geometry_.frameOf(pixels, frame_)), progress))};
  return *detail_;
}

/// Shift and statistics come from the whole frame, as they do for the file.
const DustRenderer::InfraredStudy& DustRenderer::studyInfrared(const DustRoad& dust, Progress& progress) {
  if (infrared_) return *infrared_;
  const ProgressLevel level(progress, {.message = stringText(readingVisible)});
  const DefectRemovalOrder removal = dust.removalOf(frame_);
  const auto visible =
      keepWholePicture(*road_(beforeRemoval(frame_), progress), removal.scratchFolder, progress);
  progress.setMessage(stringText(readingInfrared));
  auto channel = keepWholePicture(*dust.infraredOf(frame_), removal.scratchFolder, progress);
  progress.setMessage(stringText(initializing));
  const Point shift = measureAlignment(*visible, *channel, removal.scan, progress);
  InfraredStatistics statistics = gatherStatistics(*visible, *channel, shift, progress);
  return infrared_.emplace(InfraredStudy{std::move(channel), shift, std::move(statistics)});
}

Rect DustRenderer::placeInFrame(const Rect& pixels) const {
  const FrameGeometry whole = frameGeometry(frame_, device_);
  const Rect part = frameGeometry(geometry_.frameOf(pixels, frame_), device_).pixels;
  return offsetRect(part, -whole.pixels.left, -whole.pixels.top);
}

Bitmap DustRenderer::asSeen(ImageView<const std::uint8_t> samples) const {
  Bitmap bitmap(samples.width, samples.rows, 32);
  parallelRows(samples.rows, [&](int y) {
    std::uint8_t* row = bitmap.row(y).data();
    for (int channel = 0; channel < 3; ++channel) {
      const auto plane = samples.plane(y, channel % samples.channels);
      for (int x = 0; x < samples.width; ++x) row[4 * x + channel] = plane[x];
    }
  });
  return orientBitmap(bitmap, orientationEntry(frame_.flipX, frame_.flipY, frame_.quarterTurns));
}
