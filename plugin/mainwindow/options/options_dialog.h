#pragma once

#include "mainwindow/options/options_edit.h"
#include "widgets/dialog.h"

/// The options of the whole program, on four pages.
class OptionsDialog : public CblDialog {
 public:
  OptionsDialog(MainWorkbench& workbench, const DeviceDescription& device, OptionsLinks links);

 private:
  void onCommand(int id) override;
  bool validateColorSettings();
  void followChangedSources();
  void end(int result);

  MainWorkbench& workbench_;
  OptionsEdit options_;
};
