#pragma once

#include <memory>

#include "colormanagement/working_space.h"
#include "pipeline/run_settings.h"
#include "settings/preferences.h"
#include "settings/stores/record_store.h"

class CblFilmProfileSet;

/// What the user has set up for all pictures: the preferences, the application store and the film profiles.
///
/// The session has the one object that reaches the disk. A copy shows the moment when it was made, costs some
/// microseconds, and keeps every change to itself. Work in the background takes such a copy along; any number
/// of threads may copy it again, or hand it to `openPictureDocument`.
class UserSettings {
 public:
  /// These settings stand on an empty store and reach no disk.
  explicit UserSettings(const PreferencesRecord& preferences = {});
  /// These settings write to `appStore` and to the stores of the films.
  UserSettings(TaggedRecordFile appStore, const PreferencesRecord& preferences, const HostMonitor& monitor);
  UserSettings(const UserSettings& other);
  UserSettings& operator=(const UserSettings& other);
  ~UserSettings();

  const PreferencesRecord& preferences() const { return preferences_; }
  void changePreferences(const PreferencesRecord& preferences);
  template <class Edit>
  void editPreferences(Edit edit) {
    PreferencesRecord changed = preferences_;
    edit(changed);
    changePreferences(changed);
  }
  /// What runs read of the preferences.
  const RunSettings& runSettings() const { return runSettings_; }
  /// Runs go by these until the preferences change: a picture of a job brings choices of its own.
  void changeRunSettings(const RunSettings& settings);
  const WorkingSpace& workingSpace() const { return workingSpace_; }

  TaggedRecordFile& appStore() { return appStore_; }
  const TaggedRecordFile& appStore() const { return appStore_; }
  /// The films open their stores when they need them, so only one thread may use them.
  CblFilmProfileSet& films() const { return *films_; }

 private:
  TaggedRecordFile appStore_;
  PreferencesRecord preferences_;
  RunSettings runSettings_;
  HostMonitor monitor_{};
  WorkingSpace workingSpace_;
  std::unique_ptr<CblFilmProfileSet> films_;
};
