/*
 * Lays filters for shadows, red eyes, colours and sharpness over a source of rows. `correctColors`
 * puts `sharpen` between the two halves of the colour corrections, while `sharpen` can also be
 * used alone. Rows count from their own first pixel, so places in the frame or in a mask are
 * worked out here from the geometry or from `first`.
 */
#include "pipeline/steps/filter_steps.h"

#include <algorithm>
#include <cmath>

#include "pipeline/steps/band_steps.h"
#include "pipeline/steps/color_steps.h"
#include "platform/record_text.h"
#include "sharpen/band_sharpener.h"
#include "sharpen/contrast/adaptive_contrast.h"
#include "sharpen/filter_settings.h"
#include "sharpen/red_eye.h"

namespace {

BandColor bandColorOf(const RowFormat& format) {
  if (format.color == PixelColor::lab) return BandColor::lab;
  return format.color == PixelColor::rgb ? BandColor::rgb : BandColor::grey;
}

}  // namespace

Rows liftShadows(Rows rows, const RunOrder& order, const FrameGeometry& geometry, Progress& progress) {
  if (!order.frame.adaptiveContrastOn) return rows;
  // A dialog's detail and a zoomed preview are only a part of the frame.
  const DoubleRect& part = geometry.area;
  const DoubleRect box = intersectRectDouble(order.frame.rotationBox,
                                             {0, 0, order.image.device.width, order.image.device.height});
  // A part that reaches beyond the box gives a negative distance. Taken as zero, it leaves `whole`
  // at least as large as the rows.
  const auto across = [&](double inches) {
    return int(std::lround(std::max(inches, 0.0) * geometry.xScale));
  };
  const auto down = [&](double inches) { return int(std::lround(std::max(inches, 0.0) * geometry.yScale)); };
  // The frame's box, counted in pixels from the first one of the rows. With a box 4 inches wide, a
  // part from 1 to 3 inches and 300 pixels per inch, the rows are 600 wide and `whole` runs from
  // -300 to 900.
  const Rect whole{-across(part.x - box.x), -down(part.y - box.y),
                   rows->format().width + across(box.x + box.width - part.x - part.width),
                   rows->format().height + down(box.y + box.height - part.y - part.height)};
  return applyAdaptiveContrast(std::move(rows), ContrastSettings::of(order.frame), whole,
                               order.settings.scratchFolder, progress);
}

Rows removeRedEyes(Rows rows, const RunOrder& order, const MaskPlacement& masks, Point first) {
  const auto stored = order.records.redEyeMasks.find(textFromField(order.frame.redEyeMaskName));
  if (!isColorFrame(order.frame) || isUnprocessed(order.frame) || stored == order.records.redEyeMasks.end())
    return rows;
  const auto mask = placeMask(stored->second, masks);
  const auto maskRow = [mask, first](int y, std::span<std::uint8_t> weights) {
    // With `first` at {40, 100}, row 5 takes its weights from row 105 of the mask, from column 40
    // on.
    mask->weightsFrom({first.x, first.y + y}, weights);
  };
  return withSampleType(rows->format(), [&]<class Sample>(Sample) {
    CblWeightedMask<Sample> filter(RedEyeSettings(order.frame), SampleLayout::linePlanar, maskRow);
    return filterRows<Sample>(std::move(rows), 1,
                              std::bind_front(&decltype(filter)::pushLines, std::move(filter)));
  });
}

Rows correctColors(Rows rows, const RunOrder& order, std::shared_ptr<const FrameCorrections> corrections,
                   Point first, bool sharpens) {
  // This half copies the pointer, because the half after sharpening needs the corrections too and
  // takes the pointer over.
  rows = changeRows(std::move(rows), [corrections](auto band, int) {
    corrections->applyBeforeSharpening(band, SampleLayout::linePlanar);
  });
  if (sharpens) rows = sharpen(std::move(rows), order);
  return changeRows(std::move(rows), [corrections = std::move(corrections), first](auto band, int firstRow) {
    // Bands count from the first row of these rows: with `first.y` at 100, a band that starts at
    // row 64 lies at 164 in the masks.
    corrections->applyAfterSharpening(band, SampleLayout::linePlanar, {first.x, first.y + firstRow});
  });
}

Rows sharpen(Rows rows, const RunOrder& order) {
  if (isLineArt(order.frame) || isUnprocessed(order.frame)) return rows;
  FrameSettings frame = order.frame;
  // Changes the copy, so the order keeps its own values. `settings` must be built afterwards to
  // see the interpolated ones.
  interpolateDeviceSharpening(frame, lookupSharpeningTable(frame.filterMode));
  const SharpenSettings settings(frame, order.image.mode.negative);
  if (settings.kind == SharpenSettings::Kind::none) return rows;
  const RowFormat format = rows->format();
  return withSampleType(format, [&]<class Sample>(Sample) {
    return filterRows<Sample>(
        std::move(rows), settings.margin(),
        std::bind_front(&BandSharpener<Sample>::sharpenBand,
                        BandSharpener<Sample>(settings, format.width, bandColorOf(format))));
  });
}
