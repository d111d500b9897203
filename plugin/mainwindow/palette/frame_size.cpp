#include "mainwindow/palette/frame_size.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "mainwindow/frames/frame_edits.h"
#include "pipeline/run_order.h"
#include "settings/frames/output_size.h"

namespace {

constexpr double smallestSide = 0.1;  // inches
constexpr double largestQualityFactor = 2.5;
constexpr double largestStored = std::numeric_limits<std::int16_t>::max();
constexpr double smallestStoredScale = 0.01;
/// Keeps a number that was meant to be whole from being cut to the one below.
constexpr double hair = 1e-6;

/// Where the limits contradict each other, the lower one holds.
double limited(double value, double lowest, double highest) {
  return std::max(lowest, std::min(value, highest));
}

std::int16_t stored(double value) {
  return std::int16_t(std::lround(limited(value, 1, largestStored)));
}

double perInch(bool isMetric) {
  return isMetric ? convertToUnit(1, MeasureUnit::centimeter, 0) : 1;
}

}  // namespace

FrameSize::FrameSize(const FrameSettings& frame, const DeviceDescription& device, const SizeUnits& units,
                     const SizeLocks& locks)
    : frame_(frame),
      device_(device),
      units_(units),
      locks_(locks),
      bounds_{0, 0, device.width, device.height} {}

FrameSettings FrameSize::frame() const {
  FrameSettings frame = frame_;
  computeOutputImageSize(frame, device_);
  return frame;
}

FrameSize::Axis FrameSize::axisOf(SizeField field) const {
  using enum SizeField;
  const bool isWidth = field == originalWidth || field == widthScale || field == outputWidth;
  return isWidth == (frame_.quarterTurns % 2 == 0) ? x : y;
}

double FrameSize::lowestResolution() const {
  // Kept pixels make the scale rise as the resolution falls.
  const double forStoredScale = frame_.keepPixelCount ? 100.0 * device_.pictureResolution / largestStored : 1;
  return std::ceil(std::max(forStoredScale, device_.resolutions.front() * device_.scale.lowest / 100.0));
}

double FrameSize::highestResolution() const {
  return std::max(lowestResolution(),
                  std::floor(device_.resolutions.back() * (device_.scale.highest / 100.0)));
}

/// Among pixels, the scale says what becomes of the picture's own.
double FrameSize::shownPerPercent() const {
  return units_.size == MeasureUnit::pixel ? double(frame_.resolution) / device_.pictureResolution : 1;
}

double FrameSize::exact(SizeField field) const {
  const Axis axis = axisOf(field);
  switch (field) {
    case SizeField::originalWidth:
    case SizeField::originalHeight:
      return convertToUnit(extent(axis), units_.size, device_.pictureResolution);
    case SizeField::widthScale:
    case SizeField::heightScale:
      return scaleOf(axis) * shownPerPercent();
    case SizeField::outputWidth:
    case SizeField::outputHeight:
      if (units_.size == MeasureUnit::pixel) {
        const PixelSize pixels = frameGeometry(frame_, device_).straightened;
        return axis == x ? pixels.width : pixels.height;
      }
      return convertToUnit(extent(axis) * scaleOf(axis) / 100, units_.size, frame_.resolution);
    case SizeField::qualityFactor:
      return frame_.qualityFactor;
    case SizeField::screenRuling:
      return frame_.screenRuling / perInch(units_.isRulingMetric);
    case SizeField::resolution:
      break;
  }
  return frame_.resolution / perInch(units_.isResolutionMetric);
}

double FrameSize::shown(SizeField field) const {
  const double steps = std::pow(10.0, decimals(field));
  return std::round(exact(field) * steps) / steps;
}

int FrameSize::decimals(SizeField field) const {
  using enum SizeField;
  if (field == screenRuling || field == resolution) return 0;
  const bool isLength = field != widthScale && field != heightScale && field != qualityFactor;
  return isLength && units_.size == MeasureUnit::pixel ? 0 : 1;
}

bool FrameSize::isEditable(SizeField field) const {
  using enum SizeField;
  const Axis axis = axisOf(field);
  if (field == widthScale || field == heightScale) {
    return !isLocked(axis) && !(isLocked(across(axis)) && locks_.equalScales);
  }
  if (field == outputWidth || field == outputHeight) {
    return !frame_.keepPixelCount || units_.size != MeasureUnit::pixel;
  }
  return field != qualityFactor || !isLineArt(frame_);
}

