/*
 * Takes an ICC profile apart into its header and tags, lets tags be replaced or linked, and writes
 * it out again. Tags may share one element through a shared pointer: reading recognises them by
 * equal offset and size, and `serialize` by the pointer, so shared data is stored once. The header
 * is kept as raw bytes, from which the getters read at fixed positions. Elements are built with
 * `startElement` and read with `openElement`, which handle the eight bytes before the content.
 */
#include "qtdialogs/profiling/icc/icc_profile.h"

#include <algorithm>
#include <ctime>
#include <map>

#include "colormanagement/profiles/profile_text.h"
#include "imaging/numbers/fixed_point.h"
#include "qtdialogs/profiling/color/color_math.h"

namespace {

constexpr std::size_t headerSize = 128, signatureSize = 4, tagEntrySize = 12;
constexpr std::size_t versionPosition = 8, classPosition = 12, spacePosition = 16, connectionPosition = 20,
                      magicPosition = 36, illuminantPosition = 68;
constexpr std::uint32_t mostTags = 1000;

std::string_view signatureAt(std::span<const std::byte> bytes, std::size_t position) {
  return ByteReader(bytes.subspan(position)).characters(signatureSize);
}

void writeXyzNumbers(ByteWriter& writer, const Vector3& xyz) {
  for (const double value : xyz) writer.i32(doubleToFixed(value));
}

void writeLocalTime(ByteWriter& writer) {
  // `tm` counts years from 1900 and months from 0, so both are shifted before they are written.
  const std::time_t now = std::time(nullptr);
  std::tm time{};
  localtime_r(&now, &time);
  for (const int part :
       {time.tm_year + 1900, time.tm_mon + 1, time.tm_mday, time.tm_hour, time.tm_min, time.tm_sec})
    writer.u16(std::uint16_t(part));
}

}  // namespace

// The fields are written in sequence without seeking, so each signature must have exactly four
// characters; otherwise everything after it would shift.
CblICCProfile::CblICCProfile(std::string_view deviceClass, std::string_view colorSpace,
                             std::string_view connectionSpace) {
  ByteWriter header(ByteOrder::big);
  // The file's size is not known yet; `serialize` puts it here.
  header.u32(0);
  header.characters("Lino");
  header.u32(0x02100000);
  for (const std::string_view signature : {deviceClass, colorSpace, connectionSpace})
    header.characters(signature);
  writeLocalTime(header);
  header.characters("acspMSFT");
  // 44 bytes are written by now, so 24 zeros lead up to the white point at 68.
  header.zeros(illuminantPosition - header.size());
  writeXyzNumbers(header, connectionWhite);
  header.zeros(headerSize - header.size());
  header_ = header.take();
}

CblICCProfile::CblICCProfile(std::span<const std::byte> bytes) {
  ByteReader table(bytes, ByteOrder::big);
  const auto header = table.bytes(headerSize);
  if (signatureAt(header, magicPosition) != "acsp") throw DataError("this is no colour profile");
  header_.assign(header.begin(), header.end());
  const std::uint32_t count = table.u32();
  if (count > mostTags) throw DataError("the profile has too many tags");

  // Tags that name the same offset and size get the same element, so a link in the file remains
  // one in memory.
  std::map<std::pair<std::uint32_t, std::uint32_t>, std::shared_ptr<const IccElement>> elements;
  std::uint64_t copied = 0;
  for (std::uint32_t i = 0; i < count; ++i) {
    const std::string signature(table.characters(signatureSize));
    const std::uint32_t offset = table.u32(), size = table.u32();
    auto& element = elements[{offset, size}];
    if (!element) {
      // A reader of its own fetches the element, because `table` must stay at the next entry.
      ByteReader reader(bytes);
      reader.seek(offset);
      const auto content = reader.bytes(size);
      // A small file must not become a huge profile through elements that overlap.
      if ((copied += size) > 2 * std::uint64_t(bytes.size())) throw DataError("the profile's tags overlap");
      element = std::make_shared<const IccElement>(content.begin(), content.end());
    }
    // The order of the file is kept, and so are repeated signatures, of which `findTag` gives the
    // first.
    tags_.push_back({signature, element});
  }
}

