#pragma once

#include <Qt>
#include <functional>

class QKeyEvent;
class QObject;

/// Tells whether it is held now, while one of the program's windows is active.
bool isKeyOrButtonDown(Qt::Key key);

/// Tells whether the key is held down since an earlier press. X11 reports a release and a press at the same
/// time then, and Qt overlooks about half of these.
bool isRepeated(const QKeyEvent& press);

/// Window managers take Alt with the mouse for themselves, so Ctrl with Shift stands for Alt everywhere. This
/// gives Alt in place of the two.
Qt::KeyboardModifiers withAltSubstitute(Qt::KeyboardModifiers modifiers);

/// Shift, Ctrl and Alt as they are held now, by that rule: what a command asks that depends on them.
Qt::KeyboardModifiers heldModifiers();
inline bool isAltHeld() {
  return heldModifiers() & Qt::AltModifier;
}
inline bool isShiftHeld() {
  return heldModifiers() & Qt::ShiftModifier;
}
inline bool isControlHeld() {
  return heldModifiers() & Qt::ControlModifier;
}

/// Calls `changed` whenever a key goes down or up in any window, as long as `owner` lives. When the user
/// turns to another program, all keys count as released.
void watchHeldKeys(QObject& owner, std::function<void(Qt::Key key, bool isDown)> changed);

/// Every dialog calls this, so that keys are followed from the first window on.
void followHeldKeys();
