/*
 * Puts together a window from a column of tools, a `DockFrame` with the content in its centre, and
 * a status line below both. Work on docks goes to the frame; the window adds which of them can be
 * closed or torn off, and stores its own geometry ahead of the frame's state. Hints reach the
 * status line through the callback of the program's hint box, which the window takes when it is
 * made and each time it is shown. The deadline `hintLasts_` holds those hints back while a lasting
 * one is to be read.
 */
#include "widgets/windows/main_window.h"

#include <QDataStream>
#include <QDockWidget>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QScreen>

#include "widgets/look/look.h"
#include "widgets/wayland.h"
#include "widgets/windows/dock_frame.h"

namespace {

constexpr int edge = 4;
constexpr int dockMargin = 8;
// On a screen with 1920 x 1080 points available, the window first opens at 1690 x 950.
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

}  // namespace

CblMainWindow::CblMainWindow(QWidget* owner, const std::string& title)
    : CblDialog(owner, title),
      tools_(new QWidget),
      frame_(new DockFrame(this)),
      content_(new QWidget),
      statusItems_(new QWidget),
      hint_(new HintLine) {
  setWindowFlags(Qt::Window);
  frame_->setCentralWidget(new QWidget);
  auto* middle = new QVBoxLayout(frame_->centralWidget());
  middle->setContentsMargins(edge, edge, 0, 0);
  middle->addWidget(content_);

  auto* whole = new QGridLayout(this);
  whole->setContentsMargins(0, 0, 0, edge / 2);
  whole->setSpacing(edge / 2);
  whole->addWidget(tools_, 0, 0);
  whole->addWidget(frame_, 0, 1);
  whole->setRowStretch(0, 1);
  whole->setColumnStretch(1, 1);
  auto* status = new QHBoxLayout;
  status->setContentsMargins(edge, 0, edge, 0);
  status->setSpacing(dockMargin);
  status->addWidget(statusItems_);
  status->addWidget(hint_, 1);
  whole->addLayout(status, 1, 0, 1, 2);
  takeHintBox();
}

void CblMainWindow::takeHintBox() {
  // The callback can outlive the window, so it holds a QPointer and does nothing once that is
  // null. A hint that comes before the deadline is dropped, not kept for later.
  setHintBox([window = QPointer(this)](const Hint& hint) {
    if (window && window->hintLasts_.hasExpired()) window->showHint(hint);
  });
}

QWidget& CblMainWindow::contentArea() {
  return *content_;
}

void CblMainWindow::setTools(const Node& tools) {
  fill(*tools_, tools);
  tools_->layout()->setContentsMargins(edge, edge, 0, 0);
}

void CblMainWindow::setStatusItems(const Nodes& items) {
  fill(*statusItems_, row(items));
}

void CblMainWindow::showLastingHint(const Hint& hint) {
  // The order matters: `showHint` ends any deadline, and `keepHint` then sets the new one.
  showHint(hint);
  keepHint(isVisible());
}

/// The time to read it only passes while the window is seen.
void CblMainWindow::keepHint(bool isSeen) {
  constexpr std::chrono::seconds readingTime{6};
  // A hidden window gets a deadline that never expires, which `setVisible` replaces with the full
  // six seconds when the window is shown.
  hintLasts_ = isSeen ? QDeadlineTimer(readingTime) : QDeadlineTimer(QDeadlineTimer::Forever);
}

void CblMainWindow::showHint(const Hint& hint) {
  hintLasts_.setRemainingTime(0);
  QPalette colors = palette();
  colors.setColor(QPalette::WindowText, hint.attention ? attentionColor : quietTextColor);
  hint_->setPalette(colors);
  // Line breaks and runs of spaces become single spaces, since the status line has one line only.
  hint_->setText(QString::fromStdString(hint.text).simplified());
}

QDockWidget* CblMainWindow::addDock(const std::string& name, const std::string& title, QWidget* content,
                                    bool closable, Qt::DockWidgetArea side) {
  if (content->layout()) content->layout()->setContentsMargins(dockMargin, edge, dockMargin, dockMargin);
  QDockWidget* dock = frame_->addDock(name, title, content, side);
  if (!closable) {
    dock->setFeatures(dock->features() & ~QDockWidget::DockWidgetClosable);
    // The end of a desktop's session has closed it all the same.
    if (dock->isFloating()) dock->show();
  }
  // This follows the step for `closable`, so the mask keeps the close button only where it was
  // left. Moving and floating are taken away, and a dock that was restored as floating is put back
  // into the frame.
  if (!knowsWindowPlaces()) {
    // It could never be dragged back. Another desktop may have stored it so.
    dock->setFeatures(dock->features() & QDockWidget::DockWidgetClosable);
    dock->setFloating(false);
  }
  return dock;
}

bool CblMainWindow::hasRoomForDock(int height, Qt::DockWidgetArea side) const {
  return frame_->hasRoom(side, height);
}

std::string CblMainWindow::saveLayout() const {
  QByteArray bytes;
  QDataStream stream(&bytes, QIODevice::WriteOnly);
  stream << saveGeometry();
  frame_->save(stream);
  return bytes.toStdString();
}

void CblMainWindow::restoreLayout(const std::string& layout) {
  QByteArray geometry;
  QDataStream stream(QByteArray::fromStdString(layout));
  // The order must match `saveLayout`: geometry first, then the frame reads on from the same
  // stream.
  stream >> geometry;
  restoreGeometry(geometry);
  frame_->restore(stream);
}

void CblMainWindow::setVisible(bool visible) {
  // Qt sets WA_Resized once a size was given, by `resize` or a restored geometry, so such a size
  // is kept. It has to happen before the base class shows the window.
  if (visible && !testAttribute(Qt::WA_Resized)) resize(screen()->availableSize() * firstShareOfScreen);
  CblDialog::setVisible(visible);
  frame_->setFloatingDocksVisible(visible);
  // A lasting hint that is still due starts its time afresh when the window appears, and waits
  // again when it goes.
  if (!hintLasts_.hasExpired()) keepHint(visible);
  if (visible) takeHintBox();  // Another such window may have stood in this one's place.
}

void CblMainWindow::keyPressEvent(QKeyEvent* event) {
  if (event->key() != Qt::Key_Escape) CblDialog::keyPressEvent(event);
}
