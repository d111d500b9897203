/*
 * Wraps rows in the steps that need more than one pixel at a time: descreening, red-eye removal
 * and sharpening, with the colour corrections placed around the last. Each step takes rows and
 * returns rows that pull from them when they are read, or the same rows when the frame doesn't ask
 * for it. Descreening depends on `sizeToRead`, which makes the reader deliver the finer size that
 * the filter then reduces.
 */
#include "pipeline/filter_steps.h"

#include <algorithm>

#include "pipeline/band_steps.h"
#include "pipeline/color_steps.h"
#include "sharpen/band_sharpener.h"
#include "sharpen/descreen_reader.h"
#include "sharpen/filter_settings.h"
#include "sharpen/red_eye.h"

namespace {

// Line art and unprocessed frames are ruled out first, so a mode left in their settings has no
// effect.
bool descreens(const FrameSettings& frame) {
  if (isLineArt(frame) || isUnprocessed(frame)) return false;
  return frame.filterMode == EblFilterMode::descreen ||
         frame.filterMode == EblFilterMode::descreenAndUnsharpMask;
}

template <class Sample>
Rows descreenRows(std::shared_ptr<RowSource> source, const Rect& pixels) {
  const RowFormat from = source->format();
  RowFormat format = from;
  format.width = rectWidth(pixels);
  format.height = rectHeight(pixels);
  const auto readRows = [source](ImageView<Sample> rows) {
    // The reader may ask for more rows than are left. It gets a shorter count then, and 0 at the
    // end.
    const int count = std::min(rows.rows, source->rowsLeft());
    if (count > 0) source->read(rows.band(0, count));
    return count;
  };
  DescreenReader<Sample> reader(readRows, {from.width, from.height}, {format.width, format.height},
                                from.channels());
  // The reader carries its state from band to band and ignores the row number, so the bands must
  // be read from top to bottom.
  return makeRowsOf<Sample>(
      format, [reader = std::move(reader)](auto band, int) mutable { reader.readDescreenBand(band); });
}

BandColor bandColorOf(const RowFormat& format) {
  if (format.color == PixelColor::lab) return BandColor::lab;
  return format.color == PixelColor::rgb ? BandColor::rgb : BandColor::grey;
}

}  // namespace

PixelSize sizeToRead(const RunOrder& order, const FrameGeometry& geometry) {
  if (!descreens(order.frame)) return {rectWidth(geometry.pixels), rectHeight(geometry.pixels)};
  // Two pixels for each dot of the screen, which the filter makes one. The file holds no finer screen than
  // its own resolution.
  const int screen = std::clamp<int>(order.frame.inputScreen, 1, order.image.device.pictureResolution);
  // An area 2 inches wide with a screen of 150 gives 2 * 300 = 600 pixels. A tiny area still gets
  // two dots, which is 4 pixels.
  const auto pixels = [&](double inches) { return 2 * std::max(int(inches * screen + 0.5), 2); };
  return {pixels(geometry.area.width), pixels(geometry.area.height)};
}

Rows descreen(Rows rows, const RunOrder& order, const FrameGeometry& geometry) {
  if (!descreens(order.frame)) return rows;
  return withSampleType(rows->format(), [&]<class Sample>(Sample) {
    return descreenRows<Sample>(std::move(rows), geometry.pixels);
  });
}

Rows removeRedEyes(Rows rows, const RunOrder& order, const MaskPlacement& masks, Point first) {
  if (!isColorFrame(order.frame) || !order.records.redEyeMask || order.frame.redEyeMaskName[0] == 0)
    return rows;
  if (isUnprocessed(order.frame)) return rows;
  const auto mask = placeMask(*order.records.redEyeMask, masks);
  const auto maskRow = [mask, first](int y, std::span<std::uint8_t> weights) {
    // Rows are counted from the top of the frame, while the mask is placed in another system,
    // where the frame begins at `first`.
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
  // This step copies the pointer, because the one after sharpening needs the corrections too. They
  // must not be null here.
  rows = changeRows(std::move(rows), [corrections](auto band, int) {
    corrections->applyBeforeSharpening(band, SampleLayout::linePlanar);
  });
  // Sharpening sits between the two halves of the corrections. A caller that passes false leaves
  // it out, for instance to sharpen at a later stage.
  if (sharpens) rows = sharpen(std::move(rows), order);
  return changeRows(std::move(rows), [corrections = std::move(corrections), first](auto band, int firstRow) {
    corrections->applyAfterSharpening(band, SampleLayout::linePlanar, {first.x, first.y + firstRow});
  });
}

Rows sharpen(Rows rows, const RunOrder& order) {
  if (isLineArt(order.frame) || isUnprocessed(order.frame)) return rows;
  // Works on a copy, since the interpolation writes into the frame and the order must stay as it
  // is.
  FrameSettings frame = order.frame;
  interpolateDeviceSharpening(frame, lookupSharpeningTable(frame.filterMode));
  const SharpenSettings settings(frame, order.image.mode.negative);
  if (settings.kind == SharpenSettings::Kind::none) return rows;
  // Copied before `rows` is moved away, because the sharpener needs width and colour afterwards.
  const RowFormat format = rows->format();
  return withSampleType(format, [&]<class Sample>(Sample) {
    return filterRows<Sample>(
        std::move(rows), settings.margin(),
        std::bind_front(&BandSharpener<Sample>::sharpenBand,
                        BandSharpener<Sample>(settings, format.width, bandColorOf(format))));
  });
}
