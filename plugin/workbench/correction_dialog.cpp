#include "workbench/correction_dialog.h"

#include <QApplication>
#include <QTimer>

#include "platform/string_table.h"
#include "settings/stores/presets.h"
#include "widgets/dialog_items.h"
#include "widgets/input/held_keys.h"
#include "widgets/input/modal_scope.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"

/// Sees the mouse in every window, so that graphs and tools on the preview need not tell where their changes
/// begin and end.
class CorrectionDialog::ClickWatcher : public QObject {
 public:
  explicit ClickWatcher(CorrectionDialog& dialog) : QObject(&dialog), dialog_(dialog) {}

  bool eventFilter(QObject*, QEvent* event) override {
    // Clicks that answer a question of the dialog belong to the change that asked it.
    if (event->type() == QEvent::MouseButtonPress && takesInput(dialog_)) dialog_.beginChange();
    if (event->type() == QEvent::MouseButtonRelease) {
      QTimer::singleShot(0, this, [this] { dialog_.settleFrame(); });
    }
    return false;
  }

 private:
  CorrectionDialog& dialog_;
};

Node correctionButtons(int reset, int cancel) {
  return row({button(reset, stringText(Text::reset)), space(), button(cancel, stringText(Text::dialogCancel)),
              defaultButton(okCommand, "OK")});
}

CorrectionDialog::CorrectionDialog(Workbench& workbench, Description description)
    : CblDialog(workbench.window(), description.title),
      workbench_(workbench),
      description_(std::move(description)),
      edit_(
          [&workbench]() -> auto& { return workbench.frame(); },
          [this](const FrameSettings& frame) { writeFrame(frame); }),
      frameBefore_(workbench.frame()) {
  keepWithFrame(
      [this] { return [this, copy = frame()] { workbench_.changeFrame(copy, Refresh::settled); }; });
  const auto showAll = [this] {
    if (isVisible()) edit_.showAll();
  };
  connect(&workbench, &Workbench::frameChanged, this, showAll);
  connect(&workbench, &Workbench::preferencesChanged, this, showAll);
}

void CorrectionDialog::setVisible(bool visible) {
  if (visible && !std::exchange(wasShown_, true)) {
    if (description_.tips != 0) registerDialogToolTips(*this, description_.tips);
    placeBesidePicture();
    qApp->installEventFilter(new ClickWatcher(*this));
  }
  if (visible) edit_.showAll();
  CblDialog::setVisible(visible);
}

/// It leaves no sliver of the palette to be seen.
QSize CorrectionDialog::sizeHint() const {
  return CblDialog::sizeHint().expandedTo({workbench_.dialogPlace().width(), 0});
}

void CorrectionDialog::placeBesidePicture() {
  const QRect place = workbench_.dialogPlace();
  if (!testAttribute(Qt::WA_Resized)) {
    adjustSize();
    // That was for the width; it must not keep the window at two thirds of the screen's height.
    setAttribute(Qt::WA_Resized, false);
  }
  placeDialogAtSavedPosition(*this, description_.position, QPoint(place.right() + 1 - width(), place.top()));
}

void CorrectionDialog::offerResetAll() {
  watchHeldKeys(*this, [this](Qt::Key, bool) {
    setDlgItemText(*this, description_.resetItem, stringText(isAltHeld() ? Text::resetAll : Text::reset));
  });
}

void CorrectionDialog::keepWithFrame(std::function<Restore()> copy) {
  atOpening_.push_back(copy());
  kept_.push_back(std::move(copy));
}

void CorrectionDialog::keepRecords(TaggedRecordFile& store, RecordType type) {
  keepWithFrame([this, &store, type] {
    return [this, &store, copy = RecordsCopy(store, type)] {
      if (!copy.restore(store)) showError(Text::stateNotRestored, this);
      workbench_.reloadRecords();
    };
  });
}

CorrectionDialog::State CorrectionDialog::copyState() const {
  State state;
  for (const auto& copy : kept_) state.push_back(copy());
  return state;
}

/// The frame stands first and comes back last, so that its listeners find the rest in place.
void CorrectionDialog::restore(const State& state) {
  std::for_each(state.rbegin(), state.rend(), [](const Restore& bringBack) { bringBack(); });
  isUnsettled_ = false;
  edit_.showAll();
}

void CorrectionDialog::noteUndo() {
  if (std::exchange(isNewChange_, false)) undo_ = copyState();
}

void CorrectionDialog::writeFrame(const FrameSettings& changed) {
  if (changed == frame()) return;
  noteUndo();
  isUnsettled_ = QApplication::mouseButtons() != Qt::NoButton;
  workbench_.changeFrame(changed, isUnsettled_ ? Refresh::live : Refresh::settled);
}

void CorrectionDialog::settleFrame() {
  if (std::exchange(isUnsettled_, false)) workbench_.changeFrame(FrameSettings(frame()), Refresh::settled);
}

void CorrectionDialog::onChangeStart(int) {
  beginChange();
}

void CorrectionDialog::onChangeSettled(int) {
  settleFrame();
}

void CorrectionDialog::onCommand(int id) {
  if (id == okCommand) {
    settleFrame();
    endDialog(okCommand);
  } else if (id == description_.cancelItem || id == cancelCommand || id == closeWindowCommand) {
    restore(atOpening_);
    endDialog(0);
  } else if (id == description_.resetItem) {
    beginChange();
    isAltHeld() ? resetAll() : reset();
  } else if (id == undoCommand && !undo_.empty()) {
    restore(std::exchange(undo_, copyState()));
    beginChange();
  }
}
