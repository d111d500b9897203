/*
 * Reads a target's name from its barcode. The picture is sampled along the strip below the target,
 * the samples become widths of dark bars, and five bars at a time become a symbol. The name is put
 * together from the symbols. A step that doesn't fit ends with nothing instead of a guess.
 */
#include "calibration/barcode.h"

#include <algorithm>
#include <vector>

namespace {

constexpr std::size_t barsOfSymbol = 5, fewestSymbols = 6, mostSymbols = 7;

std::vector<int> barWidths(std::span<const double> lightness) {
  const auto [darkest, lightest] = std::ranges::minmax(lightness);
  std::vector<int> widths;
  bool isInBar = false;
  for (const double value : lightness) {
    // The limit lies halfway between the extremes: 10 and 200 give 105.
    const bool isDark = value <= (darkest + lightest) / 2;
    if (isDark && !isInBar) widths.push_back(0);
    if (isDark) ++widths.back();
    isInBar = isDark;
  }
  return widths;
}

/// Two of a symbol's five bars are wide; `pattern` has a bit for each, the first bar highest.
std::optional<char> symbolOf(int pattern, bool isFirst) {
  constexpr int patterns[] = {6, 17, 9, 24, 5, 20, 12, 3, 18, 10};
  const std::string_view symbols = isFirst ? "RTED" : "0123456789";
  // A pattern that isn't found gets index 10. The first symbol has four choices: pattern 6 is R
  // there, while 5, which means 4 elsewhere, is refused.
  const auto index = std::size_t(std::ranges::find(patterns, pattern) - patterns);
  return index < symbols.size() ? std::optional(symbols[index]) : std::nullopt;
}

/// The third symbol holds two digits of the name: the tens of its year and of its month.
std::string nameOf(const std::string& symbols) {
  // R151101 is stored as R53101: 3 / 2 gives the first 1 of 15, and 3 % 2 the first 1 of 11.
  const int tens = symbols[2] - '0';
  return std::string{symbols[0], char('0' + tens / 2), symbols[1], char('0' + tens % 2)} + symbols.substr(3);
}

}  // namespace

std::optional<std::string> decodeIt8Barcode(std::span<const double> lightness) {
  if (lightness.empty()) return {};
  std::vector<int> widths = barWidths(lightness);
  const auto [narrowest, widest] = std::ranges::minmax(widths);
  // Bars after the 35th are left out; 30 or 35 must remain.
  widths.resize(std::min(widths.size(), mostSymbols * barsOfSymbol));
  if (widths.size() % barsOfSymbol != 0 || widths.size() < fewestSymbols * barsOfSymbol) return {};

  std::string symbols;
  for (std::size_t first = 0; first < widths.size(); first += barsOfSymbol) {
    int pattern = 0;
    // When the extremes are 10 and 30 samples, bars over 20 are wide.
    for (const int width : std::span(widths).subspan(first, barsOfSymbol))
      pattern = pattern * 2 + (2 * width > narrowest + widest ? 1 : 0);
    const auto symbol = symbolOf(pattern, first == 0);
    if (!symbol) return {};
    symbols += *symbol;
  }
  return nameOf(symbols);
}

std::optional<std::string> readIt8Barcode(const TargetPicture& picture, const Quad& target, TargetKind kind) {
  const auto mapping = picture.mappingOf(target);
  if (!mapping) return {};
  const Quad strip = mapUnitPointsToQuad(*mapping, quadFromRect(barcodeStrip));
  const auto samples = picture.samples.view();
  // Four steps to a pixel, so that a turned strip shows the widths of its bars as exactly as a level one.
  const double length = std::min(vectorLength2(strip[1] - strip[0]), 1.0 * (samples.width + samples.rows));
  constexpr int lines = 16, green = 1;
  std::vector<double> lightness(std::size_t(4 * length));
  for (std::size_t step = 0; step < lightness.size(); ++step) {
    const double along = (double(step) + 0.5) / double(lightness.size());
    const DoublePoint top = strip[0] + along * (strip[1] - strip[0]);
    const DoublePoint bottom = strip[3] + along * (strip[2] - strip[3]);
    for (int line = 0; line < lines; ++line) {
      const auto [x, y] = top + (line + 0.5) / lines * (bottom - top);
      // The condition is negated as a whole, so that a coordinate that is no number fails, too.
      if (!(x >= 0 && y >= 0 && x < samples.width && y < samples.rows)) return {};
      const double value = samples.plane(int(y), green)[std::size_t(x)];
      // A sum does as well as a mean, as the limit follows the extremes. The decoder looks for
      // dark bars, so the values of a WMPro target change their sign.
      lightness[step] += kind == TargetKind::wmPro ? -value : value;
    }
  }
  return decodeIt8Barcode(lightness);
}
