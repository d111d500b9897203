#include "mainwindow/command_registry.h"

#include <QCursor>
#include <QMenu>
#include <QScopeGuard>
#include <algorithm>

#include "widgets/literal_text.h"

void CommandRegistry::add(int id, Command command) {
  commands_.insert_or_assign(id, std::move(command));
  refresh();
}

CommandState CommandRegistry::state(int id) const {
  const auto found = commands_.find(id);
  const bool isHidden = std::ranges::any_of(hiders_, [id](const auto& hides) { return hides(id); });
  if (found == commands_.end() || isHidden) return {.isVisible = false, .isEnabled = false};
  const Command& command = found->second;
  CommandState state = command.state ? command.state() : CommandState();
  state.isEnabled = state.isEnabled && isMet_(command.needs);
  state.isPressed = state.isPressed || runningTool_ == id;
  return state;
}

bool CommandRegistry::isAllowed(int id) const {
  return std::ranges::all_of(guards_, [id](const auto& allows) { return allows(id); });
}

bool CommandRegistry::run(int id, const CommandCall& call) {
  if (!has(id) || running_.contains(id)) return false;
  const Command command = commands_.at(id);  // a copy: it may replace itself
  if (command.isTool && runningTool_) return false;
  // The guards come first, since one may give the key of a disabled command to another.
  if (!isAllowed(id)) return false;
  if (const CommandState before = state(id); !before.isVisible || !before.isEnabled) return false;
  if (running_.empty()) emit starting();

  {
    running_.insert(id);
    const auto end = qScopeGuard([&] {
      running_.erase(id);
      if (command.isTool) runningTool_.reset();
      refresh();
    });
    if (command.isTool) {
      runningTool_ = id;
      emit toolStarting(id);
      refresh();
    }
    CommandCall placed = call;
    if (placed.menuPlace.isNull()) placed.menuPlace = QCursor::pos();
    command.run(placed);
  }
  emit finished(id);
  return true;
}

void CommandRegistry::post(int id) {
  if (!posted_.insert(id).second) return;
  const auto runPosted = [this, id] {
    posted_.erase(id);
    run(id);
  };
  QMetaObject::invokeMethod(this, runPosted, Qt::QueuedConnection);
}

void CommandRegistry::appendEntry(QMenu& menu, int id, const std::string& text) {
  const CommandState shown = state(id);
  if (!shown.isVisible) return;
  QAction* entry = menu.addAction(literalText(text));
  entry->setEnabled(shown.isEnabled);
  entry->setCheckable(shown.isPressed);
  entry->setChecked(shown.isPressed);
  connect(entry, &QAction::triggered, this, [this, id] { post(id); });
}

void CommandRegistry::fillMenu(int id, QMenu& menu) const {
  const auto [first, last] = menus_.equal_range(id);
  for (auto entries = first; entries != last; ++entries) {
    if (!menu.isEmpty()) menu.addSeparator();
    entries->second(menu);
  }
}

bool CommandRegistry::showMenu(int id, QWidget* owner, QPoint place) const {
  QMenu menu(owner);
  fillMenu(id, menu);
  if (menu.isEmpty()) return false;
  menu.exec(place);
  return true;
}
