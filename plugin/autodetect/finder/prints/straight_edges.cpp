#include "autodetect/finder/prints/straight_edges.h"

#include <algorithm>
#include <optional>

#include "autodetect/finder/point_spread.h"
#include "autodetect/finder/turned_box.h"
#include "imaging/parallel_rows.h"

namespace {

/// The colour must change by so many levels across an edge.
constexpr float faintestChange = 4.5F;
/// A pixel belongs to a line when it is so near, and its own direction differs by at most 20 degrees.
constexpr double nearLine = 1.0, alignedCosine = 0.94;
/// An edge is followed across gaps of so many pixels.
constexpr int longestGap = 2;
/// A striped page must not crowd out the edges in other directions.
constexpr int mostEdges = 260, mostParallelEdges = 56;
constexpr double parallelSine = 0.03;
constexpr double supportOfBorder = 0.72;

/// A pixel at which the colour changes more than at its neighbours across the edge.
struct EdgePixel {
  float x = 0, y = 0;              ///< It is given to a fraction of a pixel.
  float acrossX = 0, acrossY = 0;  ///< Both are 0 where there is no edge.
  float change = 0;
};

class EdgeMap {
 public:
  explicit EdgeMap(const Bitmap& bitmap)
      : width(bitmap.width()), height(bitmap.height()), pixels_(std::size_t(width) * height) {
    std::vector<EdgePixel> slopes(pixels_.size());
    parallelRows(height - 2, [&](int row) {
      for (int x = 1; x < width - 1; ++x) slopes[indexOf(x, row + 1)] = slopeAt(bitmap, x, row + 1);
    });
    parallelRows(height - 2, [&](int row) {
      for (int x = 1; x < width - 1; ++x) keepIfSteepest(slopes, x, row + 1);
    });
  }

  std::size_t indexOf(int x, int y) const { return std::size_t(y) * width + x; }
  const std::vector<EdgePixel>& pixels() const { return pixels_; }

  /// Gives the index of an edge pixel that lies on the line at this place.
  std::optional<std::size_t> onLine(DoublePoint place, DoublePoint direction) const {
    const DoublePoint across = crosswise(direction);
    for (const double shift : {0.0, -0.9, 0.9}) {
      const auto [x, y] = place + shift * across;
      if (x < 0 || y < 0 || x >= width || y >= height) continue;
      const std::size_t index = indexOf(int(x), int(y));
      const EdgePixel& pixel = pixels_[index];
      if (std::abs(dot({pixel.acrossX, pixel.acrossY}, across)) >= alignedCosine &&
          std::abs(dot(DoublePoint{pixel.x, pixel.y} - place, across)) <= nearLine)
        return index;
    }
    return std::nullopt;
  }

  const int width, height;

 private:
  /// Takes the channel that changes most.
  static EdgePixel slopeAt(const Bitmap& bitmap, int x, int y) {
    const std::ptrdiff_t right = bitmap.bytesPerPixel(), down = bitmap.rowBytes();
    int bestX = 0, bestY = 0;
    for (int channel = 0; channel < 3; ++channel) {
      const std::uint8_t* p = bitmap.data() + y * down + x * right + channel;
      const int falling = p[down + right] - p[-down - right], rising = p[right - down] - p[down - right];
      const int dx = falling + rising + 2 * (p[right] - p[-right]);
      const int dy = falling - rising + 2 * (p[down] - p[-down]);
      if (dx * dx + dy * dy > bestX * bestX + bestY * bestY) bestX = dx, bestY = dy;
    }
    const float length = std::sqrt(float(bestX * bestX + bestY * bestY)) + 1e-6F;
    return {float(x) + 0.5F, float(y) + 0.5F, float(bestX) / length, float(bestY) / length, length / 4};
  }

  void keepIfSteepest(const std::vector<EdgePixel>& slopes, int x, int y) {
    EdgePixel pixel = slopes[indexOf(x, y)];
    if (pixel.change < faintestChange) return;
    const int dx = std::abs(pixel.acrossX) > std::abs(pixel.acrossY), dy = 1 - dx;
    const float before = slopes[indexOf(x - dx, y - dy)].change,
                behind = slopes[indexOf(x + dx, y + dy)].change;
    if (before >= pixel.change || behind > pixel.change) return;
    (dx ? pixel.x : pixel.y) += (behind - before) / (2 * (2 * pixel.change - before - behind));
    pixels_[indexOf(x, y)] = pixel;
  }

