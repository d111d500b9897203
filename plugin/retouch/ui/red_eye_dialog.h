#pragma once

#include "colorcorrection/ui/masks/mask_tool.h"
#include "workbench/correction_dialog.h"

/// Detection and darkness of red pupils, within rectangles that the user draws on the preview. A drag
/// replaces them, with Shift it adds one and with Alt it cuts one out; a click takes them all away.
class RedEyeDialog : public CorrectionDialog {
 public:
  enum Item { detection = 1368, darkness = 1369, switchOff = 1393 };

  explicit RedEyeDialog(Workbench& workbench);

  /// An overlay of the preview calls this while the dialog is open.
  void drawOutline(QPainter& painter) const;

 private:
  Node content();
  void onCommand(int id) override;
  void reset() override;
  std::optional<StoredMask> currentMask() const;
  void keepMask(const StoredMask& mask);
  void forgetMask();
  void setMaskName(const std::string& name);

  std::string formerMask_;  ///< stays for the main window's Undo, which brings back only its name
  MaskTool tool_;
  ToolScope toolScope_;
};
