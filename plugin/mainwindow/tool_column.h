#pragma once

#include "widgets/dialog.h"

class MainWorkbench;

/// The tool buttons beside the preview. Each is there while its command is.
class ToolColumn : public CblDialog {
 public:
  explicit ToolColumn(MainWorkbench* workbench);

 private:
  /// The buttons run their commands themselves.
  void onCommand(int) override {}
  void showSeparators();

  MainWorkbench& workbench_;
};
