#pragma once

#include <QTimer>

#include "print/dialog/panel/panel_part.h"

/// The size that new pictures get, and size and resolution of the selected one.
class PictureFields : public PanelPart {
 public:
  explicit PictureFields(PrintDesk* desk);

  /// Makes the selected picture larger or smaller by so many per cent of its own size.
  void stepScale(int percent);

 protected:
  void onChangeStart(int id) override;
  void onCommand(int id) override;

 private:
  enum Item {
    longSideUnit = 1399,
    presets = 1401,
    longSideMode = 1402,
    shortSideMode = 1403,
    exactMode = 1404,
    longSide = 1405,
    shortSide = 1406,
    presetResolution = 1417,
    width = 1427,
    height = 1428,
    shortSideUnit = 1429,
    resolutionSlider = 1430,
    sizeUnit = 1431,
    resolution = 1432,
    properties = 1433,
    pixels = 1436,
    scale = 1443,
    originalMode = 1451,
    resolutionMode = 1452
  };

  Node presetControls();
  Node propertyControls();
  Node modeButton(Item id, const std::string& text, SizePreset::Mode mode);
  Node presetLength(Item id, double SizePreset::*side);
  const LayoutPicture* selectedFacts() const;
  void updateImageFields();
  void showNumber(Item id, std::optional<double> value, double lowest, double highest, int decimals);
  /// Alt turns the crop mode round.
  void applyResolution(double pixelsPerInch, bool alt);
  void applyPendingField();

  /// A resolution or a scale is applied when typing rests, since its first digits would make a huge picture.
  QTimer typing_;
  Item typedField_ = resolution;
  ElementId typedFor_ = 0;
};
