/*
 * Gives a dialog the rows of a frame and remembers pixels between calls, so that a changed filter
 * setting can start from them. Depending on the frame, a call keeps the corrected rows and repeats
 * just the finishing, or keeps the toned rows and repeats the corrections too. A kept entry is
 * found by a copy of the frame in which the settings of the later steps are cleared.
 */
#include "pipeline/detail_road.h"

#include <deque>
#include <functional>
#include <mutex>
#include <variant>

#include "pipeline/steps/descreen_step.h"
#include "pipeline/steps/dust_step.h"

namespace {

// A detail of 4000 x 2000 is still kept; one row more and it is read anew at each call.
constexpr std::int64_t mostKeptPixels = 8'000'000;
/// Before and after are read at different sizes when one is descreened.
constexpr std::size_t mostKeptDetails = 2;

/// Leaves out what only sharpening looks at.
FrameSettings withoutSharpening(FrameSettings frame) {
  // A descreening mode stays in the key, because the corrected rows are already descreened. Plain
  // sharpening comes after them and may go.
  if (!descreens(frame)) frame.filterMode = EblFilterMode::none;
  frame.usmStrength = frame.usmSharpenUpTo = frame.usmLightEdge = frame.usmDarkEdge = frame.usmOversharpen =
      0;
  frame.usmThreshold = 0;
  frame.usmSoftShadows = frame.usmRadiusClass = 0;
  return frame;
}

/// Leaves out what only the steps behind `readTonedRows` look at.
FrameSettings withoutFilters(const FrameSettings& filtered) {
  FrameSettings frame = withoutSharpening(filtered);
  // Here a descreening mode goes as well: toned rows haven't been descreened yet.
  frame.filterMode = EblFilterMode::none;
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
  FrameSettings frame;  ///< without what comes later
  RowFormat format;
  std::variant<Image<std::uint8_t>, Image<std::uint16_t>> pixels;
};
using Kept = std::shared_ptr<const KeptDetail>;

Rows rowsOfDetail(const Kept& detail) {
  return makeRows(detail->format, [detail]<class Sample>(ImageView<Sample> band, int firstRow) {
    // `std::get` throws if the sample type differs, so `format` and `pixels` must come from the
    // same rows, as in `rowsOf`.
    const auto pixels = std::get<Image<Sample>>(detail->pixels).view();
    for (int y = 0; y < band.rows; ++y) std::ranges::copy(pixels.row(firstRow + y), band.row(y).begin());
  });
}

}  // namespace

struct DetailRoad::Memory {
  Rows rowsOf(const FrameSettings& frame, PixelSize size, const std::function<Rows()>& make) {
    // Held while the pixels are read: a second caller with the same key waits and then finds them.
    // If reading throws, nothing is added.
    const std::lock_guard lock(mutex);
    for (const Kept& kept : details) {
      // The size is compared too, since descreening reads the same area at another size.
      if (kept->frame == frame && PixelSize{kept->format.width, kept->format.height} == size)
        return rowsOfDetail(kept);
    }
    const Rows rows = make();
    details.push_back(withSampleType(rows->format(), [&]<class Sample>(Sample) {
      return std::make_shared<const KeptDetail>(
          KeptDetail{frame, rows->format(), readAllRows<Sample>(*rows)});
    }));
    // The oldest entry goes, even if it was the last one used. Rows handed out earlier stay
    // readable, as they share ownership of their detail.
    if (details.size() > mostKeptDetails) details.pop_front();
    return rowsOfDetail(details.back());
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
  const FrameGeometry geometry = frameGeometry(frame, order.image.device);
  const auto readToned = [&] { return readTonedRows(order, progress); };
  const auto clean = [&] { return correctTonedRows(readToned(), order, progress); };
  // A small picture is cleaned with all pixels of the file, which no slider can wait for.
  if (orderUpToRetouching(order).frame != frame) {
    const PixelSize size{rectWidth(geometry.pixels), rectHeight(geometry.pixels)};
    // `clean` ends at the frame's own size, hence `geometry.pixels` and not `sizeToRead`.
    return finishImageRun(memory_->rowsOf(withoutSharpening(frame), size, clean), order, progress);
  }
  const PixelSize size = sizeToRead(order, geometry);
  if (std::int64_t(size.width) * size.height > mostKeptPixels)
    return finishImageRun(clean(), order, progress);
  Rows toned = memory_->rowsOf(withoutFilters(frame), size, readToned);
  return finishImageRun(correctTonedRows(std::move(toned), order, progress), order, progress);
}
