#include "imagefiles/tags/iptc_block.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <string_view>

#include "imagefiles/tags/iptc_fields.h"
#include "platform/byte_reader.h"
#include "platform/text.h"

namespace {

constexpr std::uint8_t iptcDatasetMark = 0x1C;
constexpr std::uint16_t iptcLongLengthMark = 0x8000;
constexpr std::string_view iptcUtf8Mark = "\x1B%G";

std::size_t readDatasetLength(ByteReader& in) {
  const std::size_t field = in.u16();
  if (field < iptcLongLengthMark) return field;
  std::size_t length = 0;
  for (const std::byte digit : in.bytes(field - iptcLongLengthMark)) {
    length = length << 8 | std::size_t(digit);
    if (length > in.size()) throw DataError("dataset is longer than its block");
  }
  return length;
}

struct ReadDatasets {
  std::vector<IptcDataset> list = {};
  std::size_t end = 0;  ///< The last one ends here.
};

ReadDatasets readDatasets(std::span<const std::byte> bytes) {
  ReadDatasets datasets;
  ByteReader in(bytes, ByteOrder::big);
  try {
    while (!in.atEnd() && in.u8() == iptcDatasetMark) {
      const IptcKey key = in.u16();
      datasets.list.push_back({key, std::string(in.characters(readDatasetLength(in)))});
      datasets.end = in.position();
    }
  } catch (const DataError&) {
    // What follows the damage can't be found.
  }
  return datasets;
}

void writeDataset(ByteWriter& out, const IptcDataset& dataset) {
  out.u8(iptcDatasetMark);
  out.u16(dataset.key);
  if (dataset.value.size() < iptcLongLengthMark) {
    out.u16(std::uint16_t(dataset.value.size()));
  } else {
    out.u16(iptcLongLengthMark + sizeof(std::uint32_t));
    out.u32(std::uint32_t(dataset.value.size()));
  }
  out.characters(dataset.value);
}

bool holdsText(const IptcDataset& dataset) {
  constexpr IptcKey rasterizedCaption = iptcKey(2, 125), firstOfPreview = iptcKey(2, 200),
                    lastOfPreview = iptcKey(2, 202);
  return dataset.key > Iptc::recordVersion && dataset.key < iptcKey(3, 0) &&
         dataset.key != rasterizedCaption && (dataset.key < firstOfPreview || dataset.key > lastOfPreview);
}

bool saysSomething(const IptcDataset& dataset) {
  return dataset.key != Iptc::characterSet && dataset.key != Iptc::recordVersion;
}

/// Captions from old Macintosh programs have these letters at other places. Where they have "í" and "ñ", all
/// others have an apostrophe and a dash, which are more frequent.
std::string textFromOldCaption(std::string_view bytes) {
  constexpr std::string_view macintosh = "\x8A\x9A\x9F\x8E\x8F\x90", windows = "\xE4\xF6\xFC\xE9\xE8\xEA";
  std::string text;
  for (const char byte : bytes) {
    const std::size_t letter = macintosh.find(byte);
    text += textFromBytes({letter == macintosh.npos ? &byte : &windows[letter], 1});
  }
  return text;
}

/// Tells whether the joined texts say this one already.
bool isPartOf(std::string_view text, std::string_view joined, std::string_view separator) {
  for (std::size_t start = 0; start <= joined.size();) {
    if (const std::string_view rest = joined.substr(start);
        rest.starts_with(text) &&
        (rest.size() == text.size() || rest.substr(text.size()).starts_with(separator)))
      return true;
    const std::size_t next = joined.find(separator, start);
    if (next == joined.npos) return false;
    start = next + separator.size();
  }
  return false;
}

/// The records stay in order. Within its record the version comes first, then the field table, then the rest.
std::pair<int, std::ptrdiff_t> placeInBlock(const IptcDataset& dataset) {
  const auto table = getIptcFieldTable();
  const auto place = std::ranges::find(table, dataset.key, &IptcField::key) - table.begin();
  return {dataset.key >> 8, saysSomething(dataset) ? place : -1};
}

}  // namespace

CblIptcBlock::CblIptcBlock(std::span<const std::byte> bytes) : datasets_(readDatasets(bytes).list) {
  std::ranges::stable_sort(datasets_, {}, &IptcDataset::key);
  if (firstValue(Iptc::characterSet) == iptcUtf8Mark) return;
  setValues(Iptc::characterSet, {});
  const auto isOldText = [](const IptcDataset& text) {
    return holdsText(text) && textFromBytes(text.value) != text.value;
  };
  if (std::ranges::none_of(datasets_, isOldText)) return;
  for (IptcDataset& text : datasets_) {
    if (holdsText(text)) text.value = textFromOldCaption(text.value);
  }
}

