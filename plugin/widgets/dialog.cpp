#include "widgets/dialog.h"

#include <QCloseEvent>
#include <QEventLoop>
#include <QKeyEvent>
#include <QLayout>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QStackedWidget>
#include <QTabWidget>
#include <QTimerEvent>
#include <QVBoxLayout>
#include <algorithm>

#include "widgets/dialog_builder.h"
#include "widgets/modal_scope.h"
#include "widgets/user_input.h"

CblDialog::CblDialog(QWidget* owner, const std::string& title, const Node& content)
    : QWidget(owner, Qt::Dialog) {
  setWindowTitle(QString::fromStdString(title));
  for (auto [id, item] : buildDialog(*this, content)) addItem(id, item);
}

CblDialog::~CblDialog() {
  if (loop_) loop_->exit();
}

void CblDialog::addItem(int id, QWidget* item) {
  items_[id] = item;
  item->installEventFilter(this);
  connectUserInput(*item, {.choose =
                               [=, this] {
                                 onChangeStart(id);
                                 sendCommand(id);
                               },
                           .change = [=, this] { changeByUser(id); },
                           .release = [=, this] { endChange(); },
                           .doubleClick = [=, this] { onDoubleClick(id); }});
}

QWidget* CblDialog::findItem(int id) const {
  auto found = items_.find(id);
  return found == items_.end() ? nullptr : found->second;
}

int CblDialog::runModal() {
  show();
  return waitForEnd();
}

int CblDialog::waitForEnd() {
  ModalScope othersWait(this);
  QPointer<CblDialog> self = this;
  QEventLoop loop;
  loop_ = &loop;
  result_ = 0;
  loop.exec();
  if (!self) return 0;
  loop_ = nullptr;
  hide();
  return result_;
}

void CblDialog::endDialog(int result) {
  endChange();
  result_ = result;
  hide();
  if (loop_) loop_->exit();
}

void CblDialog::onCommand(int id) {
  if (id == 1) endDialog(1);
  if (id == 2 || id == 40007) endDialog(0);
}

void CblDialog::sendCommand(int id) {
  endChange();
  onCommand(id);
}

void CblDialog::postCommand(int id) {
  QMetaObject::invokeMethod(
      this, [=, this] { sendCommand(id); }, Qt::QueuedConnection);
}

void CblDialog::changeByUser(int id) {
  if (changing_ != id) {
    endChange();
    changing_ = id;
    onChangeStart(id);
  }
  settling_.start(500, this);
  onCommand(id);
}

void CblDialog::settle() {
  if (!settling_.isActive()) return;
  settling_.stop();
  onChangeSettled(changing_);
}

void CblDialog::endChange() {
  settle();
  changing_ = 0;
}

void CblDialog::timerEvent(QTimerEvent* event) {
  if (event->timerId() == settling_.timerId()) {
    settle();
  } else {
    QWidget::timerEvent(event);
  }
}

bool CblDialog::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() == QEvent::FocusOut && changing_ != 0 && watched == findItem(changing_)) endChange();
  return QWidget::eventFilter(watched, event);
}

/// A window that stays open keeps the desktop from ending the session.
void CblDialog::closeEvent(QCloseEvent* event) {
  QPointer<CblDialog> self = this;
  sendCommand(2);
  event->setAccepted(!self || isHidden());
}

/// What the control with the focus leaves over: keys of the whole window.
void CblDialog::keyPressEvent(QKeyEvent* event) {
  if (!isWindow()) return QWidget::keyPressEvent(event);
  for (std::span<const Accelerator> table : accelerators_) {
    if (int command = findAccelerator(table, event->keyCombination())) return sendCommand(command);
  }
  if (event->key() == Qt::Key_Escape) {
    sendCommand(2);
  } else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
    auto* button = qobject_cast<QPushButton*>(focusWidget());
    if (!button) button = findDefaultButton();
    if (button && button->isVisible()) button->click();
  } else {
    QWidget::keyPressEvent(event);
  }
}

QPushButton* CblDialog::findDefaultButton() const {
  for (auto* button : findChildren<QPushButton*>()) {
    if (button->isDefault()) return button;
  }
  return nullptr;
}

void CblDialog::setVisible(bool visible) {
  if (visible && isWindow() && !testAttribute(Qt::WA_Resized)) fitScreen();
  QWidget::setVisible(visible);
}

static QSize roomOnScreen(const QWidget& window) {
  constexpr QSize frame(10, 40);
  return window.screen()->availableSize() - frame;
}

/// Gives the window the size that its content wants, as far as there is room. Qt would leave a third of the
/// screen free.
void CblDialog::fitScreen() {
  ensurePolished();
  QSize wanted = sizeHint();
  if (isTooHigh()) scrollContent();
  resize(wanted.boundedTo(roomOnScreen(*this)));
}

bool CblDialog::isTooHigh() const {
  return !isScrolling_ && layout()->totalMinimumSize().height() > roomOnScreen(*this).height();
}

void CblDialog::scrollContent() {
  isScrolling_ = true;
  auto* content = new QWidget;
  QMargins margins = layout()->contentsMargins();
  content->setLayout(layout());
  content->layout()->setContentsMargins(margins);
  auto* area = new QScrollArea;
  area->setFrameShape(QFrame::NoFrame);
  area->setWidgetResizable(true);
  area->setWidget(content);
  area->setMinimumWidth(content->sizeHint().width() + area->verticalScrollBar()->sizeHint().width());
  auto* frame = new QVBoxLayout(this);
  frame->setContentsMargins({});
  frame->addWidget(area);
}

void CblDialog::showEvent(QShowEvent* event) {
  QWidget::showEvent(event);
  if (!isWindow()) return;
  if (!testAttribute(Qt::WA_Moved) && parentWidget()) centreOver(*parentWidget()->window());
  if (focusWidget()) return;
  QPushButton* button = findDefaultButton();
  (button ? static_cast<QWidget*>(button) : this)->setFocus();
}

void CblDialog::centreOver(const QWidget& owner) {
  QRect place({}, size());
  place.moveCenter(owner.frameGeometry().center());
  QRect area = owner.screen()->availableGeometry();
  place.moveRight(std::min(place.right(), area.right()));
  place.moveBottom(std::min(place.bottom(), area.bottom()));
  move(std::max(place.left(), area.left()), std::max(place.top(), area.top()));
}

bool CblDialog::event(QEvent* event) {
  bool handled = QWidget::event(event);
  if (event->type() == QEvent::LayoutRequest || event->type() == QEvent::Resize) fitHeight();
  return handled;
}

/// A dialog in which nothing can use more height is never higher than its content, so it closes up when rows
/// are hidden.
void CblDialog::fitHeight() {
  if (!isWindow()) return;
  if (isTooHigh()) {
    fitScreen();
  } else if (!canGrow()) {
    bool wraps = layout()->hasHeightForWidth();
    setFixedHeight(wraps ? layout()->totalHeightForWidth(width()) : layout()->totalSizeHint().height());
  } else if (maximumHeight() != QWIDGETSIZE_MAX) {
    setMinimumHeight(0);
    setMaximumHeight(QWIDGETSIZE_MAX);
  }
}

bool CblDialog::canGrow() const {
  return std::ranges::any_of(findChildren<QWidget*>(), [](QWidget* child) {
    bool isFrame = qobject_cast<QTabWidget*>(child) || qobject_cast<QStackedWidget*>(child);
    return !isFrame && !child->isHidden() && (child->sizePolicy().expandingDirections() & Qt::Vertical);
  });
}
