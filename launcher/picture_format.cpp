#include "launcher/picture_format.h"

#include <limits>

#include "imagefiles/tags/tag_directory.h"
#include "imagefiles/tags/tag_numbers.h"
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
  const auto field = [&](std::uint16_t tag, TagType type, std::uint32_t count, std::uint32_t value) {
    header.u16(tag);
    header.u16(std::uint16_t(type));
    header.u32(count);
    header.u32(value);
  };
  // Values of up to four bytes stand in the field itself.
  const std::uint32_t bits = planes <= 2 ? depth | (planes - 1) * depth << 16 : bitsOffset;
  field(Tag::newSubfileType, TagType::u32, 1, 0);  // one full picture
  field(Tag::imageWidth, TagType::u16, 1, width);
  field(Tag::imageLength, TagType::u16, 1, height);
  field(Tag::bitsPerSample, TagType::u16, planes, bits);
  field(Tag::compression, TagType::u16, 1, 1);  // not compressed
  field(Tag::photometric, TagType::u16, 1, photometricInterpretation(format));
  field(Tag::stripOffsets, TagType::u32, 1, tiffHeaderSize);
  field(Tag::samplesPerPixel, TagType::u16, 1, planes);
  field(Tag::rowsPerStrip, TagType::u32, 1, height);
  field(Tag::stripByteCounts, TagType::u32, 1, std::uint32_t(format.imageBytes()));
  field(Tag::xResolution, TagType::ratio, 1, xResolutionOffset);
  field(Tag::yResolution, TagType::ratio, 1, yResolutionOffset);
  field(Tag::planarConfiguration, TagType::u16, 1, 1);  // pixel after pixel
  field(Tag::resolutionUnit, TagType::u16, 1, 2);       // per inch
  field(Tag::imageResources, TagType::u8, 0, 0);        // the thumbnail, once it is there
  header.zeros(xResolutionOffset - header.size());
  for (int direction = 0; direction < 2; ++direction) {
    header.i32(format.resolution);
    header.u32(65536);
  }
  for (int plane = 0; plane < 4; ++plane) header.u16(std::uint16_t(depth));
  return header.take();
}
