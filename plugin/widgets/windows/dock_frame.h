#pragma once

#include <QMainWindow>
#include <QStringList>
#include <string>
#include <vector>

/// A window's content with docks at its sides, which make do with the height there is. Where it doesn't
/// suffice for all, the lower docks become tabs of those above them until there is room again; what is still
/// too high scrolls.
class DockFrame : public QMainWindow {
 public:
  explicit DockFrame(QWidget* window);

  /// Owns `content`; `name` stands for the dock in what `save` writes.
  QDockWidget* addDock(const std::string& name, const std::string& title, QWidget* content,
                       Qt::DockWidgetArea side);
  /// Tells whether a dock of this height would have its place below the others of that side.
  bool hasRoom(Qt::DockWidgetArea side, int addedHeight) const;

  /// Docks that float come and go with the window.
  void setFloatingDocksVisible(bool visible);

  void save(QDataStream& stream) const;
  /// Docks that are added later find their places too.
  void restore(QDataStream& stream);

  QSize minimumSizeHint() const override;

 protected:
  bool event(QEvent* event) override;

 private:
  class Dock;
  using Tabs = std::vector<Dock*>;  ///< the one in front comes first

  std::vector<Dock*> allDocks() const;
  /// From top to bottom.
  std::vector<Tabs> docksAt(Qt::DockWidgetArea side) const;
  int heightOf(const std::vector<Tabs>& docks) const;
  int tabBarHeight() const;

  void shareHeight();
  Tabs inTabOrder(Tabs docks) const;
  void forgetTab(const QString& name);
  void releaseTabs(Qt::DockWidgetArea side);
  void makeTabs(Qt::DockWidgetArea side);
  std::size_t placeForTabs(const std::vector<Tabs>& docks, const Tabs& added) const;
  void scrollDocks(Qt::DockWidgetArea side);
  void showInFront(Dock& dock);
  void placeBesideOthers(Dock& dock) const;

  /// Names of docks, in the order in which they became tabs. Those that shared a place before stand together,
  /// and behind them once more the one that was in front.
  QStringList tabsForWantOfRoom_;
  bool isSharing_ = false;
};
