/*
 * Reads and writes dialog items by id on top of Qt's widgets. A lookup checks that the item exists
 * and has the class the operation needs, and its callers skip the work or fall back to a neutral
 * result when it fails. Numbers go straight to a number field, while other items are read and
 * written through their text. The combo functions translate between entries that count from 1 and
 * Qt's indices that count from 0, so Qt's -1 for "none" becomes 0 here.
 */
#include "widgets/dialog_items.h"

#include <QAbstractButton>
#include <QAbstractSlider>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <algorithm>
#include <cassert>
#include <cmath>

#include "platform/string_table.h"
#include "platform/text.h"
#include "widgets/controls/number_field.h"
#include "widgets/controls/tool_button.h"
#include "widgets/dialog_builder.h"
#include "widgets/item_values.h"

// The cast gives null for a missing id as well as for an item of another class, so both end in the
// same warning. Callers still test for null, because a build with NDEBUG has no assert to stop it.
template <class Widget>
static Widget* find(const CblDialog& dialog, int id) {
  auto* found = dynamic_cast<Widget*>(dialog.findItem(id));
  if (!found) qWarning("The dialog has no such item %d", id);
  assert(found);
  return found;
}

void enableDlgItem(const CblDialog& dialog, int id, bool enable) {
  if (auto* item = find<QWidget>(dialog, id)) item->setEnabled(enable);
}

void showDlgItem(const CblDialog& dialog, int id, bool show) {
  if (auto* item = find<QWidget>(dialog, id)) setItemShown(*item, show);
}

// Looks among the direct children of the item's own parent, so an equal row number inside another
// frame doesn't match. It goes through `setItemRowShown` rather than `setItemShown`, which keeps
// hiding by row apart from hiding a single item.
void showRow(const CblDialog& dialog, int id, bool show) {
  auto* item = find<QWidget>(dialog, id);
  if (!item) return;
  for (QWidget* neighbour : item->parentWidget()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
    if (neighbour->property(rowProperty) == item->property(rowProperty)) setItemRowShown(*neighbour, show);
  }
}

std::string getDlgItemText(const CblDialog& dialog, int id) {
  auto* item = find<QWidget>(dialog, id);
  return item ? getItemText(*item) : "";
}

void setDlgItemText(const CblDialog& dialog, int id, const std::string& text) {
  if (auto* item = find<QWidget>(dialog, id)) setItemText(*item, text);
}

void setItemBitmap(const CblDialog& dialog, int id, const Art& art) {
  // A plain cast comes first because a button is allowed here too; `find` then reports an id that
  // is neither. The picture is made in the label's minimum size, so that has to be set before.
  if (auto* label = qobject_cast<QLabel*>(dialog.findItem(id))) {
    label->setPixmap(art.icon().pixmap(label->minimumSize()));
  } else if (auto* button = find<QAbstractButton>(dialog, id)) {
    button->setIcon(art.icon());
  }
}

void setItemInUse(const CblDialog& dialog, int id, bool inUse) {
  if (auto* button = find<CblToolButton>(dialog, id)) button->setInUse(inUse);
}

void focusAndSelectEditText(const CblDialog& dialog, int id, int start, int end) {
  auto* field = find<QLineEdit>(dialog, id);
  if (!field) return;
  field->setFocus();
  int length = static_cast<int>(field->text().size());
  // Qt wants a length, not an end. In "Sommer", 2 to 5 selects 3 characters, 2 to -1 selects 4,
  // and an end of 99 is cut to 6.
  field->setSelection(start, (end < 0 ? length : std::min(end, length)) - start);
}

double getDlgItemFloat(const CblDialog& dialog, int id) {
  if (auto* number = qobject_cast<CblNumberField*>(dialog.findItem(id))) return number->value();
  return parseNumberText(getDlgItemText(dialog, id));
}

int getDlgItemInt(const CblDialog& dialog, int id) {
  // The cast drops the decimals towards zero: 2.9 gives 2 and -2.9 gives -2.
  return static_cast<int>(getDlgItemFloat(dialog, id));
}

void setDlgItemFloat(const CblDialog& dialog, int id, double value, int decimals) {
  if (auto* number = qobject_cast<CblNumberField*>(dialog.findItem(id))) {
    number->setValue(value);
    return;
  }
  // Compares numbers, not spellings: a field that says "2.50" keeps it when 2.5 is written with
  // one decimal, so the cursor doesn't jump. A text that can't be read as a number is replaced.
  std::optional<double> shown = readNumber(QString::fromStdString(getDlgItemText(dialog, id)));
  std::string text = formatFixedPoint(value, decimals);
  if (!shown || shown != readNumber(QString::fromStdString(text))) setDlgItemText(dialog, id, text);
}

