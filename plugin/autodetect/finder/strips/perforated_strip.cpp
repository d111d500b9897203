#include "autodetect/finder/strips/perforated_strip.h"

#include <algorithm>
#include <optional>

#include "autodetect/finder/side_probes.h"
#include "autodetect/finder/strips/hole_rows.h"

namespace {

constexpr double pitchesBetweenRows = PerforatedStrip::rowsApart / PerforatedStrip::pitch;
/// A camera that looks at a slant changes the proportions by so much.
constexpr double slantTolerance = 0.09;
/// A row without a partner is believed only with so many holes.
constexpr std::size_t fewestLonelyHoles = 6;
/// A picture takes at least so much of the light that the bare film takes, and at most so much of it seems
/// not to.
constexpr float thinnestFilm = 0.3F;
constexpr double clearestShare = 0.05;

HoleRow reversed(HoleRow row) {
  std::ranges::reverse(row.holes);
  for (const int last = row.holes.front().number; HoleRow::Hole & hole : row.holes)
    hole.number = last - hole.number;
  return row;
}

std::optional<PerforatedStrip> stripBetween(HoleRow upper, HoleRow lower) {
  if (dot(lower.holes.front().centre - upper.holes.front().centre, crosswise(upper.step())) < 0)
    upper = reversed(upper);
  if (dot(upper.step(), lower.step()) < 0) lower = reversed(lower);
  const DoublePoint step = upper.step();
  const double square = dot(step, step);
  if (vectorLength2(lower.step() - step) > slantTolerance * vectorLength2(step)) return std::nullopt;

  // The shorter row's middle is compared with what stands opposite.
  const int middle = lower.lastNumber() / 2;
  const double guess = dot(lower.at(middle) - upper.at(0), step) / square;
  const int opposite = int(std::lround(guess + dot(lower.at(middle) - upper.at(guess), step) / square));
  const double apart = dot(lower.at(middle) - upper.at(opposite), crosswise(step)) / square;
  if (opposite < 0 || opposite > upper.lastNumber() ||
      std::abs(apart / pitchesBetweenRows - 1) > slantTolerance)
    return std::nullopt;

  PerforatedStrip strip;
  const int shift = middle - opposite;
  for (int hole = std::min(0, -shift); hole <= std::max(upper.lastNumber(), lower.lastNumber() - shift);
       ++hole) {
    strip.upper.push_back(upper.at(hole));
    strip.lower.push_back(lower.at(hole + shift));
  }
  return strip;
}

/// Supposes the other row clockwise of this one. It must lie beyond the bitmap, or it would have been found.
std::optional<PerforatedStrip> stripBeside(const HoleRow& row, const Bitmap& bitmap) {
  PerforatedStrip strip;
  std::size_t hidden = 0;
  const DoublePoint inwards = crosswise(row.step());
  for (int hole = 0; hole <= row.lastNumber(); ++hole) {
    strip.upper.push_back(row.at(hole));
    strip.lower.push_back(strip.upper.back() + pitchesBetweenRows * inwards);
    hidden += !colorBetweenPixels(bitmap, strip.lower.back() + 0.4 * inwards);
  }
  if (row.holes.size() < fewestLonelyHoles || 2 * hidden < strip.upper.size()) return std::nullopt;
  return strip;
}

/// Hardly anything between the rows is nearly as light as the holes. That tells film from a house with
/// windows and from a patterned page.
bool isFilm(const PerforatedStrip& strip, const Bitmap& bitmap) {
  int seen = 0, clear = 0;
  for (std::size_t hole = 0; hole + 1 < strip.upper.size(); ++hole) {
    const auto light = lightnessBetweenPixels(bitmap, strip.upper[hole]);
    const auto base = lightnessBetweenPixels(bitmap, 0.5 * (strip.upper[hole] + strip.upper[hole + 1]));
    if (!light || !base) continue;
    for (const double part : {0.0, 0.5}) {
      for (double across = -11; across <= 11; ++across) {
        const auto film = lightnessBetweenPixels(
            bitmap, strip.toPixels((double(hole) + part) * PerforatedStrip::pitch, across));
        seen += film.has_value();
        clear += film && *film > *light - thinnestFilm * (*light - *base);
      }
    }
  }
  return clear < clearestShare * seen;
}

}  // namespace

DoublePoint PerforatedStrip::toPixels(double along, double across) const {
  const auto hole = std::size_t(std::clamp(along / pitch, 0.0, double(upper.size() - 2)));
  const double beyond = along / pitch - double(hole);
  const DoublePoint top = upper[hole] + beyond * (upper[hole + 1] - upper[hole]);
  const DoublePoint bottom = lower[hole] + beyond * (lower[hole + 1] - lower[hole]);
  return top + (0.5 + across / rowsApart) * (bottom - top);
}

std::vector<PerforatedStrip> findPerforatedStrips(const Bitmap& bitmap) {
  const std::vector<HoleRow> rows = findHoleRows(bitmap);
  std::vector<bool> isUsed(rows.size());
  std::vector<PerforatedStrip> strips;
  const auto take = [&](std::optional<PerforatedStrip> strip) {
    if (!strip || !isFilm(*strip, bitmap)) return false;
    strips.push_back(std::move(*strip));
    return true;
  };
  for (std::size_t one = 0; one < rows.size(); ++one) {
    for (std::size_t other = one + 1; other < rows.size() && !isUsed[one]; ++other) {
      if (!isUsed[other] && take(stripBetween(rows[one], rows[other]))) isUsed[one] = isUsed[other] = true;
    }
  }
  for (std::size_t one = 0; one < rows.size(); ++one) {
    if (!isUsed[one] && !take(stripBeside(rows[one], bitmap))) take(stripBeside(reversed(rows[one]), bitmap));
  }
  return strips;
}
