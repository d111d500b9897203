#include "settings/stores/presets.h"

#include <algorithm>

#include "platform/text.h"

namespace {

constexpr std::size_t longestName = 63;

bool isNameTaken(const TaggedRecordFile& store, RecordType type, std::string_view name) {
  return std::ranges::any_of(store.recordIds(type), [&](std::int32_t id) {
    return equalsIgnoringCase(store.getRecordName(type, id), name);
  });
}

std::string withNumber(std::string_view name, std::int32_t number) {
  const std::string digits = std::to_string(number);
  return std::string(fittingText(name, longestName - digits.size())) + digits;
}

}  // namespace

bool savePreset(TaggedRecordFile& store, RecordType type, const std::string& name,
                std::span<const std::byte> data, std::optional<RecordType> former) {
  const auto taken = store.findRecordByName(type, fittingText(name, longestName));
  // The ids below those of the user are given their factory values at every start.
  const bool isUsers = taken && *taken >= firstUserRecordId;
  const bool keepsId =
      isUsers && (!former || std::ranges::equal(store.readRecord(type, *taken).value(), data));
  TaggedRecordFile::Changes changes(store);
  const std::int32_t id = keepsId ? *taken : store.nextRecordId(type);
  if (isUsers && !keepsId && !retireRecord(store, type, *former, *taken)) return false;
  if (taken && !isUsers && !store.deleteRecord(type, *taken)) return false;
  return store.writeRecord(type, id, data, name) && changes.save();
}

bool retireRecord(TaggedRecordFile& store, RecordType type, RecordType former, std::int32_t id) {
  TaggedRecordFile::Changes changes(store);
  const auto data = store.readRecord(type, id);
  const std::string name = store.getRecordName(type, id);
  return data && store.deleteRecord(type, id) && store.writeRecord(former, id, *data, name) && changes.save();
}

bool importPresets(const TaggedRecordFile& source, TaggedRecordFile& target, RecordType type,
                   const PresetCheck& check) {
  TaggedRecordFile::Changes changes(target);
  for (const std::int32_t sourceId : source.recordIds(type)) {
    const auto foreign = source.readRecord(type, sourceId);
    const auto data = foreign ? check(*foreign) : std::nullopt;
    const std::string name = source.getRecordName(type, sourceId);
    const bool isOurFactoryPreset = sourceId < firstUserRecordId &&
                                    target.readRecord(type, sourceId) == data &&
                                    target.getRecordName(type, sourceId) == name;
    if (!data || isOurFactoryPreset) continue;
    const std::int32_t id = target.nextRecordId(type);
    if (!target.writeRecord(type, id, *data, isNameTaken(target, type, name) ? withNumber(name, id) : name)) {
      return false;
    }
  }
  return changes.save();
}

RecordsCopy::RecordsCopy(const TaggedRecordFile& store, RecordType type) : type_(type) {
  for (const std::int32_t id : store.recordIds(type)) {
    if (auto data = store.readRecord(type, id)) {
      records_.push_back({id, store.getRecordName(type, id), std::move(*data)});
    }
  }
}

bool RecordsCopy::restore(TaggedRecordFile& store) const {
  const RecordsCopy now(store, type_);
  if (std::ranges::is_permutation(now.records_, records_)) return true;
  TaggedRecordFile::Changes changes(store);
  for (const Record& record : now.records_) {
    if (std::ranges::count(records_, record.id, &Record::id) == 0 && !store.deleteRecord(type_, record.id)) {
      return false;
    }
  }
  for (const Record& record : records_) {
    if (std::ranges::count(now.records_, record) == 0 &&
        !store.writeRecord(type_, record.id, record.data, record.name)) {
      return false;
    }
  }
  return changes.save();
}