void setDlgItemInt(const CblDialog& dialog, int id, int value) {
  setDlgItemFloat(dialog, id, value, 0);
}

bool isItemChecked(const CblDialog& dialog, int id) {
  auto* button = find<QAbstractButton>(dialog, id);
  return button && button->isChecked();
}

void setItemCheck(const CblDialog& dialog, int id, bool checked) {
  auto* button = find<QAbstractButton>(dialog, id);
  if (!button) return;
  // Qt ignores `setChecked` on a button that isn't checkable, so this has to come first.
  button->setCheckable(true);
  button->setChecked(checked);
}

int getSliderPos(const CblDialog& dialog, int id) {
  auto* slider = find<QAbstractSlider>(dialog, id);
  return slider ? slider->value() : 0;
}

// Qt limits the position to the slider's range.
void setSliderPos(const CblDialog& dialog, int id, int position) {
  if (auto* slider = find<QAbstractSlider>(dialog, id)) slider->setValue(position);
}

double getSliderFraction(const CblDialog& dialog, int id) {
  auto* slider = find<QAbstractSlider>(dialog, id);
  // An empty range would divide by zero. From -50 to 50, the position 0 gives 50 / 100 = 0.5.
  if (!slider || slider->maximum() <= slider->minimum()) return 0;
  return static_cast<double>(slider->value() - slider->minimum()) / (slider->maximum() - slider->minimum());
}

int comboGetCount(const CblDialog& dialog, int id) {
  auto* combo = find<QComboBox>(dialog, id);
  return combo ? combo->count() : 0;
}

void comboClear(const CblDialog& dialog, int id) {
  if (auto* combo = find<QComboBox>(dialog, id)) combo->clear();
}

// Returns the place of the new entry: with two entries it inserts at 3, which is Qt's index 2, and
// returns 3.
int comboAddString(const CblDialog& dialog, int id, const std::string& text, int data) {
  comboInsertString(dialog, id, comboGetCount(dialog, id) + 1, text, data);
  return comboGetCount(dialog, id);
}

void comboInsertString(const CblDialog& dialog, int id, int index, const std::string& text, int data) {
  if (auto* combo = find<QComboBox>(dialog, id))
    combo->insertItem(index - 1, QString::fromStdString(text), data);
}

// Ids without a text are skipped, so an entry's place can't be worked out from its distance to
// `first`.
void addStringRangeToCombo(const CblDialog& dialog, int id, Text first, Text last) {
  for (Text entry = first; entry <= last; entry = textAfter(entry, 1)) {
    std::string text = stringText(entry);
    if (!text.empty()) comboAddString(dialog, id, text);
  }
}

// An index without an entry gives an invalid variant and so 0, the same as an entry whose data is
// 0.
int comboGetItemData(const CblDialog& dialog, int id, int index) {
  auto* combo = find<QComboBox>(dialog, id);
  return combo ? combo->itemData(index - 1).toInt() : 0;
}

int comboGetSelection(const CblDialog& dialog, int id) {
  auto* combo = find<QComboBox>(dialog, id);
  return combo ? combo->currentIndex() + 1 : 0;
}

// An index of 0 or beyond the end leaves the selection as it is. `comboSelectText` and
// `comboSelectByData` rely on this when they find nothing.
void comboSetSelection(const CblDialog& dialog, int id, int index) {
  auto* combo = find<QComboBox>(dialog, id);
  if (combo && index >= 1 && index <= combo->count()) combo->setCurrentIndex(index - 1);
}

int comboFindText(const CblDialog& dialog, int id, const std::string& text) {
  auto* combo = find<QComboBox>(dialog, id);
  return combo ? combo->findText(QString::fromStdString(text), Qt::MatchExactly | Qt::MatchCaseSensitive) + 1
               : 0;
}

bool comboSelectText(const CblDialog& dialog, int id, const std::string& text) {
  int index = comboFindText(dialog, id, text);
  comboSetSelection(dialog, id, index);
  return index != 0;
}

bool comboSelectByData(const CblDialog& dialog, int id, int data) {
  auto* combo = find<QComboBox>(dialog, id);
  int index = combo ? combo->findData(data) + 1 : 0;
  comboSetSelection(dialog, id, index);
  return index != 0;
}
