/*
 * Translates between the filter modes a user can pick and the values a scan frame carries for
 * them. pickFilterMode settles the mode and its descreening flags, which
 * chooseDescreenScanResolution reads later, so the mode has to be picked first. For automatic
 * sharpening, a table from lookupSharpeningTable or elsewhere goes through
 * interpolateDeviceSharpening to become a radius class and a strength. The remaining functions
 * read a screen frequency from text, keep it within the limits of the device and picture, and
 * store it relative to the resolution.
 */
#include "sharpen/filter_settings.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

// The order is that of the result: no filter first, then automatic sharpening from strongest to
// weakest. With more = 2 and less = 1 this part reads More2, More, autoSharpen, Less. Without
// levels it is missing altogether.
std::vector<EblFilterMode> offeredFilterModes(std::optional<AutoSharpenLevels> levels, bool descreening) {
  using enum EblFilterMode;
  std::vector<EblFilterMode> modes{none};
  if (levels) {
    if (levels->more >= 3) modes.push_back(autoSharpenMore3);
    if (levels->more >= 2) modes.push_back(autoSharpenMore2);
    if (levels->more >= 1) modes.push_back(autoSharpenMore);
    modes.push_back(autoSharpen);
    if (levels->less >= 1) modes.push_back(autoSharpenLess);
    if (levels->less >= 2) modes.push_back(autoSharpenLess2);
    if (levels->less >= 3) modes.push_back(autoSharpenLess3);
  }
  modes.push_back(unsharpMask);
  if (descreening)
    modes.insert(modes.end(),
                 {descreen, descreenAndUnsharpMask, autoDescreenIntense, autoDescreen, autoDescreenKeepText});
  modes.push_back(tolx);
  return modes;
}

Text nameOfFilterMode(EblFilterMode mode) {
  // The number of the mode is the index, so the names must follow the order of the enumeration.
  // at() throws for a mode beyond the last name.
  constexpr std::array names{Text::noFilter,
                             Text::sharpening,
                             Text::descreening,
                             Text::sharpeningAndDescreening,
                             Text::lessAutoSharpness,
                             Text::autoSharpness,
                             Text::moreAutoSharpness,
                             Text::grainRemoval,
                             Text::grainRemoval,
                             Text::autoSharpnessMinus,
                             Text::autoSharpnessMinusMinus,
                             Text::autoSharpnessPlus,
                             Text::autoSharpnessPlusPlus,
                             Text::autoDescreenIntense,
                             Text::autoDescreen,
                             Text::autoDescreenKeepingText};
  return names.at(std::size_t(mode));
}

bool isAutoSharpening(EblFilterMode mode) {
  using enum EblFilterMode;
  // Compares positions in the enumeration, where the levels form two separate runs. A new mode
  // placed inside either run would count as automatic sharpening.
  return (mode >= autoSharpenLess && mode <= autoSharpenMore) ||
         (mode >= autoSharpenLess2 && mode <= autoSharpenMore3);
}

bool isManualDescreening(EblFilterMode mode) {
  return mode == EblFilterMode::descreen || mode == EblFilterMode::descreenAndUnsharpMask;
}

bool isAutoDescreening(EblFilterMode mode) {
  using enum EblFilterMode;
  return mode == autoDescreenIntense || mode == autoDescreen || mode == autoDescreenKeepText;
}

void pickFilterMode(FrameSettings& frame, EblFilterMode mode) {
  using enum EblFilterMode;
  // Picking the plain mode doesn't take away unsharp masking that is already combined with it:
  // descreen leaves descreenAndUnsharpMask in place, and tolx leaves tolxAndUnsharpMask.
  const bool keepsMode = (mode == descreen && frame.filterMode == descreenAndUnsharpMask) ||
                         (mode == tolx && frame.filterMode == tolxAndUnsharpMask);
  if (!keepsMode) frame.filterMode = mode;

  // The flags follow the mode that is now set, which may differ from the one asked for.
  // autoDescreenIntense is set for all three automatic modes, not only for the one of that name,
  // and autoDescreen only for descreenAndUnsharpMask.
  const EblFilterMode now = frame.filterMode;
  const bool automatic = isAutoDescreening(now);
  frame.inScanFilter = automatic || isManualDescreening(now);
  frame.autoDescreenIntense = automatic;
  frame.autoDescreen = now == descreenAndUnsharpMask;
  // The details below are written for automatic descreening only; with other modes they keep their
  // earlier values.
  if (now == autoDescreenIntense || now == autoDescreen) {
    frame.descreenFlag = now == autoDescreen;
    frame.descreenKeepEdges = 0;
  }
  if (now == autoDescreenKeepText) {
    frame.descreenKeepEdges = frame.descreenKeepText = 1;
    frame.descreenSensitivity = frame.descreenAdaptation = 50;
  }
}

std::vector<SharpeningTableEntry> lookupSharpeningTable(EblFilterMode mode) {
  using enum EblFilterMode;
  // The position gives the strength: autoSharpenLess3 is 10, autoSharpen 40 and autoSharpenMore3
  // 70, so the order here matters. As the only entry, it is taken unchanged by
  // interpolateDeviceSharpening at whatever resolution.
  constexpr std::array byStrength{autoSharpenLess3, autoSharpenLess2, autoSharpenLess, autoSharpen,
                                  autoSharpenMore,  autoSharpenMore2, autoSharpenMore3};
  const auto found = std::ranges::find(byStrength, mode);
  if (found == byStrength.end()) return {};
  return {{.resolution = 0, .radius = 3, .strength = 10 * int(found - byStrength.begin() + 1)}};
}

