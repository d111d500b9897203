#include "sharpen/ui/sharpen_controls.h"

#include <array>

#include "sharpen/ui/sharpen_items.h"

namespace {

using namespace sharpenItem;

/// Slider positions and the values that they stand for, with straight lines between them.
using Knots = std::span<const std::array<double, 2>>;
constexpr std::array<double, 2> strengthKnots[] = {{0, 0}, {50, 100}, {75, 200}, {95, 400}, {100, 500}};
constexpr std::array<double, 2> thresholdKnots[] = {{0, 0}, {50, 2.5}, {100, 10}};

double follow(Knots knots, int from, double value) {
  std::size_t i = 1;
  while (i + 1 < knots.size() && value > knots[i][from]) ++i;
  const auto &low = knots[i - 1], &high = knots[i];
  return std::lerp(low[1 - from], high[1 - from], (value - low[from]) / (high[from] - low[from]));
}

NumberScale scaleOf(Knots knots, int decimals) {
  return {0, knots.back()[1], decimals, [knots](int position) { return follow(knots, 0, position); },
          [knots](double value) { return int(std::lround(follow(knots, 1, value))); }};
}

Node strengthRow(FrameEdit& edit, const FrameSettings& defaults) {
  const NumberScale scale = scaleOf(strengthKnots, 0);
  return row({label("Stärke:"),
              slider(strength, 0, 100).byDefault(scale.sliderFromNumber(defaults.usmStrength)),
              number(strengthNumber, scale).bound(edit, &FrameSettings::usmStrength), label("%")});
}

Node thresholdRow(FrameEdit& edit, const FrameSettings& defaults) {
  const NumberScale scale = scaleOf(thresholdKnots, 1);
  const auto get = [](const FrameSettings& frame) { return frame.usmThreshold / 10.0; };
  const auto set = [](FrameSettings& frame, double percent) {
    frame.usmThreshold = std::int8_t(std::lround(percent * 10));
  };
  return row({label("Schwellwert:"),
              slider(threshold, 0, 100).byDefault(scale.sliderFromNumber(get(defaults))),
              number(thresholdNumber, scale).bound(edit, get, set), label("% K")});
}

/// A negative counts its limit from the other end.
Node tonalLimitRow(FrameEdit& edit, const FrameSettings& defaults, bool isNegative) {
  const auto shown = [isNegative](int value) { return isNegative ? 100 - value : value; };
  const auto get = [=](const FrameSettings& frame) { return shown(frame.usmSharpenUpTo); };
  const auto set = [=](FrameSettings& frame, int value) {
    frame.usmSharpenUpTo = std::int16_t(shown(value));
  };
  return row({label(isNegative ? "Schärfe ab:" : "Schärfe bis:"),
              slider(tonalLimit, 0, 100).byDefault(get(defaults)).bound(edit, get, set),
              number(tonalLimitNumber), label("%")});
}

auto percentRows(FrameEdit& edit, const FrameSettings& defaults) {
  return [&](const char* name, int sliderId, int numberId, std::int16_t FrameSettings::*field,
             const char* unit = "") {
    return row({label(name), slider(sliderId, 0, 100).byDefault(defaults.*field).bound(edit, field),
                number(numberId), label(unit)});
  };
}

/// Strength and threshold of the entries behind the first.
constexpr std::array<std::pair<std::int16_t, std::int16_t>, 3> grainLevels{{{50, 15}, {75, 20}, {100, 25}}};

int grainLevelOf(const FrameSettings& frame) {
  const auto found = std::ranges::find(grainLevels, std::pair(frame.sharpenParamA, frame.sharpenParamB));
  return found == grainLevels.end() ? 0 : int(found - grainLevels.begin()) + 1;
}

void chooseGrainLevel(FrameSettings& frame, int entry) {
  if (entry > 0) std::tie(frame.sharpenParamA, frame.sharpenParamB) = grainLevels[entry - 1];
}

}  // namespace

Node unsharpMaskGroup(FrameEdit& edit, const FrameSettings& defaults, bool isNegative) {
  const auto percent = percentRows(edit, defaults);
  return group(
      maskGroup, "Parameter für Unschärfemaske",
      {row({label("Presets:"), combo(presets)}), strengthRow(edit, defaults), thresholdRow(edit, defaults),
       row({label("Matrix:"), combo(matrix, {"3 x 3 Pixel", "5 x 5 Pixel", "7 x 7 Pixel"})
                                  .bound(edit, &FrameSettings::usmRadiusClass)}),
       section(expertSection, "Weitere Regler",
               {percent("Überschärfen:", oversharpen, oversharpenNumber, &FrameSettings::usmOversharpen),
                tonalLimitRow(edit, defaults, isNegative),
                percent("helle Kante:", lightEdge, lightEdgeNumber, &FrameSettings::usmLightEdge, "%"),
                percent("dunkle Kante:", darkEdge, darkEdgeNumber, &FrameSettings::usmDarkEdge, "%"),
                check(softShadows, isNegative ? "Lichter weich" : "Schatten weich")
                    .bound(edit, &FrameSettings::usmSoftShadows)},
               false)});
}

Node grainGroup(FrameEdit& edit, const FrameSettings& defaults) {
  const auto percent = percentRows(edit, defaults);
  return group(
      "TOLX Parameter",
      {row({label("Presets:"),
            combo(grainPresets, {"<Benutzerdefiniert>", "wenig TOLX", "normal TOLX", "viel TOLX"})
                .bound(edit, grainLevelOf, chooseGrainLevel)}),
       section(grainSection, "Regler",
               {percent("Stärke:", grainStrength, grainStrengthNumber, &FrameSettings::sharpenParamA, "%"),
                percent("Schwellwert:", grainThreshold, grainThresholdNumber, &FrameSettings::sharpenParamB,
                        "%")})});
}
