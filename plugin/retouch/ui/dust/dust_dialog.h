#pragma once

#include <memory>

#include "retouch/ui/dust/dust_detail.h"
#include "workbench/correction_dialog.h"

struct Presets;

/// The frame's layers of dust and scratch removal, judged on a detail that takes the place of the preview.
class DustDialog : public CorrectionDialog {
 public:
  enum Item {
    navigator = 1047,
    showOriginal = 1330,
    showMarked = 1332,
    showCorrected = 1331,
    comparison = 1637,
    expertSwitch = 1324,
    automatic = 1325,
    presetCombo = 1632,
    maskCombo = 1603,
    layerTabs = 1621,
    addLayer = 1625,
    deleteLayer = 1622,
    layerEarlier = 1624,
    layerLater = 1623,
    resetLayer = 1630,
  };

  /// `takeRoad` gives the road with the masks and preferences of the moment.
  DustDialog(Workbench& workbench, std::function<DustRoad()> takeRoad);
  ~DustDialog() override;

  DustDetail& detail() { return *detail_; }

 private:
  Node content();
  Node viewRow();
  Node layerRow();
  Presets presets();
  void addMaskControls();
  std::vector<std::string> masksInUse() const;
  void showLayers(const DefectLayerBlock& block);
  void showStatus(const std::string& text);

  void onCommand(int id) override;
  void reset() override;

  const bool isInfrared_;
  Edit<DefectLayerBlock> block_;
  Edit<DefectRemovalSettings> layer_;
  Edit<PreferencesRecord> preferences_;
  std::unique_ptr<DustDetail> detail_;
  std::unique_ptr<MaskControls> masks_;
  ToolScope maskKeys_;
};
