#pragma once

#include <array>
#include <functional>
#include <optional>

#include "colorcorrection/ui/masks/color_pipette.h"
#include "colorcorrection/ui/selective/sector_page.h"
#include "workbench/correction_dialog.h"

class PresetList;

/// What the dialog must know of the preview as other settings than the current ones would show it.
struct SelectiveLinks {
  std::function<std::optional<RgbColor>(const FrameSettings& frame, Point position)> colorAt;
  /// The saturation of each hue, for `computeSixCorrectionValues`.
  std::function<std::optional<std::array<int, 6>>(const FrameSettings& frame)> measureSixSectorValues;
};

/// Changes single hues of a colour frame, in up to four layers, each with its own mask.
class SelectiveCorrectionDialog : public CorrectionDialog {
 public:
  enum Item {
    presetCombo = 1030,
    layerTabs = 1337,
    addButton = 1339,
    deleteButton = 1340,
    earlierButton = 1341,
    laterButton = 1342,
    automaticCheck = 1343,
    strengthSlider = 1344,
    sixSectors = 1345,
    twelveSectors = 1346,
    strengthNumber = 1347,
    help = 1366,
  };

  SelectiveCorrectionDialog(Workbench& workbench, SelectiveView& view, SelectiveLinks links);

 private:
  Node content();
  Node layerRow();
  Node kindButton(int id, const std::string& text, SelectiveKind kind);
  void onCommand(int id) override;
  bool mayEscape() override;
  bool onContextMenu(int id, QPoint place) override;
  void reset() override;
  void resetAll() override;

  const ColorLayer& layer() const;
  void changeLayers(const std::function<void(ColorLayerSet& layers)>& change);
  void showLayers();
  void attachMasks();
  void setMaskName(const std::string& name);
  void forgetMissingMask();
  void pickSector(Point position, Qt::KeyboardModifiers modifiers);
  void setStrength(int strength);
  void updateAutoSectorCorrection(bool isOn);

  SelectiveLinks links_;
  SectorGrid shownGrid_;  ///< of the current layer
  Edit<SectorGrid> grid_;
  SectorPage page_;
  PresetList* presets_ = nullptr;
  int presetSectors_ = 0;
  MaskControls* masks_ = nullptr;
  std::optional<ColorPipette> pipette_;
  ToolScope picking_;
  /// A drag of the slider measures once.
  std::optional<std::array<int, 6>> measured_;
  FrameSettings measuredFrame_;
};
