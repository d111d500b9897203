#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "tonal/ui/pipette/pipette_panel.h"
#include "tonal/ui/tone_tools.h"
#include "widgets/dialog.h"

/// What the fixed pipette needs of the main window.
struct PipetteLinks {
  struct Space {
    std::string name;
    std::vector<std::string> labels;
  };
  struct Numbers {
    std::vector<int> values;
    std::optional<RgbColor> printedInstead{};
  };

  /// It gives up to four, in preview pixels as the user sees them.
  std::function<std::vector<Point>()> points;
  /// They stand in the order of `Internal_fixPipColMod`.
  std::vector<Space> spaces;
  /// The colours that the numbers of a space are made of; for grey they differ from those that were read.
  std::function<ColorReading(const ColorReading& reading, int space)> asDelivered;
  std::function<Numbers(RgbColor color, int space)> read;
};

/// The colours under the measuring points before and after the corrections, a panel for each. It tells the
/// tone tools the colour of the active point.
class FixedPipette : public CblDialog {
 public:
  static constexpr int firstPanel = 1465, mostPoints = 4;

  FixedPipette(ToneTools& tools, PipetteLinks links);

  /// Call it after points were set, moved or removed.
  void refreshFixedPipetteDialog();
  /// A correction begins: the colours of this moment stand beside the others until `endComparison`.
  void updateFixedPipetteValues();
  void endComparison();

 private:
  int spaceOf(int point) const;
  void chooseSpace(int point, int space);
  PipetteReadout readoutOf(int point, const std::optional<ColorReading>& colors) const;
  bool onContextMenu(int id, QPoint place) override;

  ToneTools& tools_;
  PipetteLinks links_;
  int active_ = 0;
  std::vector<std::optional<RgbColor>> references_;
};
