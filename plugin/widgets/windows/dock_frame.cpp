#include "widgets/windows/dock_frame.h"

#include <QDataStream>
#include <QDockWidget>
#include <QEvent>
#include <QLayout>
#include <QScopedValueRollback>
#include <QScreen>
#include <QStyle>
#include <QTabBar>
#include <algorithm>

#include "widgets/controls/scroller.h"
#include "widgets/windows/dock_tabs.h"
#include "widgets/windows/place_dialog.h"

static constexpr int dockWidth = 320, leastFrameHeight = 200, titleBarRoom = 40;

class DockFrame::Dock : public QDockWidget {
 public:
  Dock(const std::string& title, DockFrame& frame, QWidget* content)
      : QDockWidget(QString::fromStdString(title), &frame),
        frame_(frame),
        scroller_(new CblScroller(content)) {
    setWidget(scroller_);
  }

  void setVisible(bool visible) override {
    if (!visible && isVisible()) placeAtHiding_ = isFloating() ? geometry() : QRect();
    if (visible) returnToPlace();
    const bool arrives = visible && isHidden() && frame_.isVisible();
    QDockWidget::setVisible(visible);
    // Once all are there that arrive together; or else tabs between them would lose their order.
    if (arrives)
      QMetaObject::invokeMethod(
          this, [this] { frame_.showInFront(*this); }, Qt::QueuedConnection);
  }

  /// What the desktop tells of the place of a hidden window need not be where the user has left it.
  void returnToPlace() {
    if (isHidden() && isFloating() && placeAtHiding_.isValid()) setGeometry(placeAtHiding_);
  }

  int neededHeight() const { return minimumSizeHint().height() + scroller_->missingHeight(); }
  void fitInto(int height) { scroller_->doWithout(std::max(0, neededHeight() - height)); }

 private:
  DockFrame& frame_;
  CblScroller* scroller_;
  QRect placeAtHiding_;
};

DockFrame::DockFrame(QWidget* window) : QMainWindow(window, Qt::Widget) {
  setWindowFlags(Qt::Widget);
  setContextMenuPolicy(Qt::NoContextMenu);
  setDockOptions(QMainWindow::AllowTabbedDocks);
  setTabPosition(Qt::AllDockWidgetAreas, QTabWidget::North);
}

QDockWidget* DockFrame::addDock(const std::string& name, const std::string& title, QWidget* content,
                                Qt::DockWidgetArea side) {
  auto* dock = new Dock(title, *this, content);
  dock->setObjectName(QString::fromStdString(name));
  dock->setAllowedAreas(Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea | side);
  if (!restoreDockWidget(dock)) {
    addDockWidget(side, dock);
    resizeDocks({dock}, {dockWidth}, Qt::Horizontal);
  }
  connect(dock, &QDockWidget::topLevelChanged, this, [this, dock](bool isFloating) {
    if (isFloating) tabsForWantOfRoom_.removeAll(dock->objectName());
    shareHeight();
  });
  return dock;
}

bool DockFrame::hasRoom(Qt::DockWidgetArea side, int addedHeight) const {
  return heightOf(docksAt(side)) + addedHeight <= height();
}

void DockFrame::moveFloatingDocksOntoScreen() {
  for (Dock* dock : allDocks()) {
    if (!dock->isFloating() || !dock->isVisible()) continue;
    dock->move(nearestPlaceInside(dock->screen()->availableGeometry(), QRect(dock->pos(), dock->size())));
  }
}

void DockFrame::save(QDataStream& stream) const {
  for (Dock* dock : allDocks()) dock->returnToPlace();
  stream << saveState() << tabsForWantOfRoom_;
}

void DockFrame::restore(QDataStream& stream) {
  QByteArray state;
  stream >> state >> tabsForWantOfRoom_;
  restoreState(state);
}

QSize DockFrame::minimumSizeHint() const {
  return {QMainWindow::minimumSizeHint().width(), leastFrameHeight};
}

bool DockFrame::event(QEvent* event) {
  const bool isHandled = QMainWindow::event(event);
  const QEvent::Type type = event->type();
  if (type == QEvent::ChildPolished) {
    // Titles that don't all fit scroll; Qt would cut each of them.
    if (auto* tabs = qobject_cast<QTabBar*>(static_cast<QChildEvent*>(event)->child()))
      tabs->setElideMode(Qt::ElideNone);
  }
  if (type == QEvent::Show || type == QEvent::Resize || type == QEvent::LayoutRequest) shareHeight();
  return isHandled;
}

std::vector<DockFrame::Dock*> DockFrame::allDocks() const {
  std::vector<Dock*> docks;
  for (QDockWidget* dock : findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly))
    docks.push_back(static_cast<Dock*>(dock));
  return docks;
}

