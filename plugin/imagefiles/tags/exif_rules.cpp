#include "imagefiles/tags/exif_rules.h"

#include <algorithm>
#include <cctype>
#include <cmath>

#include "imagefiles/tags/tag_numbers.h"

namespace {

using enum TagType;

constexpr std::size_t anyCount = 0, dateLength = 20;
constexpr std::uint16_t gpsVersion = 0, exifVersion = 36864, flashpixVersion = 40960;

struct TagRule {
  std::uint16_t first, last;
  TagType type;
  std::size_t count = 1;  ///< of a text with its closing zero
};

constexpr TagRule rules[] = {
    {gpsVersion, gpsVersion, u8, 4},
    {1, 1, ascii, 2},                 // north or south
    {2, 2, ratio, 3},                 // latitude
    {3, 3, ascii, 2},                 // east or west
    {4, 4, ratio, 3},                 // longitude
    {5, 5, u8},                       // above or below the sea
    {6, 6, ratio},                    // altitude
    {7, 7, ratio, 3},                 // time of day
    {8, 8, ascii, anyCount},          // satellites
    {9, 10, ascii, 2},                // state of the receiver, kind of measurement
    {11, 11, ratio},                  // precision
    {13, 13, ratio},                  // speed
    {15, 15, ratio},                  // direction of the movement
    {17, 17, ratio},                  // direction of the view
    {18, 18, ascii, anyCount},        // survey
    {29, 29, ascii, 11},              // day
    {269, 272, ascii, anyCount},      // document, description, maker, model
    {315, 315, ascii, anyCount},      // artist
    {33432, 33432, ascii, anyCount},  // rights
    {33434, 33434, ratio},            // exposure time
    {33437, 33437, ratio},            // f-number
    {34850, 34850, u16},              // exposure program
    {34855, 34855, u16, anyCount},    // sensitivity
    {exifVersion, exifVersion, undefined, 4},
    {36867, 36868, ascii, dateLength},  // taken, digitised
    {37377, 37377, signedRatio},        // shutter speed
    {37378, 37378, ratio},              // aperture
    {37379, 37380, signedRatio},        // brightness, exposure bias
    {37381, 37382, ratio},              // widest aperture, distance
    {37383, 37385, u16},                // metering, light, flash
    {37386, 37386, ratio},              // focal length
    {37520, 37522, ascii, anyCount},    // parts of seconds
    {flashpixVersion, flashpixVersion, undefined, 4},
    {41486, 41487, ratio},      // resolution of the sensor
    {41488, 41488, u16},        // its unit
    {41495, 41495, u16},        // its kind
    {41985, 41987, u16},        // rendering, exposure mode, white balance
    {41988, 41988, ratio},      // digital zoom
    {41989, 41994, u16},        // focal length for 35 mm, scene, gain, contrast, saturation, sharpness
    {41996, 41996, u16},        // range of distance
    {42016, 42016, ascii, 33},  // unique id
};

bool isDate(std::string_view text) {
  return std::ranges::equal(text, std::string_view("0000:00:00 00:00:00"), [](char given, char wanted) {
    return wanted == '0' ? std::isdigit(static_cast<unsigned char>(given)) != 0 : given == wanted;
  });
}

// The values of an entry as the rule wants them; none when they can't be.

std::vector<std::byte> asText(const TagEntry& entry, const TagRule& rule) {
  const std::string_view text = entry.text();
  if (tagTypeSize(entry.type) != 1 || text.empty() || (rule.count == dateLength && !isDate(text))) return {};
  ByteWriter bytes;
  bytes.characters(text);
  bytes.u8(0);
  return bytes.take();
}

std::vector<std::byte> asNumbers(const TagEntry& entry, const TagRule& rule) {
  constexpr double denominator = 10'000;
  const double largest = rule.type == u8 ? 255 : 65535;
  if (entry.type == rule.type) return entry.bytes;
  if (entry.type == ascii || entry.type == undefined || rule.type == undefined) return {};
  ByteWriter bytes;
  for (std::size_t i = 0; i < entry.count(); ++i) {
    const double value = entry.valueAt(i);
    if (!(value >= (rule.type == signedRatio ? -largest : 0) && value <= largest)) return {};
    if (rule.type == u8) {
      bytes.u8(std::uint8_t(std::lround(value)));
    } else if (rule.type == u16) {
      bytes.u16(std::uint16_t(std::lround(value)));
    } else {
      bytes.i32(std::int32_t(std::lround(value * denominator)));
      bytes.i32(std::int32_t(denominator));
    }
  }
  return bytes.take();
}

void addVersion(CblTagDirectory& tags, std::uint16_t tag, TagType type, std::string_view version) {
  const auto bytes = std::as_bytes(std::span(version));
  if (!tags.hasTag(tag)) tags.addTag(tag, type, {bytes.begin(), bytes.end()});
}

}  // namespace

void repairExifTags(CblTagDirectory& tags) {
  for (const TagRule& rule : rules) {
    for (std::uint16_t tag = rule.first; tag <= rule.last; ++tag) {
      const TagEntry* entry = tags.findTag(tag);
      if (!entry) continue;
      std::vector<std::byte> bytes = rule.type == ascii ? asText(*entry, rule) : asNumbers(*entry, rule);
      if (rule.count != anyCount && bytes.size() != rule.count * tagTypeSize(rule.type)) bytes.clear();
      tags.addTag(tag, rule.type, std::move(bytes));
    }
  }
  addVersion(tags, exifVersion, undefined, "0220");
  addVersion(tags, flashpixVersion, undefined, "0100");
  for (std::uint16_t tag = gpsVersion + 1; tag <= Tag::lastGps; ++tag) {
    if (tags.hasTag(tag)) addVersion(tags, gpsVersion, u8, {"\2\2\0\0", 4});
  }
}
