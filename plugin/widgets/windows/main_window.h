#pragma once

#include <QDeadlineTimer>
#include <string>

#include "widgets/dialog.h"
#include "widgets/windows/hints.h"

class DockFrame;
class QDockWidget;
class QLabel;

/// A window of any size with docks at its sides and a status line; the first time it takes most of the
/// screen. Escape does nothing here; the close box sends Cancel (2).
///
///     PictureWindow::PictureWindow() : CblMainWindow(nullptr, "Brightlane") {
///       setTools(toolColumn({toolButton(turn, "turn")}));
///       setContent(control<PictureView>(view));
///       setStatusItems({unitButton(zoom, "100 %")});
///       addDock("palette", "Palette", new Palette);
///       restoreLayout(stored);
///     }
class CblMainWindow : public CblDialog {
 public:
  /// Its status line is the hint box of the program.
  CblMainWindow(QWidget* owner, const std::string& title);

  /// They stand at the left edge of the window, where no dock pushes them away.
  void setTools(const Node& tools);
  /// They stand in the status line, before the hint, and are items of this window.
  void setStatusItems(const Nodes& items);
  void showHint(const Hint& hint);
  /// For some seconds the hints of the controls under the pointer don't replace this one. While the window is
  /// hidden, it waits.
  void showLastingHint(const Hint& hint);

  /// Attaches `content`, usually a `CblDialog`, below the docks that are there, and owns it. The user can
  /// tear it off, and close it if it is `closable`. `name` stands for it in the stored layout. Keys that it
  /// doesn't use are this window's.
  QDockWidget* addDock(const std::string& name, const std::string& title, QWidget* content,
                       bool closable = false, Qt::DockWidgetArea side = Qt::RightDockWidgetArea);

  /// Tells whether a dock of this height would have its place below the others. Otherwise it shares one,
  /// behind tabs.
  bool hasRoomForDock(int height, Qt::DockWidgetArea side = Qt::RightDockWidgetArea) const;

  /// Size and place of the window and its docks, as bytes to store. Restore them before the window is shown;
  /// docks that are added later find their places too. Bytes that are no layout are ignored.
  std::string saveLayout() const;
  void restoreLayout(const std::string& layout);

  void setVisible(bool visible) override;

 protected:
  QWidget& contentArea() override;
  bool followsContent() const override { return false; }
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void takeHintBox();
  void keepHint(bool isSeen);

  QWidget* tools_;
  DockFrame* frame_;
  QWidget* content_;
  QWidget* statusItems_;
  QLabel* hint_;
  QDeadlineTimer hintLasts_{0};
};
