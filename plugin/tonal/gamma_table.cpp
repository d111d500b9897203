#include "tonal/gamma_table.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

/// Rounded values of i to the power `exponent`, so scaled that the last entry is `top`.
std::vector<std::uint16_t> scaledPowers(int count, double exponent, double top) {
  std::vector<std::uint16_t> table(count);
  const double scale = top / std::pow(count - 1, exponent);
  constexpr int single = 128;
  for (int i = 0; i < std::min(single, count); ++i)
    table[i] = std::uint16_t(scale * std::pow(i, exponent) + 0.5);
  // A call of pow for every entry would take longer than everything else in a tone table. The binomial series
  // around a middle that is never more than its 128th part away is exact after seven terms.
  for (int first = single; first < count;) {
    const int middle = first + first / single;
    const int end = std::min(count, middle + first / single + 1);
    std::array<double, 7> term{scale * std::pow(middle, exponent)};
    for (std::size_t k = 1; k < term.size(); ++k)
      term[k] = term[k - 1] * (exponent - double(k - 1)) / (double(k) * middle);
    for (int i = first; i < end; ++i) {
      const double x = i - middle;
      const double value =
          term[0] +
          x * (term[1] + x * (term[2] + x * (term[3] + x * (term[4] + x * (term[5] + x * term[6])))));
      table[i] = std::uint16_t(value + 0.5);
    }
    first = end;
  }
  return table;
}

}  // namespace

std::vector<std::uint16_t> buildGammaTable(int count, int maximum, double gamma, bool limitSlope) {
  const double exponent = 1 / gamma, top = maximum - 1;
  std::vector<std::uint16_t> table = scaledPowers(count, exponent, top);
  if (gamma < 1.1 || !limitSlope) return table;

  // Up to here the curve is steeper than ten times its exponent.
  const double end = std::pow(10, 1 / (exponent - 1));
  const double slope = 10 * exponent, bend = 10 * end * (1 - exponent);
  for (int i = 1; i < count && i < end * (count - 1); ++i) {
    const double x = double(i) / (count - 1);
    const double value = bend * (1 - std::pow(1 - x / end, 1.5)) + slope * x;
    table[i] = std::uint16_t(top * value + 0.5);
  }
  return table;
}

ToneGamma::ToneGamma(double gamma, bool limitSlope)
    : gamma_(gamma), limitSlope_(limitSlope), table_(buildGammaTable(65536, 65536, gamma, limitSlope)) {}

std::vector<std::uint16_t> ToneGamma::table(int count) const {
  return count == 65536 ? table_ : buildGammaTable(count, count, gamma_, limitSlope_);
}
