#include "document/user_settings.h"

#include "document/run_settings_of.h"
#include "film/film_stores.h"

UserSettings::UserSettings(const PreferencesRecord& preferences)
    : appStore_(TaggedRecordFile().scratchCopy()),
      preferences_(preferences),
      runSettings_(runSettingsOf(preferences)),
      workingSpace_(setupWorkingSpace(CblIcmProfile(preferences.CMS_Profile_Internal))),
      films_(std::make_unique<CblFilmProfileSet>(appStore_, FilmAccess::reading)) {}

UserSettings::UserSettings(TaggedRecordFile appStore, const PreferencesRecord& preferences,
                           const HostMonitor& monitor)
    : appStore_(std::move(appStore)),
      preferences_(preferences),
      runSettings_(runSettingsOf(preferences)),
      monitor_(monitor),
      workingSpace_(setupWorkingSpace(CblIcmProfile(preferences.CMS_Profile_Internal), monitor)),
      films_(std::make_unique<CblFilmProfileSet>(appStore_)) {}

UserSettings::UserSettings(const UserSettings& other) {
  *this = other;
}

UserSettings& UserSettings::operator=(const UserSettings& other) {
  appStore_ = other.appStore_.scratchCopy();
  preferences_ = other.preferences_;
  runSettings_ = other.runSettings_;
  monitor_ = other.monitor_;
  workingSpace_ = other.workingSpace_;
  films_ = std::make_unique<CblFilmProfileSet>(appStore_, FilmAccess::reading);
  return *this;
}

UserSettings::~UserSettings() = default;

void UserSettings::changePreferences(const PreferencesRecord& preferences) {
  preferences_ = preferences;
  changeRunSettings(runSettingsOf(preferences_));
}

void UserSettings::changeRunSettings(const RunSettings& settings) {
  const std::string& working = settings.colors.workingProfile;
  if (working != runSettings_.colors.workingProfile)
    workingSpace_ = setupWorkingSpace(CblIcmProfile(working), monitor_);
  runSettings_ = settings;
}
