#include "cameraraw/ui/image_settings_rows.h"

#include <QAbstractButton>
#include <cmath>

#include "cameraraw/camera_model.h"

namespace {

using namespace ImageSettingsItem;
using Development = RawDevelopmentSettings;

constexpr int range = 50, temperatureSteps = 1000, tintSteps = 100;
constexpr QColor cool(0x4F, 0x86, 0xD9), warm(0xE0, 0xB0, 0x3C), green(0x55, 0xB0, 0x55),
    magenta(0xCC, 0x5C, 0xC4), neutralGrey(0xA0, 0xA0, 0xA0);

/// Even in 1 / T, as the eye sees it.
NumberScale temperatureScale() {
  constexpr double first = 1 / Development::lowestTemperature, last = 1 / Development::highestTemperature;
  return {Development::lowestTemperature, Development::highestTemperature, 0,
          [=](int position) {
            return std::round(1 / std::lerp(first, last, double(position) / temperatureSteps));
          },
          [=](double kelvin) {
            return int(std::lround((1 / kelvin - first) / (last - first) * temperatureSteps));
          }};
}

NumberScale tintScale() {
  return {Development::lowestTint, Development::highestTint, 2,
          [](int position) { return std::exp2(double(position) / tintSteps); },
          [](double factor) { return int(std::lround(std::log2(factor) * tintSteps)); }};
}

bool hasColors(const FrameSettings& frame) {
  return frame.colorMode == FrameColorMode::color && frame.bitDepth != 1;
}

Node saturationRow(Edit<FrameSettings>& frame) {
  return row({label("Sättigung:"),
              slider(saturation, -range, range).bound(frame, &FrameSettings::imageSaturation),
              number(saturationNumber)})
      .shownWhen(frame, hasColors);
}

/// Pressed while the balance is of its kind.
Node balanceButton(int id, const std::string& text, BalanceKind kind, Edit<Development>& development) {
  return button(id, text).stretched().with([&development, kind](QWidget& control) {
    auto& pushed = static_cast<QAbstractButton&>(control);
    pushed.setCheckable(true);
    development.watch(
        control, [&pushed, kind](const Development& value) { pushed.setChecked(value.balance == kind); });
  });
}

}  // namespace

Nodes pictureRows(Edit<FrameSettings>& frame) {
  return {
      row({label("Belichtung:"), slider(exposure, -range, range).bound(frame, &FrameSettings::imageExposure),
           number(exposureNumber)})
          .enabledWhen(frame, [](const FrameSettings& value) { return value.bitDepth != 1; }),
      row({label("Weißbalance:"),
           slider(whiteBalance, -range, range)
               .ramp({cool, neutralGrey, warm})
               .bound(frame, &FrameSettings::imageWhiteBalance),
           number(whiteBalanceNumber)})
          .shownWhen(frame, hasColors),
      saturationRow(frame)};
}

Nodes cameraFileRows(Edit<FrameSettings>& frame, Edit<Development>& development,
                     const RawCameraRecord& camera) {
  const auto balanced = [camera](const Development& value, double temperature, double tintFactor) {
    CblCameraModel model(camera, value);
    model.setTemperature(temperature, tintFactor);
    return model.settings();
  };
  const auto setTemperature = [=](Development& value, double kelvin) {
    value = balanced(value, kelvin, value.tint);
  };
  const auto setTint = [=](Development& value, double factor) {
    value = balanced(value, value.temperature, factor);
  };
  const Development shot = CblCameraModel(camera).settings();
  constexpr double stops = Development::mostExposure;

  return {
      row({label("Belichtung:"), slider(exposure, int(-100 * stops), int(100 * stops)),
           number(exposureNumber, decimalScale(-stops, stops, 2)).bound(development, &Development::exposure),
           label("EV")}),
      row({label("Weißbalance:"),
           slider(whiteBalance, 0, temperatureSteps)
               .byDefault(temperatureScale().sliderFromNumber(shot.temperature))
               .ramp({cool, neutralGrey, warm}),
           number(whiteBalanceNumber, temperatureScale())
               .bound(development, &Development::temperature, setTemperature),
           label("K")}),
      row({label("Tönung:"),
           slider(tint, -tintSteps, tintSteps)
               .byDefault(tintScale().sliderFromNumber(shot.tint))
               .ramp({green, neutralGrey, magenta}),
           number(tintNumber, tintScale()).bound(development, &Development::tint, setTint)}),
      row({balanceButton(asShot, "Wie aufgenommen", BalanceKind::asShot, development)
               .with([isKnown = camera.hasAsShot](QWidget& control) { control.setEnabled(isKnown); }),
           balanceButton(measured, "Automatisch", BalanceKind::measured, development),
           toolButton(pipette, "pipette").small()}),
      saturationRow(frame),
      row({label("Luminanzglättung:"),
           slider(smoothing, 0, 100).neutral(0).bound(frame, &FrameSettings::rawLuminanceSmoothing),
           number(smoothingNumber)}),
      row({label("Farbrauschen:"),
           slider(colorNoise, 0, 100).neutral(0).bound(frame, &FrameSettings::rawColorNoiseReduction),
           number(colorNoiseNumber)})};
}
