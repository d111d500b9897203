#include "widgets/windows/main_window.h"

#include <QBoxLayout>
#include <QDataStream>
#include <QDockWidget>
#include <QKeyEvent>
#include <QLabel>
#include <QMainWindow>
#include <QPainter>
#include <QScreen>

#include "widgets/look/look.h"
#include "widgets/wayland.h"

namespace {

constexpr int edge = 4;
constexpr int dockMargin = 8;
constexpr int dockWidth = 320;
constexpr int titleBarRoom = 40;
constexpr double firstShareOfScreen = 0.88;

/// One line that is cut to the room there is, and never makes its window wider.
class HintLine : public QLabel {
 public:
  HintLine() {
    setTextFormat(Qt::PlainText);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    setFixedHeight(fontMetrics().height() + 6);
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter(this).drawText(rect(), Qt::AlignVCenter,
                            fontMetrics().elidedText(text(), Qt::ElideRight, width()));
  }
};

/// The first dock of a side where the screen has no room for `added` below the others; null when it has.
QDockWidget* firstOfCrowdedSide(const QMainWindow& frame, Qt::DockWidgetArea side, const QDockWidget& added) {
  QDockWidget* first = nullptr;
  int height = added.minimumSizeHint().height();
  for (QDockWidget* dock : frame.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly)) {
    const bool isClosed = dock->isHidden() && dock->testAttribute(Qt::WA_WState_ExplicitShowHide);
    if (frame.dockWidgetArea(dock) != side || dock->isFloating() || isClosed || dock == &added) continue;
    if (!first) first = dock;
    height += dock->minimumSizeHint().height();
  }
  return height > frame.screen()->availableSize().height() - titleBarRoom ? first : nullptr;
}

/// The panels on the left come and go. One that would push the window off the screen becomes a tab.
class Dock : public QDockWidget {
 public:
  Dock(const QString& title, QMainWindow& frame) : QDockWidget(title, &frame), frame_(frame) {}

  void setVisible(bool visible) override {
    const bool arrives =
        visible && isHidden() && !isFloating() && frame_.dockWidgetArea(this) == Qt::LeftDockWidgetArea;
    QDockWidget* crowded = arrives ? firstOfCrowdedSide(frame_, Qt::LeftDockWidgetArea, *this) : nullptr;
    if (crowded) frame_.tabifyDockWidget(crowded, this);
    QDockWidget::setVisible(visible);
    if (crowded) raise();
  }

 private:
  QMainWindow& frame_;
};

}  // namespace

CblMainWindow::CblMainWindow(QWidget* owner, const std::string& title)
    : CblDialog(owner, title),
      frame_(new QMainWindow(this, Qt::Widget)),
      content_(new QWidget),
      statusItems_(new QWidget),
      hint_(new HintLine) {
  setWindowFlags(Qt::Window);
  frame_->setWindowFlags(Qt::Widget);
  frame_->setContextMenuPolicy(Qt::NoContextMenu);
  frame_->setDockOptions(QMainWindow::AllowTabbedDocks);
  frame_->setTabPosition(Qt::AllDockWidgetAreas, QTabWidget::North);
  auto* whole = new QVBoxLayout(this);
  whole->setContentsMargins({});
  whole->addWidget(frame_);

  auto* status = new QHBoxLayout;
  status->setSpacing(dockMargin);
  status->addWidget(statusItems_);
  status->addWidget(hint_, 1);
  frame_->setCentralWidget(new QWidget);
  auto* middle = new QVBoxLayout(frame_->centralWidget());
  middle->setContentsMargins(edge, edge, 0, edge / 2);
  middle->setSpacing(edge / 2);
  middle->addWidget(content_, 1);
  middle->addLayout(status);
  takeHintBox();
}

void CblMainWindow::takeHintBox() {
  setHintBox([window = QPointer(this)](const Hint& hint) {
    if (window && window->hintLasts_.hasExpired()) window->showHint(hint);
  });
}

QWidget& CblMainWindow::contentArea() {
  return *content_;
}

void CblMainWindow::setStatusItems(const Nodes& items) {
  fill(*statusItems_, row(items));
}

void CblMainWindow::showLastingHint(const Hint& hint) {
  constexpr std::chrono::seconds readingTime{6};
  showHint(hint);
  hintLasts_.setRemainingTime(readingTime);
}

void CblMainWindow::showHint(const Hint& hint) {
  hintLasts_.setRemainingTime(0);
  QPalette colors = palette();
  colors.setColor(QPalette::WindowText, hint.attention ? attentionColor : quietTextColor);
  hint_->setPalette(colors);
  hint_->setText(QString::fromStdString(hint.text).simplified());
}

QDockWidget* CblMainWindow::addDock(const std::string& name, const std::string& title, QWidget* content,
                                    bool closable, Qt::DockWidgetArea side) {
  auto* dock = new Dock(QString::fromStdString(title), *frame_);
  dock->setObjectName(QString::fromStdString(name));
  dock->setAllowedAreas(Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea | side);
  if (!closable) dock->setFeatures(dock->features() & ~QDockWidget::DockWidgetClosable);
  // It could never be dragged back.
  if (!knowsWindowPlaces()) dock->setFeatures(dock->features() & QDockWidget::DockWidgetClosable);
  content->setParent(dock, Qt::Widget);
  if (content->layout()) content->layout()->setContentsMargins(dockMargin, edge, dockMargin, dockMargin);
  dock->setWidget(content);
  if (!frame_->restoreDockWidget(dock)) {
    QDockWidget* crowded = closable ? nullptr : firstOfCrowdedSide(*frame_, side, *dock);
    frame_->addDockWidget(side, dock);
    if (crowded) {
      frame_->tabifyDockWidget(crowded, dock);
      crowded->raise();
    }
    frame_->resizeDocks({dock}, {dockWidth}, Qt::Horizontal);
  }
  return dock;
}

std::string CblMainWindow::saveLayout() const {
  QByteArray bytes;
  QDataStream stream(&bytes, QIODevice::WriteOnly);
  stream << saveGeometry() << frame_->saveState();
  return bytes.toStdString();
}

void CblMainWindow::restoreLayout(const std::string& layout) {
  QByteArray geometry, docks;
  QDataStream stream(QByteArray::fromStdString(layout));
  stream >> geometry >> docks;
  if (restoreGeometry(geometry)) frame_->restoreState(docks);
}

/// Docks that float come and go with the window.
void CblMainWindow::setVisible(bool visible) {
  if (visible && !testAttribute(Qt::WA_Resized)) resize(screen()->availableSize() * firstShareOfScreen);
  CblDialog::setVisible(visible);
  if (visible) {
    takeHintBox();  // Another such window may have stood in this one's place.
    for (const QPointer<QDockWidget>& dock : std::exchange(hiddenWithWindow_, {})) {
      if (dock) dock->show();
    }
    return;
  }
  for (auto* dock : frame_->findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly)) {
    if (!dock->isFloating() || !dock->isVisible()) continue;
    dock->hide();
    hiddenWithWindow_.emplace_back(dock);
  }
}

void CblMainWindow::keyPressEvent(QKeyEvent* event) {
  if (event->key() != Qt::Key_Escape) CblDialog::keyPressEvent(event);
}
