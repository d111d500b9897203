#include "autodetect/finder/film_strip.h"

#include <algorithm>
#include <optional>

#include "imaging/numbers/ranking.h"

namespace {

// Millimetres.
constexpr double lowestPicture = 22, highestPicture = 25.5;
constexpr double shortestPicture = 35, longestPicture = 36.5, lengthStep = 0.5;
constexpr double smallestPitch = 37, largestPitch = 39, pitchStep = 0.05;
/// So much of a picture may lie outside the slot.
constexpr double overhang = 1.5;

constexpr double widestTurn = degreesToRadians(5);
constexpr std::size_t linesAlongStrip = 8;
/// This share of a picture's height and length surely is neither its edge nor the film's.
constexpr double stripShare = 0.8;
/// Levels by which an even area strays, and by which two of them differ.
constexpr double baseEvenWithin = 3, distinctBy = 12;

/// The band between the pictures' upper and lower edges, over the whole plane.
std::optional<TurnedBox> findLongEdges(const LightnessPlane& plane, double pixelsPerMm) {
  const EdgeLines edges(plane);
  const double step = std::min(degreesToRadians(0.25), 1.0 / plane.width), half = plane.width / 2.0;
  std::optional<TurnedBox> best;
  // Both edges of one picture.
  double bestLength = shortestPicture * pixelsPerMm;
  for (int turn = -int(widestTurn / step); turn * step <= widestTurn; ++turn) {
    const double angle = turn * step, cosine = std::cos(angle);
    const auto bottoms = edges.strongest(EdgeLines::lower, std::tan(angle), linesAlongStrip);
    for (const EdgeLine& top : edges.strongest(EdgeLines::upper, std::tan(angle), linesAlongStrip)) {
      for (const EdgeLine& bottom : bottoms) {
        const double height = (bottom.offset - top.offset) * cosine / pixelsPerMm;
        const double length = top.lengthOnEdges(-half, half) + bottom.lengthOnEdges(-half, half);
        if (height < lowestPicture || height > highestPicture || length <= bestLength) continue;
        bestLength = length;
        best = {
            {half, plane.height / 2.0}, angle, {-half, top.offset * cosine, half, bottom.offset * cosine}};
      }
    }
  }
  return best;
}

struct StripLightness {
  double mean = 0, deviation = 0;
};

/// The lightness across the band, for each pixel along it.
class StripProfile {
 public:
  StripProfile(const LightnessPlane& plane, const TurnedBox& band) {
    const double margin = band.height() * (1 - stripShare) / 2;
    const int count = int(band.height() * stripShare) + 1;
    const DoublePoint start = band.corners()[0], along = band.axisX(), across = band.axisY();
    for (int x = 0; x < plane.width; ++x) {
      Sums& column = upTo_.emplace_back(upTo_.back());
      for (int y = 0; y < count; ++y) {
        const DoublePoint place = start + (x + 0.5) * along + (margin + y) * across;
        const double value = plane.at(std::clamp(int(place.x), 0, plane.width - 1),
                                      std::clamp(int(place.y), 0, plane.height - 1));
        column.values += value / count;
        column.squares += value * value / count;
      }
    }
  }

  int length() const { return int(upTo_.size()) - 1; }
  /// Measures the columns between two places, or the nearest one when there is none.
  StripLightness between(double from, double to) const {
    const int first = std::clamp(int(std::lround(from)), 0, length() - 1);
    const int last = std::clamp(int(std::lround(to)), first + 1, length());
    const double mean = (upTo_[last].values - upTo_[first].values) / (last - first);
    const double square = (upTo_[last].squares - upTo_[first].squares) / (last - first);
    return {mean, std::sqrt(std::max(square - mean * mean, 0.0))};
  }

  /// The same by medians of the columns, which dust doesn't move.
  StripLightness typical(double from, double to) const {
    std::vector<double> means, deviations;
    for (double x = from; x < to; ++x) means.push_back(between(x, x + 1).mean);
    const double mean = median(means);
    for (double x = from; x < to; ++x) {
      const StripLightness column = between(x, x + 1);
      deviations.push_back(std::hypot(column.deviation, column.mean - mean));
    }
    return {mean, median(deviations)};
  }

