/*
 * Finds rows of evenly spaced light holes in a picture and tells where a hole of such a row lies.
 * A reduced lightness plane is cut at many levels, and light areas shaped like a hole become
 * spots. Two spots a pitch apart start a row, which is then extended both ways; only an accepted
 * row marks its spots as taken. Rows under construction point into the list of spots, so that list
 * must not change its size meanwhile.
 */
#include "autodetect/finder/strips/hole_rows.h"

#include <algorithm>
#include <optional>

#include "autodetect/finder/edge_lines.h"
#include "autodetect/finder/pixel_runs.h"
#include "autodetect/finder/point_spread.h"
#include "autodetect/finder/turned_box.h"
#include "imaging/parallel_rows.h"

namespace {

constexpr int holePlaneSide = 1100;
/// Neither the light nor the base is known, so the picture is cut at many levels.
constexpr int lowestCut = 56, cutStep = 9, cutCount = 22;
constexpr double fewestHolePixels = 12;
/// A hole measures 2.8 by 2 mm, and has round corners.
constexpr double roundestHole = 1.12, longestHole = 1.9, emptiestHole = 0.95;
/// The pitch of 4.75 mm, in roots of a hole's area.
constexpr double narrowestPitch = 1.65, widestPitch = 2.7;
constexpr double likeSize = 1.3, pitchTolerance = 0.17;
constexpr int mostMissingHoles = 3;
constexpr std::size_t fewestHoles = 4, mostSpots = 2000;
/// So many holes on either side tell the place of one.
constexpr double holesThatCount = 7;

/// A light area that may be a hole.
struct Spot {
  DoublePoint centre, longAxis;
  double size = 0;  ///< The root of its area.
  bool isTaken = false;
};

std::vector<Spot> spotsAbove(const LightnessPlane& plane, float cut) {
  Image<std::uint8_t> mask(plane.height, plane.width, 1);
  for (int y = 0; y < plane.height; ++y) {
    std::ranges::transform(std::span(plane.values).subspan(std::size_t(y) * plane.width, plane.width),
                           mask.view().row(y).begin(), [cut](float value) { return value > cut; });
  }
  const std::vector<PixelRun> runs = connectedRuns(mask);
  std::vector<PointSpread> areas(runs.size());
  // `last` lies just behind the run: 3 to 7 is 4 pixels with their centre at 5. An area gathers
  // under the index of its root; the other entries stay empty and are dropped for their size.
  for (const auto& [y, first, last, root] : runs)
    areas[root].addRow({(first + last) / 2.0, y + 0.5}, last - first);

  std::vector<Spot> spots;
  for (const PointSpread& area : areas) {
    if (area.count() < fewestHolePixels) continue;
    const auto [longer, shorter] = area.sides();
    // An area of 14 by 10 has a ratio of 1.4, and passes if it has more than 133 pixels.
    if (longer > roundestHole * shorter && longer < longestHole * shorter &&
        area.count() > emptiestHole * longer * shorter)
      spots.push_back({area.centre(), area.longAxis(), std::sqrt(area.count())});
  }
  return spots;
}

/// A hole shows at several cuts; the middle one is nearest to its true size.
std::vector<Spot> findSpots(const LightnessPlane& plane) {
  std::vector<std::vector<Spot>> byCut(cutCount);
  // The cuts go from 56 to 245. Each fills its own list, so the threads share nothing that they
  // write.
  parallelRows(cutCount, [&](int cut) { byCut[cut] = spotsAbove(plane, float(lowestCut + cut * cutStep)); });
  std::vector<std::vector<Spot>> stacks;
  for (auto spots = byCut.rbegin(); spots != byCut.rend(); ++spots) {
    for (const Spot& spot : *spots) {
      const auto same = std::ranges::find_if(stacks, [&](const std::vector<Spot>& stack) {
        const DoublePoint apart = stack.back().centre - spot.centre;
        // The centres may be up to a third of the spot's size apart.
        return 9 * dot(apart, apart) < spot.size * spot.size;
      });
      if (same != stacks.end()) {
        same->push_back(spot);
      } else if (stacks.size() < mostSpots) {
        // The limit bounds the search through pairs later on. Stacks that exist already still
        // grow.
        stacks.push_back({spot});
      }
    }
  }
  // Spots seen at the most cuts come first, and so get to start rows before doubtful ones.
  std::ranges::stable_sort(stacks, std::greater(), [](const auto& stack) { return stack.size(); });
  std::vector<Spot> spots;
  for (const std::vector<Spot>& stack : stacks) spots.push_back(stack[stack.size() / 2]);
  return spots;
}

// Sizes are roots, so the areas may differ by a factor of up to 1.69.
bool areAlike(const Spot& a, const Spot& b) {
  return a.size < likeSize * b.size && b.size < likeSize * a.size;
}

// A hole of 2.8 by 2 mm has a size of 2.37 mm, which makes the pitch about 2 sizes. The step must
// also run across the long axis, at 66 degrees or more. A spot is never its own neighbour, as a
// step of 0 is too short.
bool areNeighbours(const Spot& a, const Spot& b) {
  constexpr double mostSlant = 0.4;
  const DoublePoint step = b.centre - a.centre;
  const double size = (a.size + b.size) / 2, square = dot(step, step) / (size * size);
  return areAlike(a, b) && square > narrowestPitch * narrowestPitch && square < widestPitch * widestPitch &&
         std::abs(dot(step, a.longAxis)) < mostSlant * vectorLength2(step);
}

using NumberedSpots = std::vector<std::pair<int, Spot*>>;

/// Adds the holes that follow behind the last one.
void extendRow(NumberedSpots& row, std::vector<Spot>& spots) {
  // Up to three holes may be missing in a gap. Each hole found starts the count again.
  for (int skip = 1; skip <= mostMissingHoles + 1; ++skip) {
    const auto [number, last] = row.back();
    // The step is averaged over up to six holes, so it follows a slight bend yet isn't thrown off
    // by one inexact centre.
    const auto [earlierNumber, earlier] = row[row.size() - std::min<std::size_t>(row.size(), 6)];
    const DoublePoint step = 1.0 / (number - earlierNumber) * (last->centre - earlier->centre);
    const auto next = std::ranges::find_if(spots, [&, last = last](const Spot& spot) {
      const DoublePoint off = spot.centre - (last->centre + skip * step);
      return dot(off, off) < pitchTolerance * pitchTolerance * dot(step, step) && !spot.isTaken &&
             areAlike(spot, *last);
    });
    if (next == spots.end()) continue;
    row.emplace_back(number + skip, &*next);
    skip = 0;
  }
}

// The row grows beyond `second`, is turned round, and then grows beyond `first`. Turning numbers
// 0, 1, 2, 4 gives 0, 2, 3, 4, so gaps are kept and the numbers rise from 0 again.
std::optional<HoleRow> rowThrough(Spot& first, Spot& second, std::vector<Spot>& spots, int scale) {
  NumberedSpots found{{0, &first}, {1, &second}};
  extendRow(found, spots);
  std::ranges::reverse(found);
  for (const int last = found.front().first; auto& [number, spot] : found) number = last - number;
  extendRow(found, spots);
  // Two thirds of the places must be filled: a row numbered 0 to 8 needs 6 holes. A rejected row
  // leaves its spots free for other pairs.
  if (found.size() < fewestHoles || 3 * std::ssize(found) < 2 * (found.back().first + 1)) return std::nullopt;
  HoleRow row;
  for (const auto& [number, spot] : found) {
    spot->isTaken = true;
    row.holes.push_back({number, scale * spot->centre});
  }
  return row;
}

}  // namespace

