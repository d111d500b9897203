/*
 * Corrects the greys of a printer profile by shifting the outputs of its `B2A` tables. `setSource`
 * and `setIntent` work out which RGB the source prints for three greys. The chosen indices are
 * added to the base corrections as thousandths of full scale, and `onTestchartPrinted` moves them
 * into that base. `editedProfile` applies the sums to a copy of the source, each most strongly
 * near the grey of its level. The source must be set before a colour or a profile is asked for.
 */
#include "qtdialogs/profiling/neutrality_edit.h"

#include <algorithm>

#include "colormanagement/profiles/standard_profiles.h"
#include "imaging/numbers/vector3.h"
#include "qtdialogs/profiling/icc/lut16.h"

namespace {

constexpr std::array editableIntents{RenderingIntent::perceptual, RenderingIntent::relativeColorimetric,
                                     RenderingIntent::saturation};

// The values of the enum must match the tag names, in which ICC counts perceptual as 0, relative
// colorimetric as 1 and saturation as 2.
std::string tableOfIntent(RenderingIntent intent) {
  return "B2A" + std::to_string(int(intent));
}

bool hasEditableTables(const CblICCProfile& profile) try {
  return std::ranges::all_of(editableIntents, [&](RenderingIntent intent) {
    return CblICCLut16Entry(profile.findTag(tableOfIntent(intent))).outputs() == 3;
  });
} catch (const DataError&) {
  return false;
}

/// The printer's RGB for the three greys. Throws `DataError`.
std::array<Vector3, 3> printedGreys(std::span<const std::byte> profile, RenderingIntent intent) {
  // A transform straight from RGB would first compute a table for whole pictures.
  const CblIcmProfile lab = standardProfile(StandardProfile::lab);
  const std::array steps{
      ColorTransform(standardProfile(StandardProfile::adobeRgb), lab, intent),
      ColorTransform(lab, CblIcmProfile(std::vector(profile.begin(), profile.end())), intent)};
  std::array<Vector3, 3> greys;
  for (std::size_t level = 0; level < greys.size(); ++level) {
    std::array<std::uint16_t, 3> pixel;
    // The levels are a quarter, a half and three quarters, raised to 1 / 1.2 and rounded to 16
    // bits. The middle one is 0.561 of full scale, or 36780.
    pixel.fill(std::uint16_t(std::pow(double(level + 1) / 4, 1 / 1.2) * 65535 + 0.5));
    // Both steps overwrite the same pixel, so it holds Lab after the first and the printer's RGB
    // after the second.
    for (const ColorTransform& step : steps)
      step.convert(ImageView<std::uint16_t>(pixel.data(), 1, 1, 3), SampleLayout::interleaved);
    greys[level] = 1 / 65535.0 * Vector3{double(pixel[0]), double(pixel[1]), double(pixel[2])};
  }
  return greys;
}

// Each channel's shift also moves the other two, so equal corrections cancel out: 10, 10 and 10
// change every channel by 10 - 5 - 5 = 0.
Vector3 shiftedByThousandths(Vector3 rgb, const std::array<int, 3>& correction, double weight) {
  for (std::size_t i = 0; i < 3; ++i) rgb = shiftedChannel(rgb, i, weight * correction[i] / 1000);
  return rgb;
}

/// Tells how much a level's correction counts for a colour: fully for the grey `own`, and not at all for the
/// greys of the levels beside it or for pure colours.
double weightOfLevel(const Vector3& rgb, double below, double own, double above) {
  // Takes the colour as a mix of a grey and a pure colour. For {0.4, 0.5, 0.6} the spread is 0.2,
  // so the greyness is 0.8 and the grey 0.4 / 0.8 = 0.5. A spread of 1 leaves no grey, and the 0.5
  // only avoids a division by zero.
  const auto [lowest, highest] = std::ranges::minmax(rgb);
  const double greyness = 1 - (highest - lowest), grey = greyness > 0 ? lowest / greyness : 0.5;
  const double reach = grey < own ? own - below : above - own;
  // The weight falls in a straight line to zero at the neighbour. Levels that coincide or are out
  // of order have no reach, and get no weight on that side.
  return reach > 0 ? std::clamp(greyness * (1 - std::abs(grey - own) / reach), 0.0, 1.0) : 0;
}

}  // namespace

