#pragma once

#include <optional>

#include "print/layout/layout.h"

/// The one step of Undo. A second Undo takes it back.
class LayoutUndo {
 public:
  /// Call it before anything that may change the layout. The snapshot becomes the step only when the layout
  /// then changes; another selection or another current page is no change.
  void snapshot(const Layout& now);
  /// What was before can't be brought back any more.
  void barrier();
  /// A layout that was to be saved in the one file goes into the other now, also after an Undo.
  void followDocument(const std::string& from, const std::string& to);

  bool canUndo(const Layout& now) const;
  bool undo(Layout& layout);

 private:
  void settle(const Layout& now);

  std::optional<Layout> step_, pending_;
};
