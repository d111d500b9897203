#include "print/layout/layout_undo.h"

namespace {

Layout withoutSelection(Layout layout) {
  layout.currentPage = 0;
  for (LayoutPage& page : layout.pages) selectOnly(page, 0);
  return layout;
}

bool differInContent(const Layout& a, const Layout& b) {
  return a != b && withoutSelection(a) != withoutSelection(b);
}

}  // namespace

void LayoutUndo::snapshot(const Layout& now) {
  settle(now);
  pending_ = now;
}

void LayoutUndo::barrier() {
  step_.reset();
  pending_.reset();
}

void LayoutUndo::followDocument(const std::string& from, const std::string& to) {
  for (std::optional<Layout>* former : {&step_, &pending_}) {
    if (*former && (*former)->documentPath == from) (*former)->documentPath = to;
  }
}

bool LayoutUndo::canUndo(const Layout& now) const {
  return step_ || (pending_ && differInContent(*pending_, now));
}

bool LayoutUndo::undo(Layout& layout) {
  settle(layout);
  if (step_) std::swap(*step_, layout);
  return step_.has_value();
}

void LayoutUndo::settle(const Layout& now) {
  if (pending_ && differInContent(*pending_, now)) step_ = std::move(pending_);
  pending_.reset();
}
