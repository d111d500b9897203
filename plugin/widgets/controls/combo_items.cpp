/*
 * Gives single entries of a combo box a font, an icon, an indent, a disabled state or the look of
 * a separator. The functions store this as item data in the combo's model, and a delegate reads
 * indent and separator back when the list is measured and painted. Both functions go through
 * `styledCombo`, which puts that delegate in place first.
 */
#include "widgets/controls/combo_items.h"

#include <QComboBox>
#include <QPainter>
#include <QStandardItemModel>
#include <QStyledItemDelegate>

namespace {

constexpr int indentRole = Qt::UserRole + 1;
constexpr int separatorRole = Qt::UserRole + 2;

/// Draws what Qt's own entries can't have: an indent, and lines between entries that have one.
class ComboItemDelegate : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;

  void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    if (index.data(separatorRole).toBool()) {
      int y = option.rect.center().y();
      painter->setPen(option.palette.color(QPalette::Mid));
      painter->drawLine(option.rect.left() + 4, y, option.rect.right() - 4, y);
      return;
    }
    QStyleOptionViewItem indented = option;
    // Only the left edge moves: at indent 2 the entry begins 24 pixels further right and is 24
    // narrower, which `sizeHint` makes up for.
    indented.rect.adjust(indentWidth(index), 0, 0, 0);
    QStyledItemDelegate::paint(painter, indented, index);
  }

  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
    QSize size = QStyledItemDelegate::sizeHint(option, index);
    if (index.data(separatorRole).toBool()) return {size.width(), 7};
    return {size.width() + indentWidth(index), size.height()};
  }

 private:
  // An entry without this role gives an invalid QVariant, which reads as 0, so it isn't indented.
  static int indentWidth(const QModelIndex& index) { return 12 * index.data(indentRole).toInt(); }
};

QComboBox& styledCombo(const CblDialog& dialog, int id) {
  auto* combo = item<QComboBox>(dialog, id);
  // Later calls find the delegate and keep it. The combo is its parent and deletes it.
  if (!dynamic_cast<ComboItemDelegate*>(combo->itemDelegate()))
    combo->setItemDelegate(new ComboItemDelegate(combo));
  return *combo;
}

void setEntryEnabled(QComboBox& combo, int row, bool enabled) {
  // Single entries can be disabled only in a QStandardItemModel, which QComboBox has by default;
  // with another model this does nothing.
  if (auto* model = dynamic_cast<QStandardItemModel*>(combo.model())) model->item(row)->setEnabled(enabled);
}

}  // namespace

void comboSetItemStyle(const CblDialog& dialog, int id, int index, const ComboItemStyle& style) {
  QComboBox& combo = styledCombo(dialog, id);
  int row = index - 1;
  // Index 1 is row 0. An index of 0 or beyond the last entry is ignored.
  if (row < 0 || row >= combo.count()) return;
  QFont font = combo.font();
  font.setBold(style.bold);
  font.setItalic(style.italic);
  combo.setItemData(row, font, Qt::FontRole);
  combo.setItemIcon(row, style.icon);
  combo.setItemData(row, style.indent, indentRole);
  setEntryEnabled(combo, row, !style.disabled);
}

void comboAddSeparator(const CblDialog& dialog, int id) {
  QComboBox& combo = styledCombo(dialog, id);
  combo.addItem({});
  int row = combo.count() - 1;
  combo.setItemData(row, true, separatorRole);
  setEntryEnabled(combo, row, false);
}
