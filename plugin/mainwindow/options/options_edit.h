#pragma once

#include <optional>

#include "document/image_profile.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/options/options_links.h"
#include "settings/stores/presets.h"
#include "widgets/edit.h"

/// The options while their dialog is open. Every change is in force at once, so that the preview follows;
/// only the choice for the monitor waits for `apply`.
class OptionsEdit : public Edit<PreferencesRecord> {
 public:
  /// The options, and what they can change of the open picture.
  struct State {
    PreferencesRecord options;
    PictureWork work;
    ProfileAssignment assignment;
  };

  /// `device` says which options there are.
  OptionsEdit(MainWorkbench& workbench, const DeviceDescription& device, OptionsLinks links);

  MainWorkbench& workbench() const { return workbench_; }
  const DeviceDescription& device() const { return device_; }
  const OptionsLinks& links() const { return links_; }
  const PreferencesRecord& atOpening() const { return atOpening_.options; }

  State copyState() const;
  void restore(const State& state);

  /// Takes the copy that `undo` exchanges with what stands then.
  void noteUndo() { undo_ = copyState(); }
  void undo();
  bool canApply() const { return options_ != applied_; }
  void apply();
  bool canReset() const { return options_ != atOpening(); }
  void reset();

  void loadOptionSet(const RecordBytes& record);
  void loadFactorySettings();
  /// Lets the user say which profile describes the open picture.
  void askForProfile(QWidget* owner, const ProfileQuestion& question);

 private:
  void write(PreferencesRecord options);
  void publish();

  MainWorkbench& workbench_;
  const DeviceDescription& device_;
  OptionsLinks links_;
  PreferencesRecord options_, applied_;
  State atOpening_;
  bool isUncorrected_;  ///< Another default setting counts for the open picture, too.
  std::optional<State> undo_;
};
