#include "imagefiles/output/output_tags.h"

#include <cmath>
#include <ctime>

#include "imagefiles/bytes_of.h"
#include "imagefiles/tags/exif_rules.h"
#include "imagefiles/tags/image_resources.h"
#include "imagefiles/tags/iptc_fields.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/tags/thumbnail_resource.h"
#include "platform/text.h"

namespace {

/// They describe the samples of the source's file, not those of the new one, or are made anew.
constexpr std::uint16_t staleTags[] = {Tag::fillOrder,
                                       Tag::whitePoint,
                                       Tag::primaryChromaticities,
                                       Tag::transferRange,
                                       Tag::referenceBlackWhite,
                                       Tag::iptc,
                                       Tag::imageResources,
                                       Tag::colorProfile,
                                       Tag::dateTimeZone,
                                       Tag::dateTimeFraction,
                                       Tag::componentsConfiguration,
                                       Tag::compressedBitsPerPixel};

Ratio resolutionRatio(double resolution) {
  constexpr double highest = 200'000;
  constexpr std::int32_t tenThousand = 10'000;
  return {std::int32_t(std::lround(std::clamp(resolution, 0.0001, highest) * tenThousand)), tenThousand};
}

void setLength(CblTagDirectory& tags, std::uint16_t tag, int length) {
  tags.addTag(tag, TagType::u32, bytesOf(length));
}

/// What the camera said no longer holds for colours that have been converted.
void describeColorSpace(CblTagDirectory& tags, const OutputMetadata& metadata) {
  const std::uint16_t space = metadata.isSrgb ? ExifColorSpace::sRgb : ExifColorSpace::uncalibrated;
  tags.addTag(Tag::colorSpace, TagType::u16, bytesOf(space));
  if (metadata.isSrgb || !metadata.profile.empty()) tags.selectTag(Tag::colorSpace);
}

/// A path is a list of records of 26 bytes, each of one of nine kinds.
bool isPathResource(const ImageResource& resource) {
  constexpr std::size_t recordBytes = 26;
  constexpr int lastKind = 8;
  ByteReader in(resource.data, ByteOrder::big);
  for (; in.remaining() >= recordBytes; in.skip(recordBytes - 2)) {
    if (in.u16() > lastKind) return false;
  }
  return in.position() > 0;
}

void appendPathResources(ByteWriter& block, std::span<const std::byte> sourceResources) {
  int nextId = ImageResourceId::firstPath;
  for (int id = ImageResourceId::firstPath; id <= ImageResourceId::lastPath; ++id) {
    const auto path = findImageResource(sourceResources, id);
    if (path && isPathResource(*path)) writeImageResource(block, nextId++, path->data, path->name);
  }
}

}  // namespace

std::string softwareName() {
  return std::string(ownSoftware) + BL_VERSION;
}

bool isFinishedNegative(const CblTagDirectory& tags) {
  const TagEntry* software = tags.findTag(Tag::software);
  return software && software->text().starts_with(ownSoftware) && software->text().ends_with(ofNegative);
}

std::string formatLocalTime(const char* format) {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  char text[64];
  return {text, std::strftime(text, sizeof text, format, &local)};
}

void setPixelSizeTags(CblTagDirectory& tags, const RowFormat& format) {
  constexpr int perInch = 2;
  setLength(tags, Tag::imageWidth, format.width);
  setLength(tags, Tag::imageLength, format.height);
  tags.setTagRatio(Tag::xResolution, resolutionRatio(format.xResolution));
  tags.setTagRatio(Tag::yResolution, resolutionRatio(format.yResolution));
  tags.putTagBytes(Tag::resolutionUnit, perInch);
}

CblTagDirectory buildOutputTags(const RowFormat& format, const OutputMetadata& metadata) {
  constexpr int upright = 1;
  CblTagDirectory tags = metadata.sourceTags;
  for (const std::uint16_t tag : staleTags) tags.removeTag(tag);
  repairExifTags(tags);
  describeColorSpace(tags, metadata);
  setPixelSizeTags(tags, format);
  setLength(tags, Tag::pixelXDimension, format.width);
  setLength(tags, Tag::pixelYDimension, format.height);
  if (tags.hasTag(Tag::orientation)) tags.putTagBytes(Tag::orientation, upright);
  const bool isFromNegative = metadata.isFromNegative || isFinishedNegative(metadata.sourceTags);
  tags.setTagText(Tag::software, softwareName().append(isFromNegative ? ofNegative : ""));
  tags.setTagText(Tag::dateTime, formatLocalTime("%Y:%m:%d %H:%M:%S"));
  return tags;
}

std::string getIptcCaption(std::span<const std::byte> iptc) {
  return iptcDescription(CblIptcBlock(iptc));
}

ByteWriter buildImageResources(const ReducedCopy& thumbnail, const OutputMetadata& metadata) {
  ByteWriter block(ByteOrder::big);
  block.bytes(makeThumbnailResource(thumbnail.toRgb(metadata.profile).view()));
  appendPathResources(block, metadata.sourceResources);
  if (!metadata.iptc.empty()) writeImageResource(block, ImageResourceId::iptc, metadata.iptc);
  return block;
}
