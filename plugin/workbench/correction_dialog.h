#pragma once

#include <functional>
#include <vector>

#include "settings/stores/record_store.h"
#include "widgets/dialog.h"
#include "widgets/edit.h"
#include "workbench/workbench.h"

using FrameEdit = Edit<FrameSettings>;

inline constexpr int resetCommand = 3;

/// The row at the foot of every correction dialog, with the ids that its tool tips have.
Node correctionButtons(int reset = resetCommand, int cancel = cancelCommand);

/// What every correction dialog does. It edits the workbench's frame in place, so the preview follows; Cancel
/// puts back what was there, and Undo exchanges the last change with what stood before it. A change is all
/// that one click, drag or typed word does, in the dialog or on the preview.
///
///     class ContrastDialog : public CorrectionDialog {
///      public:
///       explicit ContrastDialog(Workbench& workbench)
///           : CorrectionDialog(workbench, {.title = "Kontrast", .tips = contrastTips, .position = 12}) {
///         setContent(column({
///             row({label("Stärke:"), slider(amount, 0, 100).bound(edit(), &FrameSettings::amount),
///             number()}), correctionButtons()}));
///       }
///
///      private:
///       void reset() override { edit().change([](FrameSettings& frame) { frame.amount = 0; }); }
///     };
///
///     ContrastDialog(workbench).runModal();
class CorrectionDialog : public CblDialog {
 public:
  void setVisible(bool visible) override;
  QSize sizeHint() const override;

 protected:
  struct Description {
    std::string title;
    int tips = 0;      ///< its number in the table of tool tips; 0 when it registers them itself
    int position = 0;  ///< its number among the remembered places
    int resetItem = resetCommand, cancelItem = cancelCommand;
  };
  CorrectionDialog(Workbench& workbench, Description description);

  Workbench& workbench() const { return workbench_; }
  const FrameSettings& frame() const { return workbench_.frame(); }
  /// Binds controls to the frame, changes it, and lets graphs watch it. They are shown anew when the frame or
  /// the preferences change, whoever does it.
  FrameEdit& edit() { return edit_; }
  /// The frame that Cancel brings back.
  const FrameSettings& frameBefore() const { return frameBefore_; }

  /// The Reset button.
  virtual void reset() {}
  /// Reset with Alt held; the button says so only after `offerResetAll`.
  virtual void resetAll() { reset(); }
  void offerResetAll();

  // What a dialog edits besides the frame takes part in Undo and Cancel when it is named here, in the
  // constructor. Call `noteUndo` before changing it.

  using Restore = std::function<void()>;
  /// `copy` gives a function that brings back the state of the moment.
  void keepWithFrame(std::function<Restore()> copy);
  template <class Value>
  void keepValue(Value& value) {
    keepWithFrame([&value] { return [&value, copy = value] { value = copy; }; });
  }
  /// Such as the masks.
  void keepRecords(TaggedRecordFile& store, RecordType type);
  /// Takes the copy for Undo, unless the change that is under way has one.
  void noteUndo();
  /// Call it for changes that neither a control nor a click begins.
  void beginChange() { isNewChange_ = true; }

  void onCommand(int id) override;
  void onChangeStart(int id) override;
  void onChangeSettled(int id) override;

 private:
  class ClickWatcher;
  using State = std::vector<Restore>;

  State copyState() const;
  void restore(const State& state);
  void writeFrame(const FrameSettings& frame);
  void settleFrame();
  void placeBesidePicture();

  Workbench& workbench_;
  Description description_;
  FrameEdit edit_;
  FrameSettings frameBefore_;
  std::vector<std::function<Restore()>> kept_;
  State atOpening_, undo_;
  bool isNewChange_ = true;
  bool isUnsettled_ = false;  ///< the last change came in a drag
  bool wasShown_ = false;
};