std::vector<DockFrame::Tabs> DockFrame::docksAt(Qt::DockWidgetArea side) const {
  std::vector<Tabs> places;
  for (Dock* dock : allDocks()) {
    if (dock->isHidden() || dock->isFloating() || dockWidgetArea(dock) != side) continue;
    const QList<QDockWidget*> neighbours = tabifiedDockWidgets(dock);
    const auto place =
        std::ranges::find_if(places, [&](const Tabs& tabs) { return neighbours.contains(tabs.front()); });
    if (place == places.end()) {
      places.push_back({dock});
    } else {
      // Qt moves those that are behind out of the window.
      place->insert(dock->x() < 0 ? place->end() : place->begin(), dock);
    }
  }
  std::ranges::stable_sort(places, {}, [](const Tabs& tabs) { return tabs.front()->y(); });
  return places;
}

/// With the lines between them.
int DockFrame::heightOf(const std::vector<Tabs>& docks) const {
  const int line = style()->pixelMetric(QStyle::PM_DockWidgetSeparatorExtent, nullptr, this);
  int height = -line;
  for (const Tabs& tabs : docks) {
    int highest = 0;
    for (const Dock* dock : tabs) highest = std::max(highest, dock->neededHeight());
    height += line + highest + (tabs.size() > 1 ? tabBarHeight() : 0);
  }
  return height;
}

int DockFrame::tabBarHeight() const {
  return fontMetrics().height() + style()->pixelMetric(QStyle::PM_TabBarTabVSpace, nullptr, this);
}

void DockFrame::shareHeight() {
  if (isSharing_ || !isVisible()) return;
  const QScopedValueRollback<bool> sharing(isSharing_, true);
  for (const Qt::DockWidgetArea side : {Qt::LeftDockWidgetArea, Qt::RightDockWidgetArea}) {
    releaseTabs(side);
    makeTabs(side);
    scrollDocks(side);
  }
  for (Dock* dock : allDocks()) {
    if (dock->isFloating()) dock->fitInto(dock->screen()->availableSize().height() - titleBarRoom);
  }
  layout()->activate();
}

/// The one that became a tab last has stood below all others.
void DockFrame::releaseTabs(Qt::DockWidgetArea side) {
  const std::vector<Dock*> docks = allDocks();
  for (qsizetype last = tabsForWantOfRoom_.size() - 1; last >= 0; --last) {
    const auto found = std::ranges::find(docks, tabsForWantOfRoom_[last], &QObject::objectName);
    if (found == docks.end() || (*found)->isHidden() || dockWidgetArea(*found) != side) continue;
    if (isDockBehindTab(**found)) {
      std::vector<Tabs> apart = docksAt(side);
      for (Tabs& tabs : apart) std::erase(tabs, *found);
      apart.push_back({*found});
      if (heightOf(apart) > height()) return;
      addDockWidget(side, *found, Qt::Vertical);
    }
    tabsForWantOfRoom_.removeAt(last);
  }
}

void DockFrame::makeTabs(Qt::DockWidgetArea side) {
  std::vector<Tabs> docks = docksAt(side);
  while (docks.size() > 1 && heightOf(docks) > height()) {
    const Tabs lowest = docks.back();
    docks.pop_back();
    Tabs& tabs = docks[placeForTabs(docks, lowest)];
    for (Dock* dock : lowest) {
      tabifyDockWidget(tabs.front(), dock);
      tabs.push_back(dock);
      tabsForWantOfRoom_.push_back(dock->objectName());
    }
    tabs.front()->raise();
  }
}

/// The nearest one above with which all docks fit, so that the others stay in view; or else the one right
/// above.
std::size_t DockFrame::placeForTabs(const std::vector<Tabs>& docks, const Tabs& added) const {
  for (std::size_t place = docks.size(); place-- > 0;) {
    std::vector<Tabs> joined = docks;
    joined[place].insert(joined[place].end(), added.begin(), added.end());
    if (heightOf(joined) <= height()) return place;
  }
  return docks.size() - 1;
}

/// Docks above one another all fit; only where all are tabs of one place, it can be too low.
void DockFrame::scrollDocks(Qt::DockWidgetArea side) {
  const std::vector<Tabs> docks = docksAt(side);
  for (const Tabs& tabs : docks) {
    for (Dock* dock : tabs)
      dock->fitInto(docks.size() > 1 ? dock->neededHeight()
                                     : height() - (tabs.size() > 1 ? tabBarHeight() : 0));
  }
}

/// What the user opens doesn't open behind another tab.
void DockFrame::showInFront(Dock& dock) {
  shareHeight();
  if (isDockBehindTab(dock)) dock.raise();
}
