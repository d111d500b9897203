#include "lighttable/ui/exif_dialog.h"

#include "browser/exif_pane.h"
#include "platform/string_table.h"
#include "platform/text.h"
#include "widgets/controls/path_label.h"
#include "widgets/dialog_items.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"

CblExifInfoDialog::CblExifInfoDialog(QWidget* owner, std::vector<std::string> paths)
    : CblDialog(owner, stringText(Text::exifTitle)), paths_(std::move(paths)) {
  constexpr int exifTips = 1587, exifPosition = 38;
  setContent(
      column({control<CblExifInfoPane>(fields),
              row({spin(stepper, 1, int(paths_.size())), label(stringText(Text::exifFile)), label(counter),
                   control<CblPathLabel>(pathLabel).stretched(), defaultButton(ok, "OK")})}));
  enableDlgItem(*this, stepper, paths_.size() > 1);
  registerDialogToolTips(*this, exifTips);
  placeDialogAtSavedPosition(*this, exifPosition);
  updateTexts();
}

void CblExifInfoDialog::onCommand(int id) {
  if (id == stepper) updateTexts();
  CblDialog::onCommand(id == ok ? okCommand : id);
}

void CblExifInfoDialog::updateTexts() {
  const int number = getSliderPos(*this, stepper);
  const std::string& path = paths_[std::size_t(number - 1)];
  setDlgItemText(*this, counter, "#" + std::to_string(number) + "/#" + std::to_string(paths_.size()));
  setDlgItemText(*this, pathLabel, textFromBytes(path));
  item<CblExifInfoPane>(*this, fields)->setExifFile(path);
}
