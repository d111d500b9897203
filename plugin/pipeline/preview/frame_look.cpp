#include "pipeline/preview/frame_look.h"

#include <algorithm>
#include <numeric>

#include "imaging/bitmap_rows.h"
#include "imaging/parallel_rows.h"
#include "pipeline/steps/frame_steps.h"
#include "pipeline/steps/raw_steps.h"

namespace {

/// Leaves out what needs the file's own pixels or the delivered size, and what follows the corrections.
void keepWhatThePreviewShows(RunOrder& order) {
  FrameSettings& frame = order.frame;
  frame.filterMode = EblFilterMode::none;
  frame.inScanFilter = 0;
  frame.defectRemovalMode = DefectRemovalMode::off;
}

std::pair<int, int> noiseReductionOf(const RunOrder& order) {
  if (!reducesCameraNoise(order)) return {};
  return {order.frame.rawColorNoiseReduction, order.frame.rawLuminanceSmoothing};
}

}  // namespace

InputPicture::InputPicture(const RunOrder& order, std::shared_ptr<const Image<std::uint16_t>> source,
                           double scale)
    : colors(order), noiseReduction(noiseReductionOf(order)), converted(std::move(source)) {
  if (colors.changesSamples() || reducesCameraNoise(order)) {
    const Rows rows = reduceCameraNoise(rowsOfImage(converted->view(), PixelColor::rgb), order, scale);
    const auto changed = std::make_shared<Image<std::uint16_t>>(readAllRows<std::uint16_t>(*rows));
    colors.convert(changed->view());
    converted = changed;
  }
}

RunOrder uncorrectedOrder(RunOrder order) {
  FrameSettings& frame = order.frame;
  frame = withoutTones(frame);
  frame.colorMode = FrameColorMode::color;
  frame.bitDepth = 8;
  // With 8 bits the film curve is part of the tone curves.
  if (!order.image.device.isHighBit) order.records.films.clear();
  return order;
}

bool InputPicture::serves(const RunOrder& order) const {
  return colors.serves(order.frame) && noiseReduction == noiseReductionOf(order);
}

Rect pictureOnPreview(const SourceImage& image, const PreviewGeometry& geometry) {
  return imageRectToPreviewRect({0, 0, image.device.width, image.device.height}, geometry, Oriented::no);
}

FrameLook::FrameLook(const RunOrder& order, std::shared_ptr<const InputPicture> input)
    : order_(order),
      input_(std::move(input)),
      sampleBits_(order.frame.bitDepth == 16 ? 16 : 8),
      tones_(order, input_->colors, sampleBits_) {}

FrameLook::FrameLook(const RunOrder& order, std::shared_ptr<const InputPicture> input,
                     const PreviewGeometry& preview, const MaskSource& masks)
    : FrameLook(order, std::move(input)) {
  keepWhatThePreviewShows(order_);
  preview_ = preview;
  corrections_ = std::make_shared<const FrameCorrections>(frameCorrections(order_, masks));
}

void FrameLook::paint(const FramePlace& place, Bitmap& bitmap, BandRoom& room, Progress& progress) const {
  if (place.isEmpty()) return;
  Rows rows = tonedRows(input_->converted->view(), place.rect);
  if (corrections_) {
    const FrameGeometry geometry = geometryOf(place.rect);
    rows = reduceToGrey(std::move(rows), order_);
    rows = correctWholePicture(std::move(rows), order_, geometry, progress);
    rows = correctAndSharpen(std::move(rows), order_, geometry, corrections_);
  }
  const RowFormat format = rows->format();
  withSampleType(format, [&]<class Sample>(Sample) {
    auto& samples = std::get<std::vector<Sample>>(room);
    const auto count = std::size_t(format.bandRows() * format.width * format.channels());
    if (samples.size() < count) samples = zeroedSamples<Sample>(count);
    while (rows->rowsLeft() > 0) {
      progress.throwIfCancelled();
      const int top = place.rect.top + rows->nextRow();
      const ImageView band(samples.data(), std::min(format.bandRows(), rows->rowsLeft()), format.width,
                           format.channels());
      rows->read(band);
      paintBand(band, top, place, bitmap);
    }
  });
}

template <class Sample>
void FrameLook::paintBand(ImageView<Sample> band, int top, const FramePlace& place, Bitmap& bitmap) const {
  parallelRows(band.rows, [&](int row) {
    const RowSpan span = place.spanOfRow(top + row);
    const auto pixels = pixelsOfSpan(bitmap.row(top + row), span);
    if (pixels.empty()) return;
    packBitmapRow<Sample>(band.band(row, 1), pixels, span.first - place.rect.left);
  });
}

RgbColor FrameLook::colorOf(const Rgb16& samples, Point position) const {
  Rgb16 converted = samples;
  const ImageView pixel(converted.data(), 1, 1, 3);
  input_->colors.convert(pixel);
  Rows rows = tonedRows(pixel, {0, 0, 1, 1});
  if (corrections_) {
    const FrameGeometry geometry = geometryOf({position.x, position.y, position.x + 1, position.y + 1});
    rows = correctAndSharpen(reduceToGrey(std::move(rows), order_), order_, geometry, corrections_);
  }
  std::array<std::uint8_t, bitmapChannels> bytes{};
  forEachBand(*rows, [&]<class Sample>(ImageView<Sample> band, int) { packBitmapRow<Sample>(band, bytes); });
  return {bytes[0], bytes[1], bytes[2]};
}

bool FrameLook::hasSameTones(const FrameLook& other) const {
  if (input_ != other.input_ || sampleBits_ != other.sampleBits_) return false;
  constexpr int levels = 65536;
  Image<std::uint16_t> ramp(1, levels, 3);
  std::iota(ramp.view().data, ramp.view().data + 3 * levels,
            std::uint16_t(0));  // starts anew in each channel
  const Rect all{0, 0, levels, 1};
  return withSampleType({.sampleBits = sampleBits_}, [&]<class Sample>(Sample) {
    return readAllRows<Sample>(*tonedRows(ramp.view(), all)) ==
           readAllRows<Sample>(*other.tonedRows(ramp.view(), all));
  });
}

Rows FrameLook::tonedRows(ImageView<const std::uint16_t> converted, const Rect& rect) const {
  const RowFormat format{rectWidth(rect), rectHeight(rect), PixelColor::rgb, sampleBits_};
  return makeRows(format, [this, converted, rect]<class Sample>(ImageView<Sample> band, int firstRow) {
    parallelRowGroups(band.rows, 1, [&](int begin, int end) {
      Image<std::uint16_t> part(1, band.width, 3);
      for (int y = begin; y < end; ++y) {
        for (int channel = 0; channel < 3; ++channel) {
          std::ranges::copy(converted.plane(rect.top + firstRow + y, channel).subspan(rect.left, band.width),
                            part.view().plane(0, channel).begin());
        }
        tones_.apply<Sample>(part.view(), band.band(y, 1));
      }
    });
  });
}

FrameGeometry FrameLook::geometryOf(const Rect& pixels) const {
  const Rect picture = pictureOnPreview(order_.image, preview_);
  const PixelSize size{rectWidth(pixels), rectHeight(pixels)};
  return {.xScale = rectWidth(preview_.area) / preview_.shown.width,
          .yScale = rectHeight(preview_.area) / preview_.shown.height,
          .area = previewRectToImageRect(pixels, preview_, Oriented::no),
          .picture = offsetRect(picture, -picture.left, -picture.top),
          .pixels = offsetRect(pixels, -picture.left, -picture.top),
          .straightened = size,
          .delivered = size};
}
