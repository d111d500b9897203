#include "launcher/thumbnail_resource.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "imagefiles/jpeg/jpeg_codec.h"
#include "imagefiles/tags/image_resources.h"
#include "platform/byte_reader.h"
#include "platform/stream.h"

namespace {

constexpr std::int64_t mostBytes = 100'000, usualSide = 500;

/// Every how many rows and columns a pixel is taken. What counts is the size in the picture's own samples.
int chooseReduction(const PictureFormat& format) {
  for (int reduction = 1;; ++reduction) {
    const std::int64_t width = std::max(1, format.width / reduction);
    const std::int64_t height = std::max(1, format.height / reduction);
    const std::int64_t bytes = width * height * format.depth * format.planes / 8;
    if (bytes <= mostBytes && (width <= usualSide || height <= usualSide)) return reduction;
  }
}

using ThumbnailPixel = std::array<std::uint8_t, 3>;

/// Blue comes first in this kind of resource. Colours of 16 bits have no thumbnail of their own: it is black
/// for RGB and white for CMYK.
ThumbnailPixel thumbnailPixel(const PictureFormat& format, std::span<const std::byte> row, int x) {
  const auto sample = [&](int plane) {
    return std::to_integer<std::uint8_t>(row[x * format.planes + plane]);
  };
  const auto grey = [](int value) {
    return ThumbnailPixel{std::uint8_t(value), std::uint8_t(value), std::uint8_t(value)};
  };
  if (format.planes == 1) {
    if (format.depth == 8) return grey(sample(0));
    if (format.depth == 16) return grey(std::to_integer<int>(row[2 * x + 1]));
    const bool isBlack = std::to_integer<int>(row[x / 8]) >> (7 - x % 8) & 1;
    return grey(isBlack ? 0 : 255);
  }
  if (format.planes == 3 && format.depth == 8) return {sample(2), sample(1), sample(0)};
  if (format.planes == 4 && format.depth == 8)
    return {std::uint8_t(~sample(0)), std::uint8_t(~sample(1)), std::uint8_t(~sample(2))};
  return grey(format.planes == 4 ? 255 : 0);
}

/// What libjpeg calls the Adobe marker: colours are stored as luminance and chroma.
void writeAdobeMarker(JpegEncoder& encoder) {
  ByteWriter marker(ByteOrder::big);
  marker.characters("Adobe");
  marker.u16(100);
  marker.zeros(4);
  marker.u8(1);
  encoder.writeMarker(0xEE, marker.written());
}

/// The image resource around the JPEG data; its length is even.
std::vector<std::byte> wrapThumbnail(int width, int height, std::span<const std::byte> jpeg) {
  constexpr std::uint32_t jpegFormat = 1, headerSize = 28;
  const auto jpegSize = std::uint32_t(jpeg.size() + jpeg.size() % 2);
  const auto rowBytes = std::uint32_t((24 * width + 31) / 32 * 4);

  ByteWriter resource(ByteOrder::big);
  resource.characters("8BIM");
  resource.u16(ImageResourceId::thumbnailWithRedAndBlueSwapped);
  resource.u16(0);  // no name
  resource.u32(headerSize + jpegSize);
  resource.u32(jpegFormat);
  resource.u32(std::uint32_t(width));
  resource.u32(std::uint32_t(height));
  resource.u32(rowBytes);
  resource.u32(rowBytes * std::uint32_t(height));
  resource.u32(jpegSize);
  resource.u16(24);
  resource.u16(1);
  resource.bytes(jpeg);
  resource.zeros(jpegSize - jpeg.size());
  return resource.take();
}

}  // namespace

std::vector<std::byte> makeThumbnailResource(
    const PictureFormat& format, const std::function<void(int y, std::span<std::byte> row)>& readRow) {
  const int reduction = chooseReduction(format);
  const int width = std::max(1, format.width / reduction), height = std::max(1, format.height / reduction);

  CblMemoryStream jpeg((std::vector<std::byte>()));
  const auto encoder = createJpegEncoder(jpeg, {.width = width, .height = height});
  writeAdobeMarker(*encoder);
  std::vector<std::byte> row(std::size_t(format.rowBytes()));
  std::vector<std::uint8_t> pixels;
  for (int y = 0; y < height; ++y) {
    readRow(y * reduction, row);
    pixels.clear();
    for (int x = 0; x < width; ++x) {
      const ThumbnailPixel pixel = thumbnailPixel(format, row, x * reduction);
      pixels.insert(pixels.end(), pixel.begin(), pixel.end());
    }
    encoder->writeRow(std::span<const std::uint8_t>(pixels));
  }
  encoder->finish();
  return wrapThumbnail(width, height, jpeg.contents());
}
