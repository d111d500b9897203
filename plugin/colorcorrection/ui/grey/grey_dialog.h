#pragma once

#include <functional>
#include <optional>

#include "colorcorrection/grey_conversion.h"
#include "colorcorrection/ui/masks/color_pipette.h"
#include "widgets/windows/hints.h"
#include "workbench/correction_dialog.h"

class PresetList;

/// Makes the preview show these settings, whatever filter is chosen, and without any the stored ones again.
using GreyTrial = std::function<void(const std::optional<GreyConversionSettings>& settings)>;

/// Opens the dialog, unless grey is made of one channel alone and the user wants to keep that.
void runGreyConversionDialog(Workbench& workbench, const GreyTrial& tryOut);

/// How colours become grey in all frames of the picture. Only OK stores it.
class GreyConversionDialog : public CorrectionDialog {
 public:
  enum Item {
    firstWeight = 1354,
    weightsBar = 1358,
    help = 1431,
    colorPreview = 1604,
    modeTabs = 1620,
    resetButton = 1622,
    cancelButton = 1623,
    presetCombo = 1624,
    firstValue = 1625,
    firstColorName = 1633,
    firstChannelName = 1639,
    firstStrip = 1650,
  };

  GreyConversionDialog(Workbench& workbench, GreyTrial tryOut);

 private:
  Node content();
  Node weightsPage();
  Node sectorsPage();
  static std::optional<Hint> hintOf(int id);
  void onCommand(int id) override;
  void reset() override;

  void attachPresets();
  void setValues(const GreyConversionSettings& values);
  void showInColor(bool inColor);
  void markColorAt(Point position);

  GreyTrial tryOut_;
  GreyConversionSettings values_;
  Edit<GreyConversionSettings> settings_;
  PresetList* presets_ = nullptr;
  ColorPipette pipette_;
  ToolScope picking_;
};