/// Lays a straight line through the holes nearby.
DoublePoint HoleRow::at(double number) const {
  // Beyond either end the weights stay centred on the end hole; otherwise they would all fade
  // towards 0 far outside.
  const double middle = std::clamp(number, 0.0, double(lastNumber()));
  double weights = 0, offsets = 0, squares = 0;
  DoublePoint places{}, moments{};
  for (const Hole& hole : holes) {
    const double weight = std::exp(-std::pow((hole.number - middle) / holesThatCount, 2));
    const double offset = hole.number - number;
    weights += weight;
    offsets += weight * offset;
    squares += weight * offset * offset;
    places = places + weight * hole.centre;
    moments = moments + weight * offset * hole.centre;
  }
  // This is the weighted least-squares line at offset 0, which is `number` itself. Holes 0 and 2
  // at x = 10 and 30 put hole 1 at 20. It takes two holes with different numbers, or the divisor
  // is 0.
  return 1 / (weights * squares - offsets * offsets) * (squares * places - offsets * moments);
}

std::vector<HoleRow> findHoleRows(const Bitmap& bitmap) {
  // A longest side of 3300 pixels gives a scale of 4, and so a plane of about 825.
  const int scale = 1 + std::max(bitmap.width(), bitmap.height()) / holePlaneSide;
  if (std::min(bitmap.width(), bitmap.height()) < scale) return {};
  std::vector<Spot> spots = findSpots(LightnessPlane::of(bitmap, bitmap.bounds(), scale));
  std::vector<HoleRow> rows;
  for (Spot& first : spots) {
    for (Spot& second : spots) {
      // `first` may have been taken by a row found earlier in this very loop.
      if (first.isTaken) break;
      if (second.isTaken || !areNeighbours(first, second)) continue;
      if (auto row = rowThrough(first, second, spots, scale)) rows.push_back(std::move(*row));
    }
  }
  std::ranges::stable_sort(rows, std::greater(), [](const HoleRow& row) { return row.holes.size(); });
  return rows;
}
