#include "widgets/dialog_items.h"

#include <QAbstractButton>
#include <QAbstractSlider>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <algorithm>
#include <cmath>

#include "platform/string_table.h"
#include "platform/text.h"
#include "widgets/artwork.h"
#include "widgets/dialog_builder.h"
#include "widgets/literal_text.h"
#include "widgets/number_field.h"

template <class Widget>
static Widget* find(const CblDialog& dialog, int id) {
  return qobject_cast<Widget*>(dialog.findItem(id));
}

void enableDlgItem(const CblDialog& dialog, int id, bool enable) {
  if (QWidget* item = dialog.findItem(id)) item->setEnabled(enable);
}

static constexpr char hiddenProperty[] = "hidden";
static constexpr char rowHiddenProperty[] = "rowHidden";

static void updateVisibility(QWidget* item) {
  item->setVisible(!item->property(hiddenProperty).toBool() && !item->property(rowHiddenProperty).toBool());
}

void showDlgItem(const CblDialog& dialog, int id, bool show) {
  if (QWidget* item = dialog.findItem(id)) {
    item->setProperty(hiddenProperty, !show);
    updateVisibility(item);
  }
}

void showRow(const CblDialog& dialog, int id, bool show) {
  QWidget* item = dialog.findItem(id);
  if (!item) return;
  for (QWidget* neighbour : item->parentWidget()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
    if (neighbour->property(rowProperty) != item->property(rowProperty)) continue;
    neighbour->setProperty(rowHiddenProperty, !show);
    updateVisibility(neighbour);
  }
}

std::string getDlgItemText(const CblDialog& dialog, int id) {
  QWidget* item = dialog.findItem(id);
  if (auto* combo = qobject_cast<QComboBox*>(item)) return combo->currentText().toStdString();
  if (auto* field = qobject_cast<QPlainTextEdit*>(item)) return field->toPlainText().toStdString();
  if (auto* group = qobject_cast<QGroupBox*>(item)) return textOfLiteral(group->title());
  if (auto* button = qobject_cast<QAbstractButton*>(item)) return textOfLiteral(button->text());
  return item ? item->property("text").toString().toStdString() : "";
}

void setDlgItemText(const CblDialog& dialog, int id, const std::string& text) {
  QWidget* item = dialog.findItem(id);
  if (!item || getDlgItemText(dialog, id) == text) return;
  QString shown = QString::fromStdString(text);
  if (auto* combo = qobject_cast<QComboBox*>(item)) {
    combo->setEditText(shown);
  } else if (auto* field = qobject_cast<QPlainTextEdit*>(item)) {
    field->setPlainText(shown);
  } else if (auto* group = qobject_cast<QGroupBox*>(item)) {
    group->setTitle(literalText(text));
  } else if (auto* button = qobject_cast<QAbstractButton*>(item)) {
    button->setText(literalText(text));
  } else {
    item->setProperty("text", shown);
  }
}

void setItemBitmap(const CblDialog& dialog, int id, int art) {
  if (auto* button = find<QAbstractButton>(dialog, id)) button->setIcon(artwork(art));
  if (auto* label = find<QLabel>(dialog, id)) label->setPixmap(artwork(art).pixmap(label->minimumSize()));
}

void focusAndSelectEditText(const CblDialog& dialog, int id, int start, int end) {
  auto* field = find<QLineEdit>(dialog, id);
  if (!field) return;
  field->setFocus();
  int length = static_cast<int>(field->text().size());
  field->setSelection(start, (end < 0 ? length : std::min(end, length)) - start);
}

double getDlgItemFloat(const CblDialog& dialog, int id) {
  if (auto* number = find<CblNumberField>(dialog, id)) return number->value();
  return parseNumberText(getDlgItemText(dialog, id));
}

int getDlgItemInt(const CblDialog& dialog, int id) {
  return static_cast<int>(getDlgItemFloat(dialog, id));
}

void setDlgItemFloat(const CblDialog& dialog, int id, double value, int decimals) {
  if (auto* number = find<CblNumberField>(dialog, id)) {
    number->setValue(value);
    return;
  }
  std::optional<double> shown = readNumber(QString::fromStdString(getDlgItemText(dialog, id)));
  if (shown && std::abs(*shown - value) < std::pow(10.0, -decimals)) return;
  setDlgItemText(dialog, id, formatFixedPoint(value, decimals));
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
  button->setCheckable(true);
  button->setChecked(checked);
}

int getSliderPos(const CblDialog& dialog, int id) {
  auto* slider = find<QAbstractSlider>(dialog, id);
  return slider ? slider->value() : 0;
}

void setSliderPos(const CblDialog& dialog, int id, int position) {
  if (auto* slider = find<QAbstractSlider>(dialog, id)) slider->setValue(position);
}

double getSliderFraction(const CblDialog& dialog, int id) {
  auto* slider = find<QAbstractSlider>(dialog, id);
  if (!slider || slider->maximum() <= slider->minimum()) return 0;
  return static_cast<double>(slider->value() - slider->minimum()) / (slider->maximum() - slider->minimum());
}

void setSliderFraction(const CblDialog& dialog, int id, double fraction) {
  auto* slider = find<QAbstractSlider>(dialog, id);
  if (!slider) return;
  double range = slider->maximum() - slider->minimum();
  slider->setValue(slider->minimum() + static_cast<int>(std::lround(range * std::clamp(fraction, 0.0, 1.0))));
}

int comboGetCount(const CblDialog& dialog, int id) {
  auto* combo = find<QComboBox>(dialog, id);
  return combo ? combo->count() : 0;
}

void comboClear(const CblDialog& dialog, int id) {
  if (auto* combo = find<QComboBox>(dialog, id)) combo->clear();
}

int comboAddString(const CblDialog& dialog, int id, const std::string& text, int data) {
  comboInsertString(dialog, id, comboGetCount(dialog, id) + 1, text, data);
  return comboGetCount(dialog, id);
}

void comboInsertString(const CblDialog& dialog, int id, int index, const std::string& text, int data) {
  if (auto* combo = find<QComboBox>(dialog, id))
    combo->insertItem(index - 1, QString::fromStdString(text), data);
}

void addStringRangeToCombo(const CblDialog& dialog, int id, int firstId, int lastId) {
  for (int textId = firstId; textId <= lastId; ++textId) {
    std::string text = stringText(textId);
    if (!text.empty()) comboAddString(dialog, id, text);
  }
}

std::string comboGetItemText(const CblDialog& dialog, int id, int index) {
  auto* combo = find<QComboBox>(dialog, id);
  return combo ? combo->itemText(index - 1).toStdString() : "";
}

int comboGetItemData(const CblDialog& dialog, int id, int index) {
  auto* combo = find<QComboBox>(dialog, id);
  return combo ? combo->itemData(index - 1).toInt() : 0;
}

void comboSetItemData(const CblDialog& dialog, int id, int index, int data) {
  if (auto* combo = find<QComboBox>(dialog, id)) combo->setItemData(index - 1, data);
}

int comboGetSelection(const CblDialog& dialog, int id) {
  auto* combo = find<QComboBox>(dialog, id);
  return combo ? combo->currentIndex() + 1 : 0;
}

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
