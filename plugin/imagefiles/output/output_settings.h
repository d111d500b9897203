#pragma once

#include <optional>
#include <string>

#include "imagefiles/output/image_writer.h"
#include "imagefiles/output/output_names.h"
#include "settings/stores/record_store.h"

// What the application store keeps about saving to files. A record that is missing or of another version
// gives the defaults; saving answers false when the store doesn't take it.

/// The path that the user chose last; in a batch its name is a template.
std::optional<std::string> loadOutputPath(const TaggedRecordFile& store);
/// Longer ones don't fit the record and are refused.
constexpr std::size_t longestOutputPath = 255;
[[nodiscard]] bool saveOutputPath(TaggedRecordFile& store, const std::string& path);

std::string readBatchBaseName(const TaggedRecordFile& store);
[[nodiscard]] bool writeBatchBaseName(TaggedRecordFile& store, const std::string& name);

JPEGOptions loadJpegOptions(const TaggedRecordFile& store);
JPEG2000Options loadJpeg2000Options(const TaggedRecordFile& store);
DCSOptions loadDcsOptions(const TaggedRecordFile& store);
[[nodiscard]] bool saveJpegOptions(TaggedRecordFile& store, const JPEGOptions& options);
[[nodiscard]] bool saveJpeg2000Options(TaggedRecordFile& store, const JPEG2000Options& options);
[[nodiscard]] bool saveDcsOptions(TaggedRecordFile& store, const DCSOptions& options);