 private:
  struct Sums {
    double values = 0, squares = 0;
  };
  std::vector<Sums> upTo_{1};
};

/// Pixels along the band.
struct Spacing {
  double first = 0;  ///< where a picture begins, at most one pitch before the band
  double pitch = 0, length = 0;
};

/// 1 where the lightness changes most, also at a faint edge: the film's end must not outweigh the pictures.
std::vector<double> stepsAlong(const StripProfile& profile) {
  const auto change = [&](int x) {
    return std::abs(profile.between(x, x + 1).mean - profile.between(x - 1, x).mean);
  };
  std::vector<double> steps;
  for (int x = 0; x <= profile.length(); ++x)
    steps.push_back(change(x) / std::max({change(x - 1), change(x), change(x + 1), baseEvenWithin}));
  return steps;
}

/// Finds the spacing whose gaps are even and begin and end with a step.
Spacing findSpacing(const StripProfile& profile, double pixelsPerMm) {
  const std::vector<double> steps = stepsAlong(profile);
  std::vector<double> unrest;
  for (int x = 0; x < profile.length(); ++x)
    unrest.push_back(std::min(profile.between(x, x + 1).deviation / distinctBy, 1.0));
  const auto at = [&](const std::vector<double>& values, double place) {
    const auto nearest = std::size_t(std::max(place, 0.0) + 0.5);
    return place >= 0 && nearest < values.size() ? values[nearest] : 0;
  };
  const auto scoreOf = [&](const Spacing& spacing) {
    double score = 0;
    for (double start = spacing.first; start < profile.length(); start += spacing.pitch) {
      const double end = start + spacing.length, next = start + spacing.pitch;
      score += at(steps, end) + at(steps, next) - 2 * at(unrest, (end + next - 1) / 2);
    }
    return score;
  };
  Spacing best{0, largestPitch * pixelsPerMm, shortestPicture * pixelsPerMm};
  double bestScore = scoreOf(best);
  for (double length = shortestPicture; length <= longestPicture; length += lengthStep) {
    for (double pitch = smallestPitch; pitch <= largestPitch; pitch += pitchStep) {
      for (Spacing spacing{-pitch * pixelsPerMm, pitch * pixelsPerMm, length * pixelsPerMm};
           spacing.first < 0; spacing.first += 0.5) {
        const double score = scoreOf(spacing);
        if (score > bestScore) bestScore = score, best = spacing;
      }
    }
  }
  return best;
}

/// The place of one picture.
struct Cell {
  double start;
  StripLightness inside, gapBefore, gapAfter;
};

std::vector<Cell> cellsOf(const StripProfile& profile, const Spacing& spacing, double pixelsPerMm) {
  const double slack = overhang * pixelsPerMm, margin = spacing.length * (1 - stripShare) / 2;
  const double gap = spacing.pitch - spacing.length;
  const auto gapAt = [&](double from) { return profile.between(from + gap / 4, from + gap / 2); };
  std::vector<Cell> cells;
  for (double start = spacing.first; start + spacing.length <= profile.length() + slack;
       start += spacing.pitch) {
    const double end = start + spacing.length;
    if (start >= -slack)
      cells.push_back(
          {start, profile.typical(start + margin, end - margin), gapAt(start - gap * 3 / 4), gapAt(end)});
  }
  return cells;
}

/// An even cell is a picture only where the film's base lies on both sides of it.
std::vector<Cell> cellsWithFilm(std::vector<Cell> cells) {
  const auto isEven = [](const Cell& cell) { return cell.inside.deviation <= baseEvenWithin; };
  std::vector<double> gaps;
  for (const Cell& cell : cells) {
    if (!isEven(cell)) gaps.insert(gaps.end(), {cell.gapBefore.mean, cell.gapAfter.mean});
  }
  if (gaps.empty()) return {};
  const double base = median(gaps);
  const auto isBase = [&](const StripLightness& lightness) {
    return std::abs(lightness.mean - base) < distinctBy;
  };
  std::erase_if(cells, [&](const Cell& cell) {
    return isEven(cell) && !isBase(cell.inside) && !(isBase(cell.gapBefore) && isBase(cell.gapAfter));
  });
  return cells;
}

TurnedBox transposed(const TurnedBox& box) {
  const auto [left, top, right, bottom] = box.sides;
  return {{box.origin.y, box.origin.x}, -box.angle, {top, left, bottom, right}};
}

}  // namespace

std::vector<TurnedBox> followFilmStrip(const LightnessPlane& plane, double pixelsPerMm) {
  if (plane.height > plane.width) {
    std::vector<TurnedBox> boxes = followFilmStrip(plane.transposed(), pixelsPerMm);
    for (TurnedBox& box : boxes) box = transposed(box);
    return boxes;
  }
  const auto band = findLongEdges(plane, pixelsPerMm);
  if (!band) return {};
  const StripProfile profile(plane, *band);
  const Spacing spacing = findSpacing(profile, pixelsPerMm);
  std::vector<TurnedBox> boxes;
  for (const Cell& cell : cellsWithFilm(cellsOf(profile, spacing, pixelsPerMm))) {
    TurnedBox& box = boxes.emplace_back(*band);
    box.sides[TurnedBox::left] += cell.start;
    box.sides[TurnedBox::right] = box.sides[TurnedBox::left] + spacing.length;
  }
  return boxes;
}
