#include "pipeline/preview/frame_look.h"

#include <algorithm>
#include <numeric>

#include "imaging/parallel_rows.h"
#include "pipeline/band_steps.h"
#include "pipeline/preview/bitmap_rows.h"

namespace {

std::array<RgbColor, 256> workingColorsOfGrey(const RunOrder& order) {
  std::array<std::uint8_t, 256> levels;
  std::iota(levels.begin(), levels.end(), 0);
  std::array<RgbColor, 256> colors;
  std::ranges::transform(levels, colors.begin(), [](std::uint8_t level) {
    return RgbColor{level, level, level};
  });

  const ColorSettings settings = colorSettingsOf(order);
  if (settings.greyProfile.empty() || settings.workingProfile.empty()) return colors;
  const auto transform =
      SettingsTransform(settings.greyProfile, settings.workingProfile, settings.intent).available();
  if (transform && transform->sourceChannels() == 1 && transform->destinationChannels() == 3) {
    transform->convert<std::uint8_t>(ImageView(levels.data(), 1, 256, 1),
                                     ImageView(reinterpret_cast<std::uint8_t*>(colors.data()), 1, 256, 3),
                                     SampleLayout::interleaved);
  }
  return colors;
}

void showGreyInWorkingSpace(std::span<std::uint8_t> pixels, const std::array<RgbColor, 256>& colors) {
  for (std::size_t i = 0; i < pixels.size(); i += bitmapChannels) {
    const RgbColor color = colors[pixels[i]];
    pixels[i] = color.red, pixels[i + 1] = color.green, pixels[i + 2] = color.blue;
  }
}

}  // namespace

InputPicture::InputPicture(const RunOrder& order, const Image<std::uint16_t>& source)
    : colors(order), converted(source) {
  colors.convert(converted.view());
  if (!isColorFrame(order.frame)) colorsOfGrey = workingColorsOfGrey(order);
}

MaskPlacement maskPlacementOnPreview(const RunOrder& order, const PreviewGeometry& geometry) {
  const DeviceDescription& device = order.image.device;
  return maskPlacementOf(order,
                         imageRectToPreviewRect({0, 0, device.width, device.height}, geometry, Oriented::no));
}

FrameLook::FrameLook(const RunOrder& order, std::shared_ptr<const InputPicture> input)
    : order_(order),
      input_(std::move(input)),
      sampleBits_(order.frame.bitDepth == 16 ? 16 : 8),
      tones_(order, input_->colors, sampleBits_) {}

FrameLook::FrameLook(const RunOrder& order, std::shared_ptr<const InputPicture> input, const MaskPlacement&,
                     const MaskSource& masks, bool)
    : FrameLook(order, std::move(input)) {
  if (!isColorFrame(order.frame))
    grey_.emplace(order);
  else if (!isUnprocessed(order.frame))
    corrections_ = frameCorrections(order, masks);
}

void FrameLook::paint(const FramePlace& place, Bitmap& bitmap, const Progress& progress) const {
  if (place.isEmpty()) return;
  const Rows rows =
      correctedRows(tonedRows(input_->converted.view(), place.rect), {place.rect.left, place.rect.top});
  forEachBand(*rows, [&]<class Sample>(ImageView<Sample> band, int firstRow) {
    progress.throwIfCancelled();
    parallelRows(band.rows, [&](int row) {
      const int y = place.rect.top + firstRow + row;
      const RowSpan span = place.spanOfRow(y);
      const auto pixels = pixelsOfSpan(bitmap.row(y), span);
      if (pixels.empty()) return;
      packBitmapRow<Sample>(band.band(row, 1), pixels, span.first - place.rect.left);
      if (band.channels == 1) showGreyInWorkingSpace(pixels, input_->colorsOfGrey);
    });
  });
}

RgbColor FrameLook::colorOf(const Rgb16& samples, Point position) const {
  Rgb16 converted = samples;
  const ImageView pixel(converted.data(), 1, 1, 3);
  input_->colors.convert(pixel);
  std::array<std::uint8_t, bitmapChannels> bytes{};
  forEachBand(*correctedRows(tonedRows(pixel, {0, 0, 1, 1}), position),
              [&]<class Sample>(ImageView<Sample> band, int) { packBitmapRow<Sample>(band, bytes); });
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

Rows FrameLook::correctedRows(Rows toned, Point first) const {
  if (grey_) {
    return withSampleType(toned->format(), [&]<class Sample>(Sample) {
      return convertRows<Sample, Sample>(std::move(toned), PixelColor::grey,
                                         [this](auto rgb, auto grey) { grey_->apply<Sample>(rgb, grey); });
    });
  }
  if (!corrections_) return toned;
  return changeRows(std::move(toned), [this, first](auto band, int firstRow) {
    corrections_->applyBeforeSharpening(band, SampleLayout::linePlanar);
    corrections_->applyAfterSharpening(band, SampleLayout::linePlanar, {first.x, first.y + firstRow});
  });
}
