#pragma once

#include <string>
#include <vector>

#include "widgets/dialog.h"

/// Steps through some pictures and shows all EXIF fields of each.
class CblExifInfoDialog : public CblDialog {
 public:
  enum Item { ok = 1404, stepper = 1406, fields = 1407, counter = 1409, pathLabel = 1410 };

  /// There is at least one path.
  CblExifInfoDialog(QWidget* owner, std::vector<std::string> paths);

 private:
  void onCommand(int id) override;
  void updateTexts();

  std::vector<std::string> paths_;
};
