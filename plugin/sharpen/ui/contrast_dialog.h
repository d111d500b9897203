#pragma once

#include "workbench/correction_dialog.h"

/// Adaptive contrast, which opening it switches on.
class ContrastDialog : public CorrectionDialog {
 public:
  enum Item {
    isOn = 1647,
    strength = 1649,
    strengthNumber = 1212,
    shadowWidth = 1651,
    shadowWidthNumber = 1214,
    saturation = 1653,
    saturationNumber = 1215,
    help = 1368
  };

  explicit ContrastDialog(Workbench& workbench);

 private:
  void reset() override;
};
