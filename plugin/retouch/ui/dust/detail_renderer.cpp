#include "retouch/ui/dust/detail_renderer.h"

#include "imaging/parallel_rows.h"
#include "imaging/resampling/orient_rows.h"
#include "platform/string_table.h"
#include "retouch/infrared/infrared_tuning.h"
#include "retouch/infrared/shift_search.h"
#include "retouch/software/automatic_detection.h"

namespace {

/// Dust is judged in 8 bits, and before the picture is sharpened.
FrameSettings forJudging(const FrameSettings& delivered, const PictureFacts& picture) {
  FrameSettings frame = frameAtFileSize(delivered, describeDevice(picture));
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

/// As the engine takes them, without those whose mask is gone.
std::vector<DefectLayer> layersOn(FrameSettings frame, std::span<const DefectRemovalSettings> layers,
                                  const DustRoad& dust) {
  if (layers.empty()) return {};
  frame.defectSettings = {std::uint16_t(layers.size()), 1, {}};
  std::ranges::copy(layers, frame.defectSettings.layers.begin());
  return dust.removalOf(frame).layers;
}

/// Masks and samples count from the corner of the detail, so the exposed area has to as well.
InfraredStatistics statisticsFor(InfraredStatistics statistics, const Rect& detail) {
  statistics.exposed = offsetRect(statistics.exposed, -detail.left, -detail.top);
  return statistics;
}

}  // namespace

DustRenderer::DustRenderer(const FrameSettings& frame, const PictureFacts& picture, Road road)
    : frame_(forJudging(frame, picture)),
      device_(describeDevice(picture)),
      geometry_(frame_, picture),
      road_(std::move(road)) {}

Bitmap DustRenderer::renderOverview(int side, Progress& progress) const {
  const Rect whole = geometry_.framePixels();
  const double reduction = std::min(double(side) / std::max(rectWidth(whole), rectHeight(whole)), 1.0);
  FrameSettings small = beforeRemoval(frame_);
  small.keepPixelCount = 0;
  small.resolution = std::int16_t(std::ceil(small.resolution * reduction));
  return asSeen(readAllRows<std::uint8_t>(*road_(small, progress)).view());
}

DustPictures DustRenderer::render(const Rect& pixels, const DefectLayerBlock& layers, DustView view,
                                  const DustRoad& dust, Progress& progress) {
  const std::lock_guard lock(mutex_);
  readDetail(geometry_.withSurroundings(pixels, frame_), progress);
  const FrameSettings part = geometry_.frameOf(detail_->pixels, frame_);
  const auto shown = std::span(layers.layers).first(layers.currentLayer);
  Image<std::uint8_t> cleaned =
      afterLayers(layersOn(part, shown.first(shown.size() - 1), dust), dust, progress);
  for (const DefectLayer& current : layersOn(part, shown.last(1), dust))
    applyLayer(cleaned, current, view, dust, progress);
  return {detail_->pixels, asSeen(cleaned.view()), detail_->original, detail_->infrared};
}

Image<std::uint8_t> DustRenderer::afterLayers(const std::vector<DefectLayer>& layers, const DustRoad& dust,
                                              Progress& progress) {
  if (layers.empty()) return detail_->samples;
  if (layers != detail_->earlierLayers) {
    Image<std::uint8_t> samples = detail_->samples;
    for (const DefectLayer& layer : layers) applyLayer(samples, layer, DustView::corrected, dust, progress);
    detail_->earlierLayers = layers;
    detail_->afterEarlierLayers = std::move(samples);
  }
  return detail_->afterEarlierLayers;
}

void DustRenderer::applyLayer(Image<std::uint8_t>& samples, const DefectLayer& layer, DustView view,
                              const DustRoad& dust, Progress& progress) {
  const auto shown = view == DustView::marked ? DefectView::marked : DefectView::corrected;
  if (usesInfraredRemoval(layer.settings)) {
    const auto& [channel, scan, shift, statistics] = studyInfrared(dust, progress);
    const Rect place = placeInFrame(detail_->pixels);
    auto plane = readInfraredUnder<std::uint8_t>(*channel, place, shift);
    if (!detail_->infrared) detail_->infrared = std::make_shared<Bitmap>(asSeen(plane.samples.view()));
    if (view == DustView::original) return;
    removeInfraredDefectsInPreview(samples, std::move(plane), {}, layer, scan,
                                   statisticsFor(statistics, place), shown, progress);
  } else if (usesSoftwareRemoval(layer.settings) && view != DustView::original) {
    removeDefectsInPreview(samples, {}, layer, shown, progress);
  }
}

DefectRemovalSettings DustRenderer::estimate(DefectRemovalSettings layer, const Rect& pixels,
                                             const DustRoad& dust, Progress& progress) {
  const std::lock_guard lock(mutex_);
  if (usesInfraredRemoval(layer)) {
    const InfraredStudy& study = studyInfrared(dust, progress);
    estimateAutomaticStrength(layer, study.scan, study.statistics);
  } else {
    const Rows rows = road_(beforeRemoval(geometry_.frameOf(pixels, frame_)), progress);
    estimateDetectionSettings(layer, readAllRows<std::uint8_t>(*rows).view(),
                              int(frameGeometry(frame_, device_).xScale));
  }
  return layer;
}

void DustRenderer::readDetail(const Rect& pixels, Progress& progress) {
  if (detail_ && detail_->pixels == pixels) return;
  auto samples =
      readAllRows<std::uint8_t>(*road_(beforeRemoval(geometry_.frameOf(pixels, frame_)), progress));
  const auto original = std::make_shared<Bitmap>(asSeen(samples.view()));
  detail_ = {pixels, std::move(samples), original};
}

/// Shift and statistics come from the whole frame, as they do for the file.
const DustRenderer::InfraredStudy& DustRenderer::studyInfrared(const DustRoad& dust, Progress& progress) {
  if (infrared_) return *infrared_;
  const ProgressLevel level(progress, {.message = stringText(Text::processingVisible)});
  const DefectRemovalOrder removal = dust.removalOf(frame_);
  const auto visible =
      keepWholePicture(*road_(beforeRemoval(frame_), progress), removal.scratchFolder, progress);
  progress.setMessage(stringText(Text::processingInfrared));
  auto channel = keepWholePicture(*dust.infraredOf(frame_), removal.scratchFolder, progress);
  progress.setMessage(stringText(Text::initializing));
  const Point shift = measureAlignment(*visible, *channel, removal.scan, progress);
  InfraredStatistics statistics = gatherStatistics(*visible, *channel, shift, progress);
  return infrared_.emplace(InfraredStudy{std::move(channel), removal.scan, shift, std::move(statistics)});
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
