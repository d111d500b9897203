#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "platform/geometry.h"
#include "settings/stores/record_store.h"

/// What the launcher remembers from run to run. When another launcher has the store open, or it can't be
/// opened, nothing is saved.
class LauncherStore {
 public:
  explicit LauncherStore(const std::string& path);

  /// Where its dialogs were last.
  using Positions = std::array<Point, 50>;
  Positions positions;
  bool launchAutomatically() const { return prefs_.launchAutomatically != 0; }
  void setLaunchAutomatically(bool launch) { prefs_.launchAutomatically = launch ? 1 : 0; }
  void savePrefsAndPositions();

  /// The folder that the user has chosen for modules; empty when there is none.
  std::string moduleFolder() const;
  void setModuleFolder(const std::string& folder);

  /// The module that was started last; empty after another folder was chosen.
  std::string lastModule() const;
  void setLastModule(const std::string& path);

  void forgetModules();

 private:
  struct Prefs {
    std::uint8_t wasStored = 0;
    std::uint8_t launchAutomatically = 0;
    std::uint8_t reserved[86]{};
  };
  static_assert(sizeof(Prefs) == 88);

  TaggedRecordFile file_;
  Prefs prefs_;
};
