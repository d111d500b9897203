#pragma once

#include <optional>

#include "tonal/ui/tone_dialog.h"

class CurveGraph;

/// The tone curves of the current frame: seven points, five sliders, and presets.
class GradationDialog : public ToneDialog {
 public:
  enum Item {
    presets = 1030,
    contrastNumber = 1036,
    brightnessNumber = 1037,
    highlightsNumber = 1038,
    midtonesNumber = 1039,
    shadowsNumber = 1040,
    firstPointNumber = 1041,
    brightness = 1049,
    highlights = 1050,
    midtones = 1051,
    shadows = 1052,
    graph = 1107,
    cancel = 1108,
    resetButton = 1109,
    contrast = 1200,
    help = 1362,
  };
  /// The assistant leaves the user only the mid-tones.
  enum class Mode { full, assistant };

  explicit GradationDialog(ToneTools& tools, Mode mode = Mode::full);

 private:
  struct PointDrag {
    int point;
    ActivePoints active;  ///< with Ctrl, only the ends and this point
    int input;            ///< the last one, which Shift holds
  };

  Node content();
  Node pointNumbers();
  Node sliderRow(const std::string& name, Item id, Item numberId, std::int16_t ChannelCurveBlock::*field,
                 int most, bool isEnabled);
  bool offersPoints() const { return mode_ == Mode::full && !isLineArt(frame()); }

  void showGraph(const ChannelCurveBlock& block);
  void beginCurvePointDrag(int point, Qt::KeyboardModifiers modifiers);
  void toggleCurvePointEnabled(int point);
  void movePoint(QPointF place, Qt::KeyboardModifiers modifiers);
  void endCurvePointDrag(bool isCancelled);

  void reset() override;
  void resetAll() override;

  Mode mode_;
  CurveGraph* graph_ = nullptr;
  std::optional<PointDrag> drag_;
};
