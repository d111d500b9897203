#include "autodetect/finder/prints/edge_rectangles.h"

#include <algorithm>

#include "imaging/parallel_rows.h"

namespace {

/// Prints are cut by hand, too: their sides may be 1.7 degrees off the right angle.
constexpr double mostSkew = 0.03;
/// A neighbour may hide most of a side.
constexpr double leastSupportOfBase = 0.7, leastSupportOfSide = 0.12, leastClearness = 0.2;
constexpr double samePlace = 1.5;
constexpr std::size_t mostCandidates = 1200;

DoublePoint crossing(const StraightEdge& a, const StraightEdge& b) {
  const DoublePoint across = crosswise(b.direction);
  return a.origin + dot(b.origin - a.origin, across) / dot(a.direction, across) * a.direction;
}

/// Adds the rectangles that stand on `base` between two flanks. Of two opposite sides, the clearer is the
/// base.
void closeRectangles(const StraightEdge& base, const StraightEdge& left, const StraightEdge& right,
                     const std::vector<const StraightEdge*>& opposites, double shortestSide,
                     std::vector<PrintCandidate>& found) {
  const DoublePoint a = crossing(base, left), b = crossing(base, right);
  const double width = vectorLength2(b - a), ofBase = base.support(a, b);
  if (width < shortestSide || ofBase < leastSupportOfBase) return;
  for (const StraightEdge* opposite : opposites) {
    const DoublePoint d = crossing(*opposite, left);
    const double height = std::abs(dot(d - a, crosswise(base.direction)));
    if (height < std::max(shortestSide, width / longestPrintShape) || height > width * longestPrintShape)
      continue;
    const double ofLeft = left.support(a, d);
    if (ofLeft < leastSupportOfSide || left.isBorder + right.isBorder + opposite->isBorder > 2) continue;
    const DoublePoint c = crossing(*opposite, right);
    const double ofRight = right.support(b, c), ofOpposite = opposite->support(c, d);
    if (std::min(ofRight, ofOpposite) < leastSupportOfSide || (ofOpposite > ofBase && !opposite->isBorder))
      continue;
    const double clearness = clearnessOf({ofBase, ofRight, ofOpposite, ofLeft});
    if (clearness < leastClearness) continue;
    found.push_back({{}, clearness, {&base, &right, opposite, &left}, {a, b, c, d}});
  }
}

TurnedBox boxOf(const PrintCandidate& candidate) {
  const auto& [a, b, c, d] = candidate.corners;
  const DoublePoint along = candidate.sides[0]->direction;
  return boxAround(std::array{0.5 * (a + b), 0.5 * (b + c), 0.5 * (c + d), 0.5 * (d + a)},
                   std::atan2(along.y, along.x))
      .levelled();
}

/// They have no box yet, since few of them will need one.
std::vector<PrintCandidate> rectanglesOn(const StraightEdge& base, const std::vector<StraightEdge>& edges,
                                         double shortestSide) {
  std::vector<const StraightEdge*> flanks, opposites;
  for (const StraightEdge& edge : edges) {
    if (std::abs(dot(edge.direction, base.direction)) < mostSkew) flanks.push_back(&edge);
    if (std::abs(dot(edge.direction, crosswise(base.direction))) < mostSkew) opposites.push_back(&edge);
  }
  std::vector<PrintCandidate> found;
  for (auto left = flanks.begin(); left != flanks.end(); ++left) {
    for (auto right = left + 1; right != flanks.end(); ++right)
      closeRectangles(base, **left, **right, opposites, shortestSide, found);
  }
  return found;
}

}  // namespace

double clearnessOf(const std::array<double, 4>& shares) {
  return std::pow(shares[0] * shares[1] * shares[2] * shares[3], 0.7);
}

std::vector<PrintCandidate> rectanglesOfEdges(const std::vector<StraightEdge>& edges, double shortestSide) {
  std::vector<std::vector<PrintCandidate>> byBase(edges.size());
  parallelRows(int(edges.size()), [&](int base) {
    if (!edges[base].isBorder) byBase[base] = rectanglesOn(edges[base], edges, shortestSide);
  });
  // On a pattern of lines there are very many.
  std::vector<const PrintCandidate*> all;
  for (const auto& some : byBase) {
    for (const PrintCandidate& candidate : some) all.push_back(&candidate);
  }
  std::ranges::stable_sort(all, std::greater(), &PrintCandidate::clearness);

  std::vector<PrintCandidate> kept;
  std::vector<Quad> taken;
  for (const PrintCandidate* candidate : all) {
    if (kept.size() == mostCandidates) break;
    const TurnedBox box = boxOf(*candidate);
    const Quad corners = box.corners();
    const auto isSame = [&](const Quad& other) {
      return std::ranges::equal(corners, other, [](DoublePoint a, DoublePoint b) {
        return dot(a - b, a - b) < samePlace * samePlace;
      });
    };
    if (std::ranges::any_of(taken, isSame)) continue;
    taken.push_back(corners);
    kept.push_back(*candidate);
    kept.back().box = box;
  }
  return kept;
}
