/*
 * Opens a menu of checkable entries from a push button and remembers the id of the chosen one.
 * Choosing an entry stores its id first and then emits the button's `clicked`, so a receiver can
 * read the new choice.
 */
#include "widgets/controls/menu_button.h"

#include "widgets/literal_text.h"

CblMenuButton::CblMenuButton(const std::string& text) : QPushButton(literalText(text)), entries_(nullptr) {
  setMenu(new QMenu(this));
  connect(&entries_, &QActionGroup::triggered, this, [this](QAction* entry) {
    choice_ = entry->data().toInt();
    emit clicked();
  });
}

void CblMenuButton::addEntry(int id, const std::string& text, bool enabled) {
  QAction* entry = entries_.addAction(literalText(text));
  entry->setParent(menu());  // which deletes it when the menu is cleared
  entry->setData(id);
  entry->setCheckable(true);
  // Lets `setChoice` come before its entry exists, or the menu be filled anew, without losing the
  // mark.
  entry->setChecked(id == choice_);
  entry->setEnabled(enabled);
  menu()->addAction(entry);
}

void CblMenuButton::setChoice(int id) {
  choice_ = id;
  if (QAction* entry = findEntry(id)) {
    // The action group is exclusive by default, so this also clears the earlier mark. An id
    // without an entry has to clear it by hand below.
    entry->setChecked(true);
  } else if (QAction* marked = entries_.checkedAction()) {
    marked->setChecked(false);
  }
}

std::string CblMenuButton::entryText(int id) const {
  QAction* entry = findEntry(id);
  return entry ? textOfLiteral(entry->text()) : "";
}

QAction* CblMenuButton::findEntry(int id) const {
  for (QAction* entry : entries_.actions()) {
    if (entry->data().toInt() == id) return entry;
  }
  return nullptr;
}