void FrameSize::enter(SizeField field, double typed) {
  const Axis axis = axisOf(field);
  switch (field) {
    case SizeField::originalWidth:
    case SizeField::originalHeight:
      return enterExtent(axis, convertFromUnit(typed, units_.size, device_.pictureResolution));
    case SizeField::widthScale:
    case SizeField::heightScale:
      return enterScale(axis, typed / shownPerPercent(), locks_.equalScales);
    case SizeField::outputWidth:
    case SizeField::outputHeight:
      return enterScale(axis, convertFromUnit(typed, units_.size, frame_.resolution) * 100 / extent(axis),
                        locks_.equalScales);
    case SizeField::qualityFactor:
      return enterQualityFactor(typed);
    case SizeField::screenRuling:
      return enterScreenRuling(typed * perInch(units_.isRulingMetric));
    case SizeField::resolution:
      setResolution(std::floor(typed * perInch(units_.isResolutionMetric) + hair));
      return clampFrameScale();
  }
}

void FrameSize::keepInside(const DoubleRect& area) {
  if (isShapeInside(shapeOf(frame_), area)) bounds_ = area;
}

/// A locked output size stays: the scale makes up for the change.
void FrameSize::enterExtent(Axis axis, double inches) {
  const double before = extent(axis);
  resize(axis, inches);
  if (!isLocked(axis)) return;
  const Axis other = across(axis);
  const double growth = extent(axis) / before;
  if (isLocked(other)) resize(other, extent(other) * growth);
  enterScale(axis, scaleOf(axis) / growth, locks_.equalScales || isLocked(other));

  if (frame_.filterMode == EblFilterMode::descreen ||
      frame_.filterMode == EblFilterMode::descreenAndUnsharpMask) {
    // Beyond two pixels for each line of the printed screen there is nothing more to see.
    const double largest = 200.0 * frame_.inputScreen / frame_.resolution;
    if (scaleOf(axis) > largest) enterScale(axis, largest, locks_.equalScales || isLocked(other));
  }
}

/// The frame's first corner stays where it is.
void FrameSize::resize(Axis axis, double inches) {
  const FrameShape before = shapeOf(frame_);
  const auto withExtent = [&](double length) {
    FrameShape shape = before;
    (axis == x ? shape.rect.width : shape.rect.height) = length;
    if (shape.angle == 0) return shape;
    const DoublePoint upright = shape.centre(), turned = before.fromOwnAxes(upright);
    return shape.movedBy({turned.x - upright.x, turned.y - upright.y});
  };
  double fitting = std::min(smallestSide, extent(axis)), tooLong = std::max(inches, fitting);
  if (tooLong <= extent(axis) || isShapeInside(withExtent(tooLong), bounds_)) {
    fitting = tooLong;
  } else if (before.angle == 0) {
    fitting =
        axis == x ? bounds_.x + bounds_.width - before.rect.x : bounds_.y + bounds_.height - before.rect.y;
  } else {
    for (fitting = extent(axis); tooLong - fitting > hair;) {
      const double middle = (fitting + tooLong) / 2;
      (isShapeInside(withExtent(middle), bounds_) ? fitting : tooLong) = middle;
    }
  }
  frame_ = withShape(frame_, withExtent(fitting));
}

void FrameSize::enterScale(Axis axis, double percent, bool carriesOther) {
  if (frame_.keepPixelCount) {
    const double own = 100.0 * device_.pictureResolution;
    percent = limited(percent, own / std::min(highestResolution(), largestStored), own / lowestResolution());
    frame_.scaleX = frame_.scaleY = float(percent);
    return setResolution(own / percent);
  }
  const double ratio = carriesOther ? scaleOf(across(axis)) / scaleOf(axis) : 1;
  const SizeLocks range = locks();
  percent =
      limited(percent, range.smallestScale / std::min(ratio, 1.0), range.largestScale / std::max(ratio, 1.0));
  scale(axis) = float(percent);
  if (carriesOther) scale(across(axis)) = float(percent * ratio);
}

