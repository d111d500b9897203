#include "settings/stores/old_presets.h"

#include <vector>

namespace {

constexpr RecordType versionType{"vNum"};
constexpr std::int32_t versionId = 128;
constexpr int options = 9;

struct Move {
  RecordType from, to;
};

std::vector<Move> oldPresetTypes() {
  std::vector<Move> moves;
  for (const RecordType type :
       {RecordType("FRSO"), RecordType("FRSD"), RecordType("FRSA"), RecordType("GRAD")}) {
    moves.push_back({type, type});
  }
  // The options are counted in the first character or in the last.
  for (int option = 1; option <= options; ++option) {
    const RecordType type = RecordType("FRSO") + option;
    moves.push_back({type, type});
    moves.push_back({RecordType(std::string{'F', 'R', 'S', char('O' + option)}), type});
  }
  return moves;
}

}  // namespace

std::int32_t readVersionRecord(const TaggedRecordFile& store) {
  std::int32_t version = 0;
  store.readRecord(versionType, versionId, version);
  return version;
}

bool writeVersionRecord(TaggedRecordFile& store, std::int32_t version) {
  return store.writeRecord(versionType, versionId, version, "");
}

bool moveOldPresets(TaggedRecordFile& deviceStore, TaggedRecordFile& appStore) {
  bool hasMoved = false;
  for (const auto& [from, to] : oldPresetTypes()) {
    for (const std::int32_t id : deviceStore.recordIds(from)) {
      const auto record = deviceStore.readRecord(from, id);
      const std::string name = deviceStore.getRecordName(from, id);
      if (!record || !appStore.writeRecord(to, appStore.nextRecordId(to), *record, name)) continue;
      deviceStore.deleteRecord(from, id);
      hasMoved = true;
    }
  }
  return hasMoved;
}
