#pragma once

#include "mainwindow/size_locks.h"
#include "settings/device_description.h"
#include "settings/frame_settings.h"
#include "settings/measure_unit.h"

struct PreferencesRecord;

/// Widths and heights are those of the delivered picture: a quarter turn exchanges them.
enum class SizeField {
  originalWidth,
  originalHeight,
  widthScale,
  heightScale,
  outputWidth,
  outputHeight,
  qualityFactor,
  screenRuling,
  resolution,
};

struct SizeUnits {
  MeasureUnit size = MeasureUnit::inch;
  bool isRulingMetric = false, isResolutionMetric = false;
};
SizeUnits unitsOf(const PreferencesRecord& preferences);
/// Inches and centimetres take the unit of the screen ruling along.
void chooseNextSizeUnit(PreferencesRecord& preferences);
std::string sizeUnitText(const SizeUnits& units);
std::string rulingUnitText(const SizeUnits& units);

/// The numbers that say how large a frame is delivered, and how each follows when another is typed. What the
/// picture or its source doesn't allow is limited, never refused.
class FrameSize {
 public:
  /// `device` must outlive this.
  FrameSize(const FrameSettings& frame, const DeviceDescription& device, const SizeUnits& units = {},
            const SizeLocks& locks = {});

  /// Gives the frame with all that follows from its size.
  FrameSettings frame() const;

  /// Gives the value in its unit, rounded to `decimals`.
  double shown(SizeField field) const;
  int decimals(SizeField field) const;
  bool isEditable(SizeField field) const;
  void enter(SizeField field, double typed);
  /// A frame that lies in `area` doesn't grow out of it.
  void keepInside(const DoubleRect& area);

  /// The steps count from 1, and are the source's resolutions, and twice the last of them.
  int resolutionStep() const;
  void chooseResolutionStep(int step);
  /// Sets the resolution for a print with this screen, at a quality factor of 1.
  void chooseScreenRuling(int linesPerInch);
  void keepPixelCount(bool keeps);
  /// A frame that keeps its pixels needs this after a drag has changed its scale.
  void fitResolutionToScale() { enterScale(x, frame_.scaleX, true); }
  /// Brings the scales to where the source can deliver them at this resolution.
  void clampFrameScale();
  /// The other way round: the scales stay.
  void clampResolution();

  /// The locks, with the scales between which a dragged frame must stay.
  SizeLocks locks() const;

 private:
  enum Axis { x, y };
  static Axis across(Axis axis) { return axis == x ? y : x; }
  Axis axisOf(SizeField field) const;
  float& scale(Axis axis) { return axis == x ? frame_.scaleX : frame_.scaleY; }
  double scaleOf(Axis axis) const { return axis == x ? frame_.scaleX : frame_.scaleY; }
  double extent(Axis axis) const { return axis == x ? frame_.frameRect.width : frame_.frameRect.height; }
  bool isLocked(Axis axis) const { return axis == x ? locks_.width : locks_.height; }
  double lowestResolution() const;
  double highestResolution() const;
  double exact(SizeField field) const;
  double shownPerPercent() const;

  void enterExtent(Axis axis, double inches);
  void resize(Axis axis, double inches);
  void enterScale(Axis axis, double percent, bool carriesOther);
  void enterQualityFactor(double factor);
  void enterScreenRuling(double linesPerInch);
  void setResolution(double dotsPerInch);

  FrameSettings frame_;
  const DeviceDescription& device_;
  SizeUnits units_;
  SizeLocks locks_;
  DoubleRect bounds_;
};

/// Tells the delivered picture's pixels, as "1772 x 1181".
std::string pixelSizeText(const FrameSettings& frame, const DeviceDescription& device);
/// Counts the delivered picture's pixels.
double frameMegabytes(const FrameSettings& frame, const DeviceDescription& device, bool isOutputCmyk);