void FrameSize::enterQualityFactor(double factor) {
  const auto [smaller, larger] = std::minmax(frame_.scaleX, frame_.scaleY);
  const double ruling = frame_.screenRuling;
  factor = limited(std::floor(factor * 10 + hair) / 10,
                   std::max(1.0, lowestResolution() * 100 / (ruling * smaller)),
                   highestResolution() * 100 / (ruling * larger));
  frame_.qualityFactor = isLineArt(frame_) ? 1 : std::min(factor, largestQualityFactor);
  frame_.resolution = stored(ruling * frame_.qualityFactor);
  clampFrameScale();
}

void FrameSize::enterScreenRuling(double linesPerInch) {
  const double factor = frame_.qualityFactor;
  linesPerInch = limited(linesPerInch, std::ceil(lowestResolution() / factor),
                         std::floor(std::min(highestResolution(), largestStored) / factor));
  frame_.resolution = stored(linesPerInch * factor);
  frame_.screenRuling = stored(std::floor(linesPerInch + hair));
  clampFrameScale();
}

void FrameSize::setResolution(double dotsPerInch) {
  frame_.resolution = stored(limited(dotsPerInch, lowestResolution(), highestResolution()));
  frame_.screenRuling = stored(frame_.resolution / frame_.qualityFactor);
}

int FrameSize::resolutionStep() const {
  return resolutionTableIndex(device_, frame_.resolution);
}

void FrameSize::chooseResolutionStep(int step) {
  const std::vector<int>& steps = device_.resolutions;
  setResolution(step > std::ssize(steps) ? 2 * steps.back() : steps[std::size_t(std::max(step, 1) - 1)]);
  clampFrameScale();
}

void FrameSize::chooseScreenRuling(int linesPerInch) {
  frame_.qualityFactor = 1;
  enterScreenRuling(linesPerInch);
}

void FrameSize::keepPixelCount(bool keeps) {
  frame_.keepPixelCount = keeps;
  if (keeps) clampFrameScale();
}

void FrameSize::clampFrameScale() {
  if (frame_.keepPixelCount) {
    if (frame_.resolution < lowestResolution()) setResolution(lowestResolution());
    frame_.scaleX = frame_.scaleY = float(100.0 * device_.pictureResolution / frame_.resolution);
    return;
  }
  const auto multiply = [this](double factor) {
    for (const Axis axis : {x, y}) scale(axis) = float(scaleOf(axis) * factor);
  };
  const SizeLocks range = locks();
  multiply(std::min(1.0, range.largestScale / std::max(frame_.scaleX, frame_.scaleY)));
  multiply(std::max(1.0, range.smallestScale / std::min(frame_.scaleX, frame_.scaleY)));
}

void FrameSize::clampResolution() {
  if (frame_.keepPixelCount) return clampFrameScale();
  const auto [smaller, larger] = std::minmax(frame_.scaleX, frame_.scaleY);
  const std::int16_t allowed =
      stored(limited(frame_.resolution, std::ceil(lowestResolution() * 100 / smaller),
                     std::floor(highestResolution() * 100 / larger)));
  if (allowed == frame_.resolution) return;
  frame_.resolution = allowed;
  frame_.screenRuling = stored(std::floor(allowed / frame_.qualityFactor));
}

SizeLocks FrameSize::locks() const {
  SizeLocks locks = locks_;
  locks.smallestScale = std::max(smallestStoredScale, lowestResolution() * 100 / frame_.resolution);
  locks.largestScale = std::min(largestStored, highestResolution() * 100 / frame_.resolution);
  return locks;
}

std::string pixelSizeText(const FrameSettings& frame, const DeviceDescription& device) {
  const PixelSize pixels = frameGeometry(frame, device).delivered;
  return std::to_string(pixels.width) + " x " + std::to_string(pixels.height);
}

double frameMegabytes(const FrameSettings& frame, const DeviceDescription& device, bool isOutputCmyk) {
  constexpr double bitsPerMegabyte = 8 * 1024 * 1024;
  const int colors = !isColorFrame(frame) ? 1 : isOutputCmyk && !isUnprocessed(frame) ? 4 : 3;
  const int channels = colors + (isUnprocessed(frame) && frame.keepInfrared ? 1 : 0);
  const PixelSize pixels = frameGeometry(frame, device).delivered;
  return double(pixels.width) * pixels.height * channels * frame.bitDepth / bitsPerMegabyte;
}