std::vector<std::string> CblIptcBlock::values(IptcKey key) const {
  std::vector<std::string> found;
  for (const IptcDataset& dataset : datasets_) {
    if (dataset.key == key) found.push_back(dataset.value);
  }
  return found;
}

std::string CblIptcBlock::firstValue(IptcKey key) const {
  const auto found = std::ranges::find(datasets_, key, &IptcDataset::key);
  return found == datasets_.end() ? std::string() : found->value;
}

void CblIptcBlock::setValues(IptcKey key, const std::vector<std::string>& values) {
  auto place = datasets_.erase(std::ranges::lower_bound(datasets_, key, {}, &IptcDataset::key),
                               std::ranges::upper_bound(datasets_, key, {}, &IptcDataset::key));
  for (const std::string& value : values) place = datasets_.insert(place, {key, value}) + 1;
}

void CblIptcBlock::setFirstValue(IptcKey key, const std::string& value) {
  std::vector<std::string> all = values(key);
  if (!all.empty()) all.erase(all.begin());
  if (!value.empty()) all.insert(all.begin(), value);
  setValues(key, all);
}

std::vector<std::byte> CblIptcBlock::serialise() const {
  CblIptcBlock whole = *this;
  const auto needsUtf8 = [](const IptcDataset& dataset) {
    return holdsText(dataset) && std::ranges::any_of(dataset.value, [](char byte) { return byte & 0x80; });
  };
  if (std::ranges::any_of(datasets_, needsUtf8))
    whole.setValues(Iptc::characterSet, {std::string(iptcUtf8Mark)});
  if (firstValue(Iptc::recordVersion).empty()) whole.setValues(Iptc::recordVersion, {std::string{0, 2}});
  std::ranges::stable_sort(whole.datasets_, {}, placeInBlock);
  ByteWriter out(ByteOrder::big);
  for (const IptcDataset& dataset : whole.datasets_) writeDataset(out, dataset);
  return out.take();
}

bool CblIptcBlock::operator==(const CblIptcBlock& other) const {
  const auto said = [](std::vector<IptcDataset> datasets) {
    std::erase_if(datasets, [](const IptcDataset& dataset) { return !saysSomething(dataset); });
    return datasets;
  };
  return said(datasets_) == said(other.datasets_);
}

bool isWholeIptcBlock(std::span<const std::byte> bytes) {
  const auto rest = bytes.subspan(readDatasets(bytes).end);
  return std::ranges::count(rest, std::byte{}) == std::ssize(rest);
}

CblIptcBlock mergeIptcBlocks(CblIptcBlock block, const CblIptcBlock& added) {
  constexpr std::string_view separator = "; ";
  const auto& datasets = added.datasets();
  for (auto next = datasets.begin(); next != datasets.end();) {
    const IptcKey key = next->key;
    const IptcField* field = findIptcField(key);
    const std::vector<std::string> more = added.values(key);
    next += std::ssize(more);
    std::vector<std::string> values = block.values(key);
    if (field && field->kind == IptcField::Kind::list) {
      std::ranges::copy_if(more, std::back_inserter(values),
                           [&](const std::string& value) { return std::ranges::count(values, value) == 0; });
    } else if (field && field->kind == IptcField::Kind::text && !values.empty()) {
      std::string& joined = values.front();
      for (const std::string& text : more) {
        if (isPartOf(text, joined, separator)) continue;
        const std::size_t used = std::min(joined.size() + separator.size(), field->longest);
        if (const auto fitting = fittingText(text, field->longest - used); !fitting.empty())
          joined.append(separator).append(fitting);
      }
    } else {
      values = more;
    }
    block.setValues(key, values);
  }
  return block;
}

CblIptcBlock withIptcEdits(CblIptcBlock newer, const CblIptcBlock& before, const CblIptcBlock& edited) {
  std::set<IptcKey> keys;
  for (const CblIptcBlock* block : {&before, &edited})
    for (const IptcDataset& dataset : block->datasets()) keys.insert(dataset.key);
  for (const IptcKey key : keys) {
    const std::vector<std::string> old = before.values(key), own = edited.values(key);
    if (old == own) continue;
    const IptcField* field = findIptcField(key);
    std::vector<std::string> values = own;
    if (field && field->kind == IptcField::Kind::list) {
      const auto isIn = [](const std::vector<std::string>& list, const std::string& word) {
        return std::ranges::count(list, word) > 0;
      };
      values = newer.values(key);
      std::erase_if(values, [&](const std::string& word) { return isIn(old, word) && !isIn(own, word); });
      std::ranges::copy_if(own, std::back_inserter(values),
                           [&](const std::string& word) { return !isIn(old, word) && !isIn(values, word); });
    }
    newer.setValues(key, values);
  }
  return newer;
}