int CblICCProfile::majorVersion() const {
  return int(header_[versionPosition]);
}
std::string_view CblICCProfile::deviceClass() const {
  return signatureAt(header_, classPosition);
}
std::string_view CblICCProfile::colorSpace() const {
  return signatureAt(header_, spacePosition);
}
std::string_view CblICCProfile::connectionSpace() const {
  return signatureAt(header_, connectionPosition);
}

// The bytes belong to the tag's element, so replacing the tag can leave the span dangling.
std::span<const std::byte> CblICCProfile::findTag(std::string_view signature) const {
  const auto tag = std::ranges::find(tags_, signature, &Tag::signature);
  return tag == tags_.end() ? std::span<const std::byte>() : *tag->element;
}

void CblICCProfile::setTag(std::string_view signature, IccElement element) {
  auto tag = std::ranges::find(tags_, signature, &Tag::signature);
  if (tag == tags_.end()) tag = tags_.insert(tag, {std::string(signature), nullptr});
  // A new element is put in place instead of changing the old one, to which other tags may still
  // point.
  tag->element = std::make_shared<const IccElement>(std::move(element));
}

// No check is made for an existing tag of that name; if there is one, `findTag` goes on giving the
// earlier.
void CblICCProfile::addLinkedTag(std::string_view signature, std::string_view target) {
  tags_.push_back({std::string(signature), std::ranges::find(tags_, target, &Tag::signature)->element});
}

void CblICCProfile::setDescription(const std::string& description) {
  setTag("desc", makeDescriptionElement(description));
}

// Writes the table and the elements side by side into two buffers, as the table needs offsets that
// grow with the elements.
std::vector<std::byte> CblICCProfile::serialize() const {
  ByteWriter file(ByteOrder::big), elements;
  file.bytes(header_);
  file.u32(std::uint32_t(tags_.size()));
  // The elements begin after the header, the count and the table: with three tags at 128 + 4 + 36
  // = 168.
  const std::size_t start = file.size() + tagEntrySize * tags_.size();
  std::map<const IccElement*, std::size_t> offsets;
  for (const Tag& tag : tags_) {
    // An element already written keeps its first offset, and both tags then refer to it.
    const auto [place, isNew] = offsets.try_emplace(tag.element.get(), start + elements.size());
    if (isNew) elements.bytes(*tag.element);
    // Fills up to a multiple of four, so that the next element is aligned: 14 bytes get 2 zeros,
    // and 16 get none. The size in the table leaves the padding out.
    elements.zeros((4 - elements.size() % 4) % 4);
    file.characters(tag.signature);
    file.u32(std::uint32_t(place->second));
    file.u32(std::uint32_t(tag.element->size()));
  }
  file.bytes(elements.written());
  // The size in the header covers the whole file, so it can only be set once the elements are
  // appended.
  file.replace(0, std::uint32_t(file.size()));
  // A checksum of the profile as it was read would make programs take the two for the same.
  constexpr std::size_t checksumPosition = 84;
  file.replace(checksumPosition, std::uint64_t(0));
  file.replace(checksumPosition + sizeof(std::uint64_t), std::uint64_t(0));
  return file.take();
}

// The text "abc" makes 8 + 3 + 2 = 13 bytes, which `serialize` pads to 16.
IccElement makeTextElement(std::string_view text) {
  ByteWriter element = startElement("text");
  element.characters(text);
  element.zeros(2);
  return element.take();
}

IccElement makeXyzElement(const Vector3& xyz) {
  ByteWriter element = startElement("XYZ ");
  writeXyzNumbers(element, xyz);
  return element.take();
}

Vector3 parseXYZEntry(std::span<const std::byte> element) {
  ByteReader reader = openElement(element, "XYZ ");
  Vector3 xyz;
  // The numbers are signed with 16 binary places, so a stored 32768 means 0.5.
  for (double& value : xyz) value = reader.i32() / 65536.0;
  return xyz;
}

ByteWriter startElement(std::string_view type) {
  ByteWriter element(ByteOrder::big);
  element.characters(type);
  element.u32(0);
  return element;
}

ByteReader openElement(std::span<const std::byte> element, std::string_view type) {
  ByteReader reader(element, ByteOrder::big);
  if (reader.characters(signatureSize) != type) throw DataError("a tag of the profile has another type");
  // Skips the four zero bytes that `startElement` writes after the type, which leaves the reader
  // at the content.
  reader.u32();
  return reader;
}
