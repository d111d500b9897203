#pragma once

#include "colorcorrection/global_correction.h"
#include "workbench/correction_dialog.h"

/// Takes a cast out of the quarter, half and three-quarter tones of a colour frame, or puts one in.
class GlobalCorrectionDialog : public CorrectionDialog {
 public:
  enum Item {
    firstRange = 1077,
    stepSizeCombo = 1080,
    allRanges = 1087,
    firstSlider = 1169,
    wheel = 1172,
    firstLevel = 1173,  ///< then three for each channel
    curveView = 1182,
    firstNumber = 1183,
    help = 1364,
  };

  /// `stepSize` is remembered from one opening to the next, also after Cancel.
  GlobalCorrectionDialog(Workbench& workbench, int& stepSize);

 private:
  Node content();
  Node levelTable();
  Node sliderRow(int channel);
  void onCommand(int id) override;
  void onChangeStart(int id) override;
  void reset() override;

  bool isRgbModel() const { return workbench().isRgbModel(); }
  void applySliders(const CastSliders& sliders);
  void clickRange(int range);
  void selectRanges(std::uint8_t ranges, bool readsSliders);
  void showCorrection();

  int& stepSize_;
  CastSliders values_;
  Edit<CastSliders> sliders_;
};
