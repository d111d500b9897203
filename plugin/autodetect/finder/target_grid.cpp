#include "autodetect/finder/target_grid.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "autodetect/finder/side_probes.h"
#include "imaging/parallel_rows.h"

// The patches' edges repeat along both axes, which gives a lattice without ends. The colours of its cells
// then say where on it the target begins, and which way up it lies.

namespace {

/// Levels; a stronger edge counts no more, so that a few don't outweigh the many.
constexpr float strongestEdge = 30;
constexpr int probesAcross = 96;
/// The area is so many cells wide or high, whatever margin the target has.
constexpr double fewestCells = 7, mostCells = 36;
constexpr double smallestPatchPitch = 4, patchPitchStep = 1.001, phaseStep = 0.5;
/// Cells around the area that may still belong to the target.
constexpr int spareCells = 10;
/// Levels by which neighbouring patches differ at least, on average.
constexpr double faintestPatches = 8;
/// Levels from one grey step to the next.
constexpr float smallestGreyStep = 1;
constexpr int greyRows = 2;
constexpr double widestGridTurn = 12, gridTurnStep = 0.25;  // degrees

/// Tells how strong the edges across one of the area's axes are, for each pixel along it.
std::vector<float> edgeProfile(const Bitmap& preview, const TurnedBox& area, bool alongX) {
  const DoublePoint start = area.corners()[0], along = alongX ? area.axisX() : area.axisY();
  const DoublePoint across = alongX ? area.height() * area.axisY() : area.width() * area.axisX();
  std::vector<float> profile(std::size_t(alongX ? area.width() : area.height()) + 1);
  parallelRows(int(profile.size()), [&](int place) {
    for (int probe = 0; probe < probesAcross; ++probe) {
      const DoublePoint point = start + place * along + (probe + 0.5) / probesAcross * across;
      const auto before = colorBetweenPixels(preview, point - along),
                 after = colorBetweenPixels(preview, point + along);
      if (before && after) profile[place] += std::min(colorDifference(*before, *after), strongestEdge);
    }
  });
  return profile;
}

/// Lines at `phase` and every `pitch` from there, in pixels from the area's side.
struct Comb {
  double phase = 0, pitch = 0;
};

std::optional<Comb> strongestComb(const std::vector<float>& profile) {
  const double length = double(profile.size()) - 1;
  const auto at = [&](double place) { return profile[std::size_t(place + 0.5)]; };
  std::optional<Comb> best;
  double bestScore = 0;
  for (double pitch = std::max(length / mostCells, smallestPatchPitch); pitch < length / fewestCells;
       pitch *= patchPitchStep) {
    for (double phase = 0; phase < pitch; phase += phaseStep) {
      // The cells' middles count against it and the root keeps half the pitch behind, which has every edge
      // too.
      double sum = 0;
      for (double line = phase; line + pitch / 2 < length; line += pitch)
        sum += at(line) - at(line + pitch / 2);
      const double score = sum * std::sqrt(pitch);
      if (score > bestScore) bestScore = score, best = Comb{phase, pitch};
    }
  }
  return best;
}

/// The cells between the lines of two combs, in the area and around it.
class Lattice {
 public:
  Lattice(const Bitmap& preview, const TurnedBox& area, Comb x, Comb y)
      : stepX_(x.pitch * area.axisX()),
        stepY_(y.pitch * area.axisY()),
        start_(area.corners()[0] + x.phase * area.axisX() + y.phase * area.axisY() -
               spareCells * (stepX_ + stepY_)),
        cells_{0, 0, int(area.width() / x.pitch) + 2 * spareCells,
               int(area.height() / y.pitch) + 2 * spareCells} {
    for (int row = 0; row < cells_.bottom; ++row) {
      for (int column = 0; column < cells_.right; ++column) colors_.push_back(measure(preview, column, row));
    }
  }

  const Rect& cells() const { return cells_; }
  DoublePoint toPixels(DoublePoint place) const { return start_ + place.x * stepX_ + place.y * stepY_; }
  std::optional<ProbedColor> color(Point cell) const {
    return pointInRect(cells_, cell) ? colors_[cell.y * cells_.right + cell.x] : std::nullopt;
  }

 private:
  /// The median of nine places, which a printed letter doesn't move.
  std::optional<ProbedColor> measure(const Bitmap& preview, int column, int row) const {
    std::vector<ProbedColor> colors;
    for (const double y : {0.3, 0.5, 0.7}) {
      for (const double x : {0.3, 0.5, 0.7}) {
        if (const auto color = colorBetweenPixels(preview, toPixels({column + x, row + y})))
          colors.push_back(*color);
      }
    }
    if (colors.empty()) return std::nullopt;
    std::ranges::sort(colors, {}, [](const ProbedColor& color) { return color[0] + color[1] + color[2]; });
    return colors[colors.size() / 2];
  }

  DoublePoint stepX_, stepY_, start_;
  Rect cells_;
  std::vector<std::optional<ProbedColor>> colors_;
};

/// Where the target's first cell lies on the lattice, and which way its columns and rows go on.
struct Placement {
  Point first, nextColumn, nextRow;