  std::vector<EdgePixel> pixels_;
};

struct Segment {
  DoublePoint centre, direction;
  double length = 0;
  double weight = 0;  ///< It grows with the length and, more slowly, with the change of colour.
};

/// Walks both ways from a pixel, and corrects the direction by what it has met so far.
Segment followEdge(const EdgeMap& map, const EdgePixel& seed, std::vector<bool>& isWalked) {
  constexpr double enoughToSteer = 6;
  PointSpread met;
  double weight = 0;
  met.add({seed.x, seed.y});
  DoublePoint direction = crosswise({seed.acrossX, seed.acrossY});
  for (int way = 0; way < 2; ++way, direction = -1 * direction) {
    DoublePoint place{seed.x, seed.y};
    for (int gap = 0; gap <= longestGap; ++gap) {
      place = met.centre() + (dot(place - met.centre(), direction) + 1) * direction;
      const auto index = map.onLine(place, direction);
      if (!index) continue;
      gap = -1;
      isWalked[*index] = true;
      met.add({map.pixels()[*index].x, map.pixels()[*index].y});
      weight += std::sqrt(map.pixels()[*index].change);
      if (met.count() < enoughToSteer) continue;
      const DoublePoint axis = met.longAxis();
      direction = dot(axis, direction) < 0 ? -1 * axis : axis;
    }
  }
  return {met.centre(), direction, met.count(), weight};
}

/// The weightiest come first. A segment on the line of a weightier one is left out.
std::vector<Segment> findSegments(const EdgeMap& map, double shortest) {
  std::vector<bool> isWalked(map.pixels().size());
  std::vector<Segment> all, kept;
  for (std::size_t index = 0; index < isWalked.size(); ++index) {
    if (map.pixels()[index].change == 0 || isWalked[index]) continue;
    const Segment segment = followEdge(map, map.pixels()[index], isWalked);
    if (segment.length >= shortest) all.push_back(segment);
  }
  std::ranges::stable_sort(all, std::greater(), &Segment::weight);
  for (const Segment& segment : all) {
    const auto carriesIt = [&](const Segment& earlier) {
      const DoublePoint across = crosswise(earlier.direction);
      return std::abs(dot(segment.centre - earlier.centre, across)) +
                 std::abs(dot(segment.direction, across)) * segment.length / 2 <
             0.7 * nearLine;
    };
    const auto isParallel = [&](const Segment& earlier) {
      return std::abs(dot(segment.direction, crosswise(earlier.direction))) < parallelSine;
    };
    if (std::ranges::none_of(kept, carriesIt) && std::ranges::count_if(kept, isParallel) < mostParallelEdges)
      kept.push_back(segment);
    if (std::ssize(kept) == mostEdges) break;
  }
  return kept;
}

StraightEdge edgeAlong(const EdgeMap& map, const Segment& segment) {
  const double reach = std::hypot(map.width, map.height) / 2;
  const DoublePoint middle{map.width / 2.0, map.height / 2.0};
  const double start = dot(middle - segment.centre, segment.direction) - reach;
  StraightEdge edge{segment.centre + start * segment.direction, segment.direction, false, {0}};
  for (int place = 0; place < 2 * reach; ++place) {
    const bool isOnEdge =
        map.onLine(edge.origin + (place + 0.5) * edge.direction, edge.direction).has_value();
    edge.lengthOnEdge.push_back(edge.lengthOnEdge.back() + float(isOnEdge));
  }
  return edge;
}

}  // namespace

double StraightEdge::support(DoublePoint from, DoublePoint to) const {
  if (isBorder) return supportOfBorder;
  const auto upTo = [&](double place) {
    return lengthOnEdge[std::size_t(std::clamp(place + 0.5, 0.0, double(lengthOnEdge.size() - 1)))];
  };
  const double start = dot(from - origin, direction), end = dot(to - origin, direction);
  return std::min(std::abs(upTo(end) - upTo(start)) / std::max(std::abs(end - start), 1.0), 1.0);
}

std::vector<StraightEdge> findStraightEdges(const Bitmap& bitmap, double shortest) {
  if (std::min(bitmap.width(), bitmap.height()) < 3) return {};
  const EdgeMap map(bitmap);
  const std::vector<Segment> segments = findSegments(map, shortest);
  std::vector<StraightEdge> edges(segments.size());
  parallelRows(int(edges.size()), [&](int index) { edges[index] = edgeAlong(map, segments[index]); });
  for (const DoublePoint corner : {DoublePoint{}, {double(bitmap.width()), double(bitmap.height())}}) {
    edges.push_back({corner, {1, 0}, true});
    edges.push_back({corner, {0, 1}, true});
  }
  return edges;
}
