#include "launcher/picture_format.h"

#include <limits>

#include "platform/byte_reader.h"

PictureFormat::PictureFormat(const AcquireRecord& record)
    : width(record.imageSize.h),
      height(record.imageSize.v),
      planes(record.planes),
      depth(record.depth),
      isLab(record.imageMode == ImageMode::lab || record.imageMode == ImageMode::lab48),
      isCmyk(record.imageMode == ImageMode::cmyk || record.imageMode == ImageMode::cmyk64),
      resolution(record.imageHRes) {}

bool PictureFormat::isValid() const {
  // The file has 32-bit offsets, also to the thumbnail behind the image.
  constexpr std::int64_t roomForThumbnail = 1 << 20;
  constexpr std::int64_t most = std::numeric_limits<std::uint32_t>::max() - tiffHeaderSize - roomForThumbnail;
  const bool hasKnownSamples = (depth == 1 || depth == 8 || depth == 16) && planes >= 1 && planes <= 4;
  return width > 0 && height > 0 && hasKnownSamples && imageBytes() <= most;
}

namespace {

enum FieldType : std::uint16_t { byteField = 1, shortField = 3, longField = 4, rationalField = 5 };

std::uint32_t photometricInterpretation(const PictureFormat& format) {
  constexpr std::uint32_t whiteIsZero = 0, blackIsZero = 1, rgb = 2, separated = 5, lab = 8;
  if (format.isLab) return lab;
  if (format.isCmyk) return separated;
  if (format.planes <= 2) return format.depth == 1 ? whiteIsZero : blackIsZero;
  return rgb;
}

}  // namespace

std::vector<std::byte> buildTiffHeader(const PictureFormat& format) {
  constexpr std::uint32_t xResolutionOffset = 206, yResolutionOffset = 214, bitsOffset = 222;
  const auto planes = std::uint32_t(format.planes), depth = std::uint32_t(format.depth);
  const auto width = std::uint32_t(format.width), height = std::uint32_t(format.height);

  ByteWriter header;
  header.characters("II");
  header.u16(42);
  header.u32(8);
  header.u16(15);
  const auto field = [&](std::uint16_t tag, FieldType type, std::uint32_t count, std::uint32_t value) {
    header.u16(tag);
    header.u16(type);
    header.u32(count);
    header.u32(value);
  };
  // Values of up to four bytes stand in the field itself.
  const std::uint32_t bits = planes <= 2 ? depth | (planes - 1) * depth << 16 : bitsOffset;
  field(254, longField, 1, 0);  // one full picture
  field(256, shortField, 1, width);
  field(257, shortField, 1, height);
  field(258, shortField, planes, bits);
  field(259, shortField, 1, 1);  // not compressed
  field(262, shortField, 1, photometricInterpretation(format));
  field(273, longField, 1, tiffHeaderSize);
  field(277, shortField, 1, planes);
  field(278, longField, 1, height);
  field(279, longField, 1, std::uint32_t(format.imageBytes()));
  field(282, rationalField, 1, xResolutionOffset);
  field(283, rationalField, 1, yResolutionOffset);
  field(284, shortField, 1, 1);   // pixel after pixel
  field(296, shortField, 1, 2);   // per inch
  field(34377, byteField, 0, 0);  // the thumbnail, once it is there
  header.zeros(xResolutionOffset - header.size());
  for (int direction = 0; direction < 2; ++direction) {
    header.i32(format.resolution);
    header.u32(65536);
  }
  for (int plane = 0; plane < 4; ++plane) header.u16(std::uint16_t(depth));
  return header.take();
}
