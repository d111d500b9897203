#include "cameraraw/raw_settings.h"

#include "settings/stores/record_store.h"

namespace {

constexpr RecordType recordType = "RAWd";

/// False for what is no number.
bool isWithin(double value, double lowest, double highest) {
  return value >= lowest && value <= highest;
}

}  // namespace

bool isValidRawSettings(const RawDevelopmentSettings& settings) {
  using Limits = RawDevelopmentSettings;
  return settings.version == 1 && settings.balance >= BalanceKind::asShot &&
         settings.balance <= BalanceKind::byHand &&
         isWithin(settings.exposure, -Limits::mostExposure, Limits::mostExposure) &&
         isWithin(settings.temperature, Limits::lowestTemperature, Limits::highestTemperature) &&
         isWithin(settings.tint, Limits::lowestTint, Limits::highestTint) &&
         isWithin(settings.gains.red, Limits::lowestGain, Limits::highestGain) &&
         isWithin(settings.gains.blue, Limits::lowestGain, Limits::highestGain);
}

std::optional<RawDevelopmentSettings> loadRawSettings(const TaggedRecordFile& deviceStore) {
  RawDevelopmentSettings settings;
  if (!deviceStore.readRecord(recordType, firstUserRecordId, settings) || !isValidRawSettings(settings))
    return std::nullopt;
  settings.reserved = {};
  return settings;
}

bool saveRawSettings(TaggedRecordFile& deviceStore, const RawDevelopmentSettings& settings) {
  return loadRawSettings(deviceStore) == settings ||
         deviceStore.writeRecord(recordType, firstUserRecordId, settings, "");
}
