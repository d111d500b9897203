#include "imagefiles/output/reduced_copy.h"

#include <lcms2.h>

#include <memory>

#include "imaging/progress_thumbnail.h"

namespace {

using Profile = std::unique_ptr<void, decltype(&cmsCloseProfile)>;

/// It answers false when the profile doesn't fit the pixels.
bool convertToSrgb(const Profile& profile, cmsUInt32Number pixelFormat, ImageView<const std::uint8_t> pixels,
                   ImageView<std::uint8_t> rgb) {
  if (!profile) return false;
  const Profile srgb(cmsCreate_sRGBProfile(), cmsCloseProfile);
  // For so few pixels a table takes longer than it saves.
  cmsHTRANSFORM transform = cmsCreateTransform(profile.get(), pixelFormat, srgb.get(), TYPE_RGB_8,
                                               INTENT_PERCEPTUAL, cmsFLAGS_LOWRESPRECALC);
  if (!transform) return false;
  cmsDoTransform(transform, pixels.data, rgb.data, cmsUInt32Number(pixels.width * pixels.rows));
  cmsDeleteTransform(transform);
  return true;
}

/// Inks count as ideal ones.
void convertPlainly(ImageView<const std::uint8_t> pixels, ImageView<std::uint8_t> rgb) {
  for (int y = 0; y < pixels.rows; ++y) {
    for (int x = 0; x < pixels.width; ++x) {
      const auto pixel = pixels.pixel(x, y);
      for (std::size_t color = 0; color < 3; ++color) {
        rgb.pixel(x, y)[color] = pixels.channels == 4
                                     ? std::uint8_t((255 - pixel[color]) * (255 - pixel[3]) / 255)
                                     : pixel[color % pixel.size()];
      }
    }
  }
}

/// The place in the picture that the middle of a reduced pixel lies on.
int placeInPicture(int reducedPlace, int reducedLength, int length) {
  return int((2 * std::int64_t(reducedPlace) + 1) * length / (2 * reducedLength));
}

}  // namespace

ReducedCopy::ReducedCopy(const RowFormat& format, int width, int height)
    : format_(format), pixels_(height, width, format.channels()) {}

ReducedCopy ReducedCopy::forThumbnail(const RowFormat& format) {
  constexpr ThumbnailLimits limits{.pixels = 25'000, .width = 256, .height = 256};
  const ThumbnailSize size = computeThumbnailLayout(format.width, format.height, false, limits);
  return {format, size.width, size.height};
}

template <class Sample>
void ReducedCopy::addRows(ImageView<Sample> band, int firstRow) {
  constexpr int shift = 8 * (sizeof(Sample) - 1);
  const auto reduced = pixels_.view();
  for (; nextRow_ < reduced.rows; ++nextRow_) {
    const int y = placeInPicture(nextRow_, reduced.rows, format_.height) - firstRow;
    if (y >= band.rows) return;
    for (int x = 0; x < reduced.width; ++x) {
      const auto column = std::size_t(placeInPicture(x, reduced.width, format_.width));
      for (int channel = 0; channel < band.channels; ++channel)
        reduced.pixel(x, nextRow_)[std::size_t(channel)] =
            std::uint8_t(band.plane(y, channel)[column] >> shift);
    }
  }
}

template void ReducedCopy::addRows(ImageView<std::uint8_t>, int);
template void ReducedCopy::addRows(ImageView<std::uint16_t>, int);

Image<std::uint8_t> ReducedCopy::toRgb(std::span<const std::byte> profile) const {
  Image<std::uint8_t> rgb(pixels_.rows(), pixels_.width(), 3);
  bool isConverted = false;
  if (format_.color == PixelColor::lab) {
    const Profile lab(cmsCreateLab4Profile(nullptr), cmsCloseProfile);
    isConverted = convertToSrgb(lab, TYPE_Lab_8, pixels_.view(), rgb.view());
  } else if (format_.color == PixelColor::cmyk && !profile.empty()) {
    const Profile inks(cmsOpenProfileFromMem(profile.data(), cmsUInt32Number(profile.size())),
                       cmsCloseProfile);
    isConverted = convertToSrgb(inks, TYPE_CMYK_8, pixels_.view(), rgb.view());
  }
  if (!isConverted) convertPlainly(pixels_.view(), rgb.view());
  return rgb;
}
