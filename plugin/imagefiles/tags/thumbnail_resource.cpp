/*
 * Builds the JPEG thumbnail resource in memory. The pixels are compressed first, because the
 * header before the JPEG data states their size. Header and data are then joined and wrapped as
 * one image resource, whose bytes go to the caller.
 */
#include "imagefiles/tags/thumbnail_resource.h"

#include "imagefiles/jpeg/jpeg_codec.h"
#include "imagefiles/tags/image_resources.h"
#include "platform/byte_reader.h"
#include "platform/files/stream.h"

namespace {

/// What libjpeg calls the Adobe marker: colours are stored as luminance and chroma.
void writeAdobeMarker(JpegEncoder& encoder) {
  ByteWriter marker(ByteOrder::big);
  marker.characters("Adobe");
  marker.u16(100);
  marker.zeros(4);
  marker.u8(1);
  encoder.writeMarker(0xEE, marker.written());
}

/// Blue comes first in this kind of resource.
void compressThumbnail(ImageView<const std::uint8_t> pixels, CblFileStream& jpeg) {
  const auto encoder = createJpegEncoder(jpeg, {.width = pixels.width, .height = pixels.rows});
  writeAdobeMarker(*encoder);
  std::vector<std::uint8_t> row;
  for (int y = 0; y < pixels.rows; ++y) {
    row.assign(pixels.row(y).begin(), pixels.row(y).end());
    // The caller's pixels are read-only, so the swap works on a copy of the row. Rows must consist
    // of whole groups of three bytes.
    for (std::size_t i = 0; i < row.size(); i += 3) std::swap(row[i], row[i + 2]);
    encoder->writeRow(std::span<const std::uint8_t>(row));
  }
  encoder->finish();
}

}  // namespace

std::vector<std::byte> makeThumbnailResource(ImageView<const std::uint8_t> pixels) {
  constexpr std::uint32_t jpegFormat = 1;
  CblMemoryStream stream((std::vector<std::byte>()));
  compressThumbnail(pixels, stream);
  const auto jpeg = stream.contents();
  // An odd length is rounded up, 4001 to 4002, and the zeros written behind the data fill the
  // difference.
  const auto jpegSize = std::uint32_t(jpeg.size() + jpeg.size() % 2);
  // Rows of 24-bit pixels rounded up to four bytes: width 5 gives (120 + 31) / 32 * 4 = 16.
  const auto rowBytes = std::uint32_t((24 * pixels.width + 31) / 32 * 4);

  ByteWriter data(ByteOrder::big);
  data.u32(jpegFormat);
  data.i32(pixels.width);
  data.i32(pixels.rows);
  data.u32(rowBytes);
  data.u32(rowBytes * std::uint32_t(pixels.rows));
  data.u32(jpegSize);
  data.u16(24);
  data.u16(1);
  data.bytes(jpeg);
  data.zeros(jpegSize - jpeg.size());

  ByteWriter resource(ByteOrder::big);
  writeImageResource(resource, ImageResourceId::thumbnailWithRedAndBlueSwapped, data.written());
  return resource.take();
}
