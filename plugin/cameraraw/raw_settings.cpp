#include "cameraraw/raw_settings.h"

#include <cstddef>

#include "settings/stores/record_store.h"

namespace {

constexpr RecordType recordType = "RAWd";

static_assert(offsetof(RawDevelopmentSettings, exposure) == 8 &&
              offsetof(RawDevelopmentSettings, gains) == 32);

/// It answers false for what is no number.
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

RawDevelopmentSettings adoptRawSettings(RawDevelopmentSettings stored, const RawDevelopmentSettings& first) {
  if (!isValidRawSettings(stored)) return first;
  stored.reserved = {};
  RawDevelopmentSettings adopted = stored.balance == BalanceKind::asShot ? first : stored;
  adopted.exposure = stored.exposure;
  return adopted;
}

RawDevelopmentSettings loadRawSettings(const TaggedRecordFile& deviceStore,
                                       const RawDevelopmentSettings& first) {
  RawDevelopmentSettings stored;
  deviceStore.readRecord(recordType, firstUserRecordId, stored);
  return adoptRawSettings(stored, first);
}

bool saveRawSettings(TaggedRecordFile& deviceStore, const RawDevelopmentSettings& settings) {
  RawDevelopmentSettings stored;
  return (deviceStore.readRecord(recordType, firstUserRecordId, stored) && stored == settings) ||
         deviceStore.writeRecord(recordType, firstUserRecordId, settings, "");
}