std::string reasonAgainstEditing(std::span<const std::byte> bytes) try {
  const CblICCProfile profile(bytes);
  if (profile.deviceClass() != "prtr") return "Es ist kein Druckerprofil.";
  if (profile.colorSpace() != "RGB ") return "Es ist kein Profil für einen RGB-Drucker.";
  if (profile.majorVersion() != 2) return "Es ist kein Profil der ICC-Version 2.";
  if (!hasEditableTables(profile))
    return "Es hat nicht für jede Rendering-Priorität eine Tabelle mit 16 Bit.";
  // The greys are thrown away here. The trial makes a profile that can't be used for a transform
  // fail now, and not in `setSource`.
  for (const RenderingIntent intent : editableIntents) printedGreys(bytes, intent);
  return {};
} catch (const DataError&) {
  return "Die Datei ist kein ICC-Profil, oder sie ist beschädigt.";
}

Vector3 shiftedChannel(const Vector3& rgb, std::size_t channel, double amount) {
  Vector3 direction{-0.5, -0.5, -0.5};
  direction[channel] = 1;
  return rgb + amount * direction;
}

void NeutralityEdit::setSource(std::vector<std::byte> profile) {
  source_ = std::move(profile);
  indices_ = baseCorrections_ = {};
  wasChartPrinted_ = false;
  findGreyAxis();
}

void NeutralityEdit::setIntent(std::optional<RenderingIntent> intent) {
  intent_ = intent;
  findGreyAxis();
}

void NeutralityEdit::findGreyAxis() {
  // An intent may be set before there is a source; `setSource` then finds the greys for it.
  if (!source_.empty()) greys_ = printedGreys(source_, shownIntent());
}

double NeutralityEdit::stepAt(GreyLevel level, int step) {
  // A step of 20 is 40 for the shadow, 20 for the midtone and 10 for the highlight.
  return step * (level == GreyLevel::shadow ? 2 : level == GreyLevel::midtone ? 1 : 0.5);
}

bool NeutralityEdit::setIndex(GreyLevel level, std::size_t channel, int index) {
  if (index < 0 || index > maxIndex) return false;
  indices_[std::size_t(level)][channel] = index;
  if (!wasChartPrinted_) indexStep_ = step_;
  return true;
}

void NeutralityEdit::onTestchartPrinted() {
  // This must come first, since it still needs the old indices and the step they were chosen with.
  baseCorrections_ = corrections();
  indices_ = {};
  indexStep_ = step_;
  wasChartPrinted_ = true;
}

// Each index counts as that many steps of its level, rounded to whole thousandths. With a step of
// 5, index 3 of the highlight adds 2.5 * 3 = 7.5, which becomes 8.
NeutralityEdit::PerChannel NeutralityEdit::corrections() const {
  PerChannel all = baseCorrections_;
  for (const GreyLevel level : allGreyLevels) {
    for (std::size_t i = 0; i < 3; ++i)
      all[std::size_t(level)][i] += int(std::lround(stepAt(level, indexStep_) * index(level, i)));
  }
  return all;
}

bool NeutralityEdit::hasCorrections() const {
  return corrections() != PerChannel{};
}

Vector3 NeutralityEdit::levelColour(GreyLevel level) const {
  return shiftedByThousandths(greys_[std::size_t(level)], corrections()[std::size_t(level)], 1);
}

CblICCProfile NeutralityEdit::editedProfile() const {
  const auto mean = [](const Vector3& rgb) { return (rgb[0] + rgb[1] + rgb[2]) / 3; };
  // Black and white are the outer neighbours, so the corrections of shadow and highlight fade out
  // towards them. The greys between are those of the shown intent, for whichever table is edited.
  const std::array<double, 5> nodes{0, mean(greys_[0]), mean(greys_[1]), mean(greys_[2]), 1};
  const auto applyNeutralityCorrection = [&, all = corrections()](const Vector3& rgb) {
    Vector3 corrected = rgb;
    // The weights come from the colour before any shift, so the correction of one level doesn't
    // change how much the next one counts.
    for (std::size_t i = 0; i < all.size(); ++i)
      corrected =
          shiftedByThousandths(corrected, all[i], weightOfLevel(rgb, nodes[i], nodes[i + 1], nodes[i + 2]));
    return corrected;
  };

  CblICCProfile profile(source_);
  for (const RenderingIntent intent : editableIntents) {
    if (intent_ && intent != *intent_) continue;
    CblICCLut16Entry table(profile.findTag(tableOfIntent(intent)));
    table.transformOutputs(applyNeutralityCorrection);
    profile.setTag(tableOfIntent(intent), table.serialize());
  }
  return profile;
}
