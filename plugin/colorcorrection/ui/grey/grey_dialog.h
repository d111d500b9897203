#pragma once

#include <QTimer>

#include "colorcorrection/grey_conversion.h"
#include "colorcorrection/ui/masks/color_pipette.h"
#include "widgets/hints.h"
#include "workbench/correction_dialog.h"

class PresetList;

/// Opens the dialog, unless grey is made of one channel alone and the user wants to keep that.
void runGreyConversionDialog(Workbench& workbench);

/// How colours become grey, for all frames. The preview follows the application store, so that is what it
/// edits.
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

  explicit GreyConversionDialog(Workbench& workbench);

 private:
  Node content();
  Node weightsPage();
  Node sectorsPage();
  static std::optional<Hint> hintOf(int id);
  void onCommand(int id) override;
  void reset() override;

  void attachPresets();
  void setValues(const GreyConversionSettings& values);
  bool storeValues();
  void showInColor(bool inColor);
  void markColorAt(Point position);

  GreyConversionSettings values_;
  Edit<GreyConversionSettings> settings_;
  QTimer storing_;  ///< runs while the store lags behind
  PresetList* presets_ = nullptr;
  ColorPipette pipette_;
  ToolScope picking_;
};
