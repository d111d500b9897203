#pragma once

#include "workbench/correction_dialog.h"

class MaskControls;
class QPainter;

/// Detection and darkness of red pupils, within a mask that the user draws on the preview.
class RedEyeDialog : public CorrectionDialog {
 public:
  enum Item { detection = 1368, darkness = 1369, switchOff = 1393 };

  explicit RedEyeDialog(Workbench& workbench);

  /// For an overlay of the preview, while the dialog is open.
  void drawOutline(QPainter& painter) const;

 private:
  void onCommand(int id) override;
  void reset() override;
  void setMaskName(const std::string& name);
  void deleteMask();

  MaskControls* masks_ = nullptr;
};
