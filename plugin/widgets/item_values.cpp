#include "widgets/item_values.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QGroupBox>
#include <QLineEdit>
#include <QListWidget>
#include <QMetaProperty>
#include <QPlainTextEdit>
#include <algorithm>
#include <cassert>
#include <cmath>

#include "widgets/literal_text.h"

static QMetaProperty numberProperty(const QWidget& item) {
  const QMetaObject& type = *item.metaObject();
  auto named = [&](const char* name) { return type.property(type.indexOfProperty(name)); };
  if (qobject_cast<const QListWidget*>(&item)) return named("currentRow");
  if (named("currentIndex").isValid()) return named("currentIndex");
  if (named("value").isValid()) return named("value");
  assert(type.userProperty().isValid() && "this control shows no number");
  return type.userProperty();
}

double getItemNumber(const QWidget& item) {
  return numberProperty(item).read(&item).toDouble();
}

/// Qt keeps the last radio button of a group from being cleared.
static void setChecked(QAbstractButton& button, bool checked) {
  bool isExclusive = button.autoExclusive();
  button.setCheckable(true);
  button.setAutoExclusive(isExclusive && checked);
  button.setChecked(checked);
  button.setAutoExclusive(isExclusive);
}

void setItemNumber(QWidget& item, double number) {
  QMetaProperty property = numberProperty(item);
  auto* button = qobject_cast<QAbstractButton*>(&item);
  if (button && property.typeId() == QMetaType::Bool) {
    setChecked(*button, number != 0);
  } else if (property.typeId() == QMetaType::Int) {
    property.write(&item, static_cast<int>(std::lround(number)));
  } else {
    property.write(&item, number);
  }
}

QString asOneLine(const QString& text) {
  return std::ranges::any_of(text, [](QChar c) { return c < u' '; }) ? text.simplified() : text;
}

std::string getItemText(const QWidget& item) {
  if (auto* combo = qobject_cast<const QComboBox*>(&item)) return combo->currentText().toStdString();
  if (auto* field = qobject_cast<const QLineEdit*>(&item)) return asOneLine(field->text()).toStdString();
  if (auto* field = qobject_cast<const QPlainTextEdit*>(&item)) return field->toPlainText().toStdString();
  if (auto* group = qobject_cast<const QGroupBox*>(&item)) return textOfLiteral(group->title());
  if (auto* button = qobject_cast<const QAbstractButton*>(&item)) return textOfLiteral(button->text());
  return item.property("text").toString().toStdString();
}

void setItemText(QWidget& item, const std::string& text) {
  if (getItemText(item) == text) return;
  QString shown = QString::fromStdString(text);
  if (auto* combo = qobject_cast<QComboBox*>(&item)) {
    combo->setCurrentText(shown);
  } else if (auto* field = qobject_cast<QPlainTextEdit*>(&item)) {
    field->setPlainText(shown);
  } else if (auto* group = qobject_cast<QGroupBox*>(&item)) {
    group->setTitle(literalText(text));
  } else if (auto* button = qobject_cast<QAbstractButton*>(&item)) {
    button->setText(literalText(text));
  } else {
    item.setProperty("text", shown);
  }
}

static constexpr char hiddenProperty[] = "hidden";
static constexpr char rowHiddenProperty[] = "rowHidden";

static void setHidden(QWidget& item, const char* reason, bool hidden) {
  item.setProperty(reason, hidden);
  item.setVisible(!item.property(hiddenProperty).toBool() && !item.property(rowHiddenProperty).toBool());
}

void setItemShown(QWidget& item, bool show) {
  setHidden(item, hiddenProperty, !show);
}

void setItemRowShown(QWidget& item, bool show) {
  setHidden(item, rowHiddenProperty, !show);
}
