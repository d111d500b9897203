#pragma once

#include <QDockWidget>
#include <QMainWindow>
#include <algorithm>

/// Tells whether the dock shares its place with others, each behind a tab.
inline bool isDockBehindTab(const QDockWidget& dock) {
  const auto* frame = qobject_cast<const QMainWindow*>(dock.parentWidget());
  if (!frame || dock.isFloating()) return false;
  // Qt also lists those that are closed or torn off.
  return std::ranges::any_of(
      frame->tabifiedDockWidgets(const_cast<QDockWidget*>(&dock)),
      [](const QDockWidget* other) { return !other->isHidden() && !other->isFloating(); });
}
