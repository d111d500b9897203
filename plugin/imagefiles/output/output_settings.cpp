#include "imagefiles/output/output_settings.h"

#include <algorithm>

#include "platform/record_text.h"
#include "platform/string_table.h"

namespace {

constexpr RecordType outputPathType = "TIFL", batchNameType = "BaSN", optionsType = "BLOp";
constexpr std::int32_t outputPathId = 16000, batchNameId = 128;
constexpr std::int32_t dcsOptionsId = 1, jpegOptionsId = 3, jpeg2000OptionsId = 4;

std::string readText(const TaggedRecordFile& store, RecordType type, std::int32_t id) {
  const auto record = store.readRecord(type, id);
  return record ? textFromField({reinterpret_cast<const char*>(record->data()), record->size()})
                : std::string();
}

template <class Options>
Options loadOptions(const TaggedRecordFile& store, std::int32_t id) {
  const auto record = store.readRecord(optionsType, id);
  Options options;
  if (record && record->size() >= sizeof options) ByteReader(*record).record(options);
  return options.version == Options().version ? options : Options();
}

}  // namespace

std::optional<std::string> loadOutputPath(const TaggedRecordFile& store) {
  const auto ids = store.recordIds(outputPathType);
  const std::string path = ids.empty() ? std::string() : readText(store, outputPathType, ids.front());
  return path.empty() ? std::nullopt : std::optional(path);
}

bool saveOutputPath(TaggedRecordFile& store, const std::string& path) {
  std::array<char, longestOutputPath + 1> field{};
  if (!wholeTextToField(path, field)) return false;
  TaggedRecordFile::Changes changes(store);
  store.deleteRecordsInIdRange(outputPathType);
  return store.writeRecord(outputPathType, outputPathId, field, "VererIro Location") && changes.save();
}

std::string readBatchBaseName(const TaggedRecordFile& store) {
  const std::string name = readText(store, batchNameType, batchNameId);
  return name.empty() ? stringText(Text::defaultBatchName) : name;
}

bool writeBatchBaseName(TaggedRecordFile& store, const std::string& name) {
  return store.writeRecord(batchNameType, batchNameId,
                           std::as_bytes(std::span(name.c_str(), name.size() + 1)), {});
}

JPEGOptions loadJpegOptions(const TaggedRecordFile& store) {
  return loadOptions<JPEGOptions>(store, jpegOptionsId);
}

JPEG2000Options loadJpeg2000Options(const TaggedRecordFile& store) {
  auto options = loadOptions<JPEG2000Options>(store, jpeg2000OptionsId);
  options.ratio = std::max(options.ratio, 1);
  options.fileSizeKB = std::max(options.fileSizeKB, 1);
  return options;
}

DCSOptions loadDcsOptions(const TaggedRecordFile& store) {
  return loadOptions<DCSOptions>(store, dcsOptionsId);
}

bool saveJpegOptions(TaggedRecordFile& store, const JPEGOptions& options) {
  return store.writeRecord(optionsType, jpegOptionsId, options, "JPEGOptions");
}

bool saveJpeg2000Options(TaggedRecordFile& store, const JPEG2000Options& options) {
  return store.writeRecord(optionsType, jpeg2000OptionsId, options, "JPEG2000Options");
}

bool saveDcsOptions(TaggedRecordFile& store, const DCSOptions& options) {
  return store.writeRecord(optionsType, dcsOptionsId, options, "DCSOptions");
}
