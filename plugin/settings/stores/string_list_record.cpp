#include "settings/stores/string_list_record.h"

#include <algorithm>
#include <limits>

#include "platform/byte_reader.h"
#include "platform/string_table.h"
#include "platform/text.h"

namespace {

constexpr RecordType stringList = "STR#";

/// The text up to its zero byte, or up to the end when that is missing.
std::string takeText(std::string_view& texts) {
  const std::size_t length = std::min(texts.find('\0'), texts.size());
  std::string text = textFromBytes(texts.substr(0, length));
  texts.remove_prefix(std::min(length + 1, texts.size()));
  return text;
}

}  // namespace

std::vector<std::string> readStringListRecord(const TaggedRecordFile& store, std::int32_t id) {
  const auto data = store.readRecord(stringList, id);
  if (!data || data->size() < 2) return {};
  ByteReader reader(*data);
  const int count = reader.i16();
  std::string_view texts = reader.characters(reader.remaining());
  std::vector<std::string> list;
  while (std::ssize(list) < count && !texts.empty()) list.push_back(takeText(texts));
  return list;
}

bool writeStringListRecord(TaggedRecordFile& store, std::int32_t id, const std::vector<std::string>& list,
                           std::string_view name) {
  if (list.size() > std::numeric_limits<std::int16_t>::max()) return false;
  ByteWriter data;
  data.i16(static_cast<std::int16_t>(list.size()));
  for (const std::string& text : list) {
    data.characters(text);
    data.u8(0);
  }
  return store.writeRecord(stringList, id, data.written(), name);
}

bool mergeStringListRecords(const TaggedRecordFile& source, std::int32_t sourceId, TaggedRecordFile& target,
                            std::int32_t targetId) {
  std::vector<std::string> merged;
  for (const auto& list : {readStringListRecord(source, sourceId), readStringListRecord(target, targetId)}) {
    for (const std::string& text : list) {
      if (std::ranges::find(merged, text) == merged.end()) merged.insert(merged.begin(), text);
    }
  }
  std::string name = target.getRecordName(stringList, targetId);
  if (name.empty()) name = source.getRecordName(stringList, sourceId);
  return writeStringListRecord(target, targetId, merged, name);
}

std::vector<std::string> loadStringListFromStringTable(Text source) {
  const std::string text = stringText(source);
  std::vector<std::string> list;
  if (text.empty()) return list;
  std::size_t start = 0;
  for (std::size_t end; (end = text.find(';', start)) != std::string::npos; start = end + 1) {
    list.push_back(text.substr(start, end - start));
  }
  list.push_back(text.substr(start));
  return list;
}

bool writeStringListFromStringTable(TaggedRecordFile& store, Text source, std::int32_t id) {
  const std::vector<std::string> list = loadStringListFromStringTable(source);
  return !list.empty() && writeStringListRecord(store, id, list, "");
}
