#pragma once

#include "widgets/background_work.h"
#include "workbench/correction_dialog.h"

class DetailView;

/// The settings of the frame's filter, which is the unsharp mask, descreening or grain removal, under a
/// detail before and after it.
class SharpenDialog : public CorrectionDialog {
 public:
  explicit SharpenDialog(Workbench& workbench);

 private:
  Node content();
  void showFrame(const FrameSettings& frame);
  void showChangedExpertRows();
  void restoreSize();
  void detectScreen(bool tellsFailure);
  void stopDetecting();

  void reset() override;
  void onCommand(int id) override;
  void hideEvent(QHideEvent* event) override;

  FrameSettings defaults_;
  DetailView* detail_ = nullptr;
  BackgroundWork detection_;
};
