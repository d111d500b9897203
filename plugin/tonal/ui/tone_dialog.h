#pragma once

#include <QElapsedTimer>

#include "tonal/ui/tone_tools.h"
#include "workbench/correction_dialog.h"

/// What the gradation and the histogram dialog share: one working block that stands for the selected
/// channels, and the buttons that select them.
///
/// Every step of a drag or of a typed number starts from the tones of its beginning. So a channel that meets
/// a limit on the way, as the "2" of a typed "240" makes it, comes back from there.
class ToneDialog : public CorrectionDialog {
 public:
  enum SharedItem { colorModel = 1076, allChannels = 1077, firstColor = 1078, midtoneMode = 1115 };

 protected:
  ToneDialog(ToneTools& tools, Description description);

  ToneTools& tools() const { return tools_; }
  bool isRgbModel() const { return workbench().isRgbModel(); }

  /// Binds controls to the working block. They are also shown anew when the tools or the preferences change.
  Edit<ChannelCurveBlock>& working() { return working_; }
  const ChannelCurveBlock& blockAtStart() const { return curves_.referenceCurveBlock; }
  /// Call it for changes that no control begins.
  void startChange();

  /// The colour model and the channels.
  Nodes channelButtons();
  Node midtoneModeButton();
  /// After a change of sliders, this keeps the points apart, and those that are switched off on the curve.
  void settlePoints(ChannelCurveBlock& block) const;

  void onChangeStart(int id) override;
  void onCommand(int id) override;

 private:
  void followFrame();
  void writeWorking(const ChannelCurveBlock& block);
  void selectChannel(int channel);
  void switchMidtoneMode();

  using Blocks = std::array<ChannelCurveBlock, 4>;

  ToneTools& tools_;
  CurveEdit curves_;
  Blocks atStart_{}, known_{};  ///< the frame's; the working block stands for `known_`
  Edit<ChannelCurveBlock> working_;
  QElapsedTimer sinceChannelClick_;
};
