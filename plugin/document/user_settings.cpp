#include "document/user_settings.h"

#include <utility>

#include "film/film_stores.h"

UserSettings::UserSettings(const PreferencesRecord& preferences)
    : appStore_(TaggedRecordFile().scratchCopy()),
      preferences_(preferences),
      workingSpace_(setupWorkingSpace(CblIcmProfile(preferences.CMS_Profile_Internal))),
      films_(std::make_unique<CblFilmProfileSet>(appStore_, FilmAccess::reading)) {}

UserSettings::UserSettings(TaggedRecordFile appStore, const PreferencesRecord& preferences,
                           const HostMonitor& monitor)
    : appStore_(std::move(appStore)),
      preferences_(preferences),
      monitor_(monitor),
      workingSpace_(setupWorkingSpace(CblIcmProfile(preferences.CMS_Profile_Internal), monitor)),
      films_(std::make_unique<CblFilmProfileSet>(appStore_)) {}

UserSettings::UserSettings(const UserSettings& other) {
  *this = other;
}

UserSettings& UserSettings::operator=(const UserSettings& other) {
  appStore_ = other.appStore_.scratchCopy();
  preferences_ = other.preferences_;
  monitor_ = other.monitor_;
  workingSpace_ = other.workingSpace_;
  films_ = std::make_unique<CblFilmProfileSet>(appStore_, FilmAccess::reading);
  return *this;
}

UserSettings::~UserSettings() = default;

void UserSettings::changePreferences(const PreferencesRecord& preferences) {
  const PreferencesRecord former = std::exchange(preferences_, preferences);
  if (former.CMS_Profile_Internal != preferences_.CMS_Profile_Internal)
    workingSpace_ = setupWorkingSpace(CblIcmProfile(preferences_.CMS_Profile_Internal), monitor_);
}
