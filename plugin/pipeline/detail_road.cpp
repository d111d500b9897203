#include "pipeline/detail_road.h"

#include <deque>
#include <mutex>
#include <variant>

#include "pipeline/steps/descreen_step.h"
#include "pipeline/steps/dust_step.h"

namespace {

constexpr std::int64_t mostKeptPixels = 8'000'000;
/// Before and after are read at different sizes when one is descreened.
constexpr std::size_t mostKeptDetails = 2;

/// Leaves out what only the steps behind `readTonedRows` look at.
FrameSettings withoutFilters(FrameSettings frame) {
  frame.filterMode = EblFilterMode::none;
  frame.usmStrength = frame.usmSharpenUpTo = frame.usmLightEdge = frame.usmDarkEdge = frame.usmOversharpen =
      0;
  frame.usmThreshold = 0;
  frame.usmSoftShadows = frame.usmRadiusClass = 0;
  frame.sharpenParamA = frame.sharpenParamB = frame.inputScreen = 0;
  frame.detectedScreen = frame.descreenSensitivity = frame.descreenAdaptation = 0;
  frame.descreenValueA = frame.descreenValueB = 0;
  frame.inScanFilter = frame.descreenFlag = frame.autoDescreen = frame.autoDescreenIntense = 0;
  frame.descreenKeepEdges = frame.descreenKeepText = 0;
  frame.defectRemovalMode = DefectRemovalMode::off;
  frame.defectSettings = {};
  return frame;
}

struct KeptDetail {
  FrameSettings frame;  ///< without filters
  RowFormat format;
  std::variant<Image<std::uint8_t>, Image<std::uint16_t>> pixels;
};
using Kept = std::shared_ptr<const KeptDetail>;

Kept readDetail(const RunOrder& order, Progress& progress) {
  const Rows rows = readTonedRows(order, progress);
  return withSampleType(rows->format(), [&]<class Sample>(Sample) {
    return std::make_shared<const KeptDetail>(
        KeptDetail{withoutFilters(order.frame), rows->format(), readAllRows<Sample>(*rows)});
  });
}

Rows rowsOfDetail(const Kept& detail) {
  return makeRows(detail->format, [detail]<class Sample>(ImageView<Sample> band, int firstRow) {
    const auto pixels = std::get<Image<Sample>>(detail->pixels).view();
    for (int y = 0; y < band.rows; ++y) std::ranges::copy(pixels.row(firstRow + y), band.row(y).begin());
  });
}

}  // namespace

struct DetailRoad::Memory {
  Kept detailOf(const RunOrder& order, PixelSize size, Progress& progress) {
    const std::lock_guard lock(mutex);
    const FrameSettings frame = withoutFilters(order.frame);
    for (const Kept& kept : details) {
      if (kept->frame == frame && PixelSize{kept->format.width, kept->format.height} == size) return kept;
    }
    details.push_back(readDetail(order, progress));
    if (details.size() > mostKeptDetails) details.pop_front();
    return details.back();
  }

  std::mutex mutex;
  std::deque<Kept> details;
};

DetailRoad::DetailRoad(RunOrder order) : order_(std::move(order)), memory_(std::make_shared<Memory>()) {
  order_.keepsWorkingSpace = true;
}

Rows DetailRoad::operator()(const FrameSettings& frame, Progress& progress) const {
  RunOrder order = order_;
  order.frame = frame;
  const RunOrder whole = orderUpToDustRemoval(order);
  const PixelSize size = sizeToRead(whole, frameGeometry(whole.frame, order.image.device));
  if (std::int64_t(size.width) * size.height > mostKeptPixels)
    return finishImageRun(readTonedRows(order, progress), order, progress);
  return finishImageRun(rowsOfDetail(memory_->detailOf(order, size, progress)), order, progress);
}