  Point cell(int column, int row) const {
    return {first.x + column * nextColumn.x + row * nextRow.x,
            first.y + column * nextColumn.y + row * nextRow.y};
  }
  DoublePoint corner(double column, double row) const {
    return {first.x + 0.5 + (column - 0.5) * nextColumn.x + (row - 0.5) * nextRow.x,
            first.y + 0.5 + (column - 0.5) * nextColumn.y + (row - 0.5) * nextRow.y};
  }
};

/// Patches differ from their neighbours and the border doesn't; in levels for each pair.
double patchScore(const Lattice& lattice, const Placement& placement, TargetGrid grid) {
  const Rect cells{0, 0, grid.columns, grid.rows - (grid.hasBorder ? greyRows : 0)};
  const Rect patches = grid.hasBorder ? insetRect(cells, 1, 1) : cells;
  double sum = 0, pairs = 0;
  for (int row = 0; row < cells.bottom; ++row) {
    for (int column = 0; column < cells.right; ++column) {
      for (const Point next : {Point{column + 1, row}, Point{column, row + 1}}) {
        if (!pointInRect(cells, next)) continue;
        ++pairs;
        const auto a = lattice.color(placement.cell(column, row)),
                   b = lattice.color(placement.cell(next.x, next.y));
        const bool hasPatch = pointInRect(patches, {column, row}) || pointInRect(patches, next);
        if (a && b) sum += (hasPatch ? 1 : -1) * std::min(colorDifference(*a, *b), strongestEdge);
      }
    }
  }
  return sum / pairs;
}

/// The share of the grey steps that are darker than the one before them, less those that are lighter.
double greyScaleScore(const Lattice& lattice, const Placement& placement, TargetGrid grid) {
  double sum = 0;
  for (int row = grid.rows - greyRows; row < grid.rows; ++row) {
    for (int column = 1; column < grid.columns; ++column) {
      const auto a = lattice.color(placement.cell(column - 1, row)),
                 b = lattice.color(placement.cell(column, row));
      if (a && b) sum += std::clamp(((*a)[1] - (*b)[1]) / smallestGreyStep, -1.0F, 1.0F);
    }
  }
  return sum / (greyRows * (grid.columns - 1));
}

/// Upright and on its side; with a border also on its head and mirrored, which only that can tell apart.
std::vector<Placement> waysToLie(TargetGrid grid) {
  if (!grid.hasBorder) return {{{}, {1, 0}, {0, 1}}, {{}, {0, 1}, {-1, 0}}};
  std::vector<Placement> ways;
  for (const int columns : {1, -1}) {
    for (const int rows : {1, -1})
      ways.insert(ways.end(), {{{}, {columns, 0}, {0, rows}}, {{}, {0, columns}, {rows, 0}}});
  }
  return ways;
}

std::optional<Placement> bestPlacement(const Lattice& lattice, TargetGrid grid) {
  std::optional<Placement> best;
  double bestScore = 0;
  for (Placement placement : waysToLie(grid)) {
    for (int cell = 0; cell < lattice.cells().right * lattice.cells().bottom; ++cell) {
      placement.first = {cell % lattice.cells().right, cell / lattice.cells().right};
      if (!pointInRect(lattice.cells(), placement.cell(grid.columns - 1, grid.rows - 1))) continue;
      double score = patchScore(lattice, placement, grid);
      if (score < faintestPatches) continue;
      if (grid.hasBorder) score += faintestPatches * greyScaleScore(lattice, placement, grid);
      if (score > bestScore) bestScore = score, best = placement;
    }
  }
  return best;
}

std::optional<Quad> fitGridAround(const Bitmap& preview, const TurnedBox& area, TargetGrid grid) {
  const auto x = strongestComb(edgeProfile(preview, area, true)),
             y = strongestComb(edgeProfile(preview, area, false));
  if (!x || !y) return std::nullopt;
  const Lattice lattice(preview, area, *x, *y);
  const auto placement = bestPlacement(lattice, grid);
  if (!placement) return std::nullopt;
  Quad corners = quadFromRect({0, 0, double(grid.columns), double(grid.rows)});
  for (DoublePoint& corner : corners) corner = lattice.toPixels(placement->corner(corner.x, corner.y));
  return corners;
}

}  // namespace

std::optional<Quad> fitTargetGrid(const Bitmap& preview, const TurnedBox& area, TargetGrid grid) {
  const auto rough = fitGridAround(preview, area, grid);
  if (!rough) return std::nullopt;
  // Grey patches may have cut the area short; all edges together give a truer pitch.
  return fitGridAround(preview, boxAround(*rough, area.angle), grid).value_or(*rough);
}

TurnedBox turnedLikeItsEdges(const Bitmap& preview, const TurnedBox& area) {
  const double width = area.width() / 2, height = area.height() / 2;
  TurnedBox best = area;
  double bestScore = 0;
  const auto tryTurns = [&](double from, double to, double step) {
    for (double turn = from; turn <= to; turn += step) {
      const TurnedBox turned{area.centre(), turn, {-width, -height, width, height}};
      const std::vector<float> profile = edgeProfile(preview, turned, true);
      const double score = std::inner_product(profile.begin(), profile.end(), profile.begin(), 0.0);
      if (score > bestScore) bestScore = score, best = turned;
    }
  };
  const double fine = degreesToRadians(gridTurnStep), coarse = 4 * fine,
               widest = degreesToRadians(widestGridTurn);
  tryTurns(area.angle - widest, area.angle + widest, coarse);
  tryTurns(best.angle - coarse / 2, best.angle + coarse / 2, fine);
  return best;
}
