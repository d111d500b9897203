#pragma once

#include <QTimer>
#include <optional>

#include "mainwindow/palette/frame_size.h"
#include "widgets/dialog.h"

class MainWorkbench;

/// The fields for the size and resolution of the current frame, with their units and locks.
class SizePanel : public CblDialog {
 public:
  explicit SizePanel(MainWorkbench* workbench);

 private:
  void onChangeStart(int id) override;
  void onCommand(int id) override;
  void onChangeSettled(int id) override;

  FrameSize sizeOf(const FrameSettings& frame) const;
  void change(const std::function<void(FrameSize&)>& edit, bool isSettled);
  void enter(int id, SizeField field);
  void toggleOutputLock(bool ofWidth);
  void offerScreenRulings();
  void correctTypedField();
  void followDrag();

  void followPreferences();
  void followFrame();
  std::optional<double> resolutionUnderKeys() const;
  void showValues();
  void showUnitsAndLocks();

  /// Along the frame's own axes, as `SizeLocks` has them. Stored as it stands.
  struct OutputLocks {
    std::uint8_t width = 0, height = 0;
  };

  MainWorkbench& workbench_;
  OutputLocks outputLocks_;
  bool isOutputCmyk_ = false;
  /// Each digit of a number starts from the frame before the first, so that "1" on the way to "120" leaves no
  /// trace.
  FrameSettings beforeTyping_;
  FrameSettings seen_;  ///< the frame at the last `frameChanged`
  bool isWriting_ = false;
  int typedField_ = 0;  ///< keeps the user's text for now
  QTimer correction_;
};
