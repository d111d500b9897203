#include "widgets/input/user_input.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSlider>
#include <QComboBox>
#include <QEvent>
#include <QGroupBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTabBar>
#include <QTabWidget>
#include <QTimer>
#include <memory>
#include <optional>
#include <utility>

#include "widgets/controls/hyperlink.h"

/// The signals of a slider don't say who moves it, but only a user's move triggers an action first.
static void connectSlider(QAbstractSlider& slider, const UserInput& input) {
  auto isMovedByUser = std::make_shared<bool>(false);
  QObject::connect(&slider, &QAbstractSlider::actionTriggered, &slider,
                   [=, &slider] { *isMovedByUser = slider.sliderPosition() != slider.value(); });
  QObject::connect(&slider, &QAbstractSlider::valueChanged, &slider, [=] {
    if (std::exchange(*isMovedByUser, false)) input.change();
  });
  QObject::connect(&slider, &QAbstractSlider::sliderReleased, &slider, input.release);
}

/// Controls of the program's own are known by the names of their signals, whatever their class.
class SignalRelay : public QObject {
  Q_OBJECT
 public:
  SignalRelay(QWidget& item, const char* signal, std::function<void()> call)
      : QObject(&item), call_(std::move(call)) {
    connect(&item, signal, this, SLOT(relay()));
  }

 private slots:
  void relay() { call_(); }

 private:
  std::function<void()> call_;
};

namespace {

/// A list selects on press and on release; what counts is whether the selection is another one after both.
class ListWatcher : public QObject {
 public:
  ListWatcher(QAbstractItemView& list, std::function<void()> choose)
      : QObject(&list), list_(list), choose_(std::move(choose)) {
    list.installEventFilter(this);
    list.viewport()->installEventFilter(this);
  }

  bool eventFilter(QObject*, QEvent* event) override {
    QEvent::Type type = event->type();
    if ((type == QEvent::MouseButtonPress || type == QEvent::KeyPress) && !before_) before_ = state();
    if (type == QEvent::MouseButtonRelease || type == QEvent::KeyPress)
      QTimer::singleShot(0, this, &ListWatcher::compare);
    return false;
  }

 private:
  /// The selected entries, and whether the current one has a tick.
  using State = std::pair<QModelIndexList, bool>;

  State state() const {
    if (!list_.selectionModel()) return {};
    return {list_.selectionModel()->selectedIndexes(),
            list_.currentIndex().data(Qt::CheckStateRole).toBool()};
  }

  void compare() {
    std::optional<State> before = std::exchange(before_, {});
    if (before && *before != state()) choose_();
  }

  QAbstractItemView& list_;
  std::function<void()> choose_;
  std::optional<State> before_;
};

/// Tabs tell of every turn, whoever makes it. The user's happen while an event is handled.
class TabWatcher : public QObject {
 public:
  TabWatcher(QWidget& item, QTabBar& bar, std::function<void()> choose) : QObject(&item) {
    item.installEventFilter(this);
    bar.installEventFilter(this);
    connect(&bar, &QTabBar::currentChanged, this, [=, this] {
      if (std::exchange(isTurnedByUser_, false)) choose();
    });
  }

  bool eventFilter(QObject*, QEvent* event) override {
    QEvent::Type type = event->type();
    if (type == QEvent::MouseButtonPress || type == QEvent::KeyPress || type == QEvent::Wheel) {
      isTurnedByUser_ = true;
      QTimer::singleShot(0, this, [this] { isTurnedByUser_ = false; });
    }
    return false;
  }

 private:
  bool isTurnedByUser_ = false;
};

}  // namespace

void connectUserInput(QWidget& item, const UserInput& input) {
  if (item.metaObject()->indexOfSignal("edited()") != -1) {
    new SignalRelay(item, SIGNAL(edited()), input.change);
    if (item.metaObject()->indexOfSignal("released()") != -1)
      new SignalRelay(item, SIGNAL(released()), input.release);
  } else if (auto* link = qobject_cast<CblHyperlink*>(&item)) {
    QObject::connect(link, &CblHyperlink::opened, link, input.choose);
  } else if (auto* button = qobject_cast<QAbstractButton*>(&item)) {
    QObject::connect(button, &QAbstractButton::clicked, button, input.choose);
  } else if (auto* group = qobject_cast<QGroupBox*>(&item)) {
    QObject::connect(group, &QGroupBox::clicked, group, input.choose);
  } else if (auto* combo = qobject_cast<QComboBox*>(&item)) {
    QObject::connect(combo, &QComboBox::activated, combo, input.choose);
    if (combo->lineEdit()) connectUserInput(*combo->lineEdit(), input);
  } else if (auto* pages = qobject_cast<QTabWidget*>(&item)) {
    new TabWatcher(*pages, *pages->tabBar(), input.choose);
  } else if (auto* tabs = qobject_cast<QTabBar*>(&item)) {
    new TabWatcher(*tabs, *tabs, input.choose);
  } else if (auto* list = qobject_cast<QAbstractItemView*>(&item)) {
    new ListWatcher(*list, input.choose);
    QObject::connect(list, &QAbstractItemView::doubleClicked, list, input.doubleClick);
  } else if (auto* slider = qobject_cast<QAbstractSlider*>(&item)) {
    connectSlider(*slider, input);
  } else if (auto* edit = qobject_cast<QLineEdit*>(&item)) {
    QObject::connect(edit, &QLineEdit::textEdited, edit, input.change);
  } else if (auto* text = qobject_cast<QPlainTextEdit*>(&item)) {
    // Code replaces the whole text, which leaves nothing to undo or redo.
    QObject::connect(text, &QPlainTextEdit::textChanged, text, [=] {
      const QTextDocument& document = *text->document();
      if (document.isUndoAvailable() || document.isRedoAvailable()) input.change();
    });
  }
}

#include "user_input.moc"
