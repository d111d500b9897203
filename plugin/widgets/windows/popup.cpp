#include "widgets/windows/popup.h"

#include <QMenu>
#include <QPointer>

#include "widgets/literal_text.h"

static void fill(QMenu& menu, const MenuEntries& entries) {
  for (const MenuEntry& entry : entries) {
    QAction* action = nullptr;
    if (!entry.entries.empty()) {
      QMenu* below = menu.addMenu(literalText(entry.text));
      fill(*below, entry.entries);
      action = below->menuAction();
    } else {
      action =
          entry.text.empty() && entry.id == 0 ? menu.addSeparator() : menu.addAction(literalText(entry.text));
    }
    action->setData(entry.id);
    action->setIcon(entry.icon);
    action->setEnabled(entry.enabled);
    action->setCheckable(entry.checked);
    action->setChecked(entry.checked);
    if (entry.checked && !entry.icon.isNull())
      menu.setDefaultAction(action);  // bold: the symbol hides the tick
  }
}

int choosePopupEntry(QWidget& owner, QPoint place, const MenuEntries& entries) {
  QPointer<QMenu> menu = new QMenu(&owner);  // the owner may close while it is open
  fill(*menu, entries);
  QAction* chosen = menu->exec(place);
  int id = menu && chosen ? chosen->data().toInt() : 0;
  delete menu;
  return id;
}

int choosePopupEntry(QWidget& anchor, const MenuEntries& entries) {
  return choosePopupEntry(anchor, anchor.mapToGlobal(QPoint(0, anchor.height())), entries);
}
