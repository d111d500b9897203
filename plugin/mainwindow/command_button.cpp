#include "mainwindow/command_button.h"

#include <QMouseEvent>

#include "widgets/input/held_keys.h"
#include "widgets/look/artwork.h"

CommandButton::CommandButton(CommandRegistry* commands, int id, std::string art,
                             std::optional<CommandCall> fixed)
    : commands_(*commands), id_(id), art_(std::move(art)) {
  setCheckable(true);
  connect(commands, &CommandRegistry::statesChanged, this, &CommandButton::showState);
  connect(this, &QAbstractButton::clicked, this, [this, fixed] {
    CommandCall call = fixed.value_or(CommandCall{.spot = std::exchange(spot_, {0.5, 0.5})});
    call.modifiers |= heldModifiers();
    call.menuPlace = mapToGlobal(rect().topRight());
    commands_.run(id_, call);
  });
  showState();
}

void CommandButton::showState() {
  const CommandState state = commands_.state(id_);
  // Shown before it has a parent, it would be a window.
  if (!state.isVisible || parentWidget()) setVisible(state.isVisible);
  setEnabled(state.isEnabled);
  setChecked(state.isPressed);
  setOpensMenu(state.opensMenu);
  if (isInUse() != state.isInUse) setInUse(state.isInUse);
  const std::string& art = state.art.empty() ? art_ : state.art;
  if (std::exchange(shownArt_, art) != art) setIcon(artwork(art));
}

void CommandButton::mousePressEvent(QMouseEvent* event) {
  spot_ = {event->position().x() / width(), event->position().y() / height()};
  CblToolButton::mousePressEvent(event);
}

void CommandButton::contextMenuEvent(QContextMenuEvent* event) {
  event->setAccepted(commands_.showMenu(id_, this, event->globalPos()));
}