void interpolateDeviceSharpening(FrameSettings& frame, std::span<const SharpeningTableEntry> table,
                                 double resolutionCorrection) {
  // The entries must be sorted by rising resolution, since the first one that reaches the wanted
  // value is taken as the upper neighbour.
  if (table.empty() || !isAutoSharpening(frame.filterMode)) return;
  const double scale = std::abs(frame.scaleX + frame.scaleY) / 2;
  const double wanted = std::trunc(scale * frame.resolution / 100 * resolutionCorrection);
  const auto above = std::ranges::find_if(
      table, [=](const SharpeningTableEntry& entry) { return entry.resolution >= wanted; });
  const SharpeningTableEntry& upper = above == table.end() ? table.back() : *above;
  // Outside the table both neighbours are the same entry, so its values hold beyond either end
  // instead of being extrapolated.
  const SharpeningTableEntry& lower = above == table.begin() || above == table.end() ? upper : *(above - 1);

  const int distance = upper.resolution - lower.resolution;
  // The share of the lower entry. For 375 between 300 and 600 it is 225 / 300 = 0.75, so strengths
  // of 40 and 60 give 45. A distance of 0 would divide by zero and takes the upper entry alone.
  const double share = distance > 0 ? (upper.resolution - wanted) / distance : 0;
  const auto between = [&](int SharpeningTableEntry::*value) {
    return share * lower.*value + (1 - share) * upper.*value;
  };
  const double radius = between(&SharpeningTableEntry::radius);
  frame.usmRadiusClass = radius < 4 ? 0 : radius < 6 ? 1 : 2;
  frame.usmStrength = std::int16_t(between(&SharpeningTableEntry::strength) + 0.5);
}

void chooseDescreenScanResolution(FrameSettings& frame, std::span<const int> resolutions, bool steps) {
  // The resolution that gives the scaled size without any scaling, plus 0.5 for rounding: 350 at
  // 200 percent gives 700.5.
  const double wanted = double(frame.scaleX) / 100 * frame.resolution + 0.5;
  int resolution = 600;
  if (int(wanted) > resolution) {
    // Limited to what the 16-bit field below can hold. With steps, 700.5 goes up to 800; above
    // 1600 there is no step left and the value itself stays.
    resolution = int(std::min(wanted, 32767.0));
    const std::array usual = {800, 1200, 1600};
    const auto next = std::ranges::find_if(usual, [=](int step) { return step >= wanted; });
    if (steps && next != usual.end()) resolution = *next;
  } else if (frame.descreenKeepEdges && wanted <= 450.5) {
    // Keeping edges allows less than the usual 600 for small output, provided that the device
    // offers 450 or more; the first such entry is taken.
    const auto fine = std::ranges::find_if(resolutions, [](int offered) { return offered >= 450; });
    if (fine != resolutions.end()) resolution = *fine;
  }

  frame.resolution = frame.screenRuling = std::int16_t(resolution);
  frame.qualityFactor = 1;
  // The scale is already contained in the wanted resolution and would otherwise count twice.
  frame.scaleX = frame.scaleY = 100;
  frame.descreenValueB =
      frame.descreenFlag == 1 ? (resolution > 798 ? 21 : 17) : (resolution > 999 ? 33 : 25);
}

int parseScreenFrequencyText(std::string_view text) {
  // Only the last pair of parentheses counts, so the text before it may contain others. 0 means
  // that no frequency was found.
  const std::size_t open = text.rfind('('), close = text.rfind(')');
  if (open == text.npos || close == text.npos || close < open) return 0;
  const std::string_view inside = text.substr(open + 1, close - open - 1);
  double number = 0;
  // from_chars skips no blanks, so the number has to follow the parenthesis directly. The negated
  // comparison below also turns away NaN, which from_chars can read.
  const auto [end, error] = std::from_chars(inside.data(), inside.data() + inside.size(), number);
  if (error != std::errc() || !(number > 0 && number < 10000)) return 0;
  const std::string_view unit(end, std::size_t(inside.data() + inside.size() - end));
  if (unit.ends_with("lpi") || unit.ends_with("dpi")) return int(number);
  // From centimetres to inches, rounded: "(60 lpcm)" gives 152.4 and thus 152.
  if (unit.ends_with("lpcm") || unit.ends_with("dpcm")) return int(number * 2.54 + 0.5);
  return 0;
}

int clampScreenFrequency(int frequency, const ScreenFrequencyRange& range) {
  const double longSide = std::max(range.width, range.height);
  if (range.resolutions.empty() || longSide <= 0) return frequency;
  // Goes down from the last resolution until the long side stays below 32000 pixels. With a long
  // side of 10 the bound is 3200, so 4800 is passed over and 1200 accepted. The first entry is
  // taken even if it is too high.
  std::size_t finest = range.resolutions.size() - 1;
  while (finest > 0 && range.resolutions[finest] >= std::floor(32000 / longSide)) --finest;
  const int highest =
      std::min(range.resolutions[finest] / 2, range.pictureResolution * range.highestScale / 200);
  // Rounded up, so that the limit isn't undercut: 25 percent of 150 gives 38, not 37.
  const int lowest = (range.lowestScale * range.resolutions.front() + 99) / 100;
  // The lower limit is applied last and wins if the two cross, a case that std::clamp doesn't
  // allow.
  return std::max(std::min(frequency, highest), lowest);
}

int setScreenFrequency(FrameSettings& frame, double linesPerInch) {
  // 150 lines at a resolution of 600 give 0.25 / 1.25 = 0.2. An unset resolution yields 1, which
  // leads to the fallback in the next line just as too high a frequency does.
  const double relative = frame.resolution > 0 ? linesPerInch / frame.resolution / 1.25 : 1;
  frame.detectedScreen = relative < 1 ? relative : double(0.8f);
  return int(linesPerInch);
}
