#include "retouch/clone/clone_painting.h"

#include <cstdlib>
#include <limits>

#include "imaging/parallel_rows.h"

namespace {

constexpr int largestTextureBrush = 254, rimWidth = 20, textureStep = 3;

/// The places that are compared, from the brush's corner. Those near a corner count for both sides.
std::vector<Point> rimOf(const Rect& target, const Rect& allowed) {
  const int width = rectWidth(target), height = rectHeight(target);
  const int across = std::min(rimWidth, width), down = std::min(rimWidth, height);
  std::vector<Point> places;
  for (const Rect& side : {Rect{0, 0, width, down}, Rect{0, height - down, width, height},
                           Rect{0, 0, across, height}, Rect{width - across, 0, width, height}}) {
    for (int y = side.top; y < side.bottom; y += textureStep) {
      for (int x = side.left; x < side.right; x += textureStep) {
        if (pointInRect(allowed, {target.left + x, target.top + y})) places.push_back({x, y});
      }
    }
  }
  return places;
}

/// Stops counting at `limit`.
int rimDifference(ImageView<const std::uint8_t> picture, const std::vector<Point>& rim, Point a, Point b,
                  int limit) {
  int sum = 0;
  for (auto place = rim.begin(); place != rim.end() && sum < limit; ++place) {
    const std::uint8_t* first = &picture.row(a.y + place->y)[a.x + place->x];
    const std::uint8_t* second = &picture.row(b.y + place->y)[b.x + place->x];
    const auto difference = [&](int channel) {
      return std::abs(first[channel * picture.width] - second[channel * picture.width]);
    };
    sum += difference(0) + difference(1) + difference(2) * difference(2);
  }
  return sum;
}

}  // namespace

std::vector<Point> dabsAlongDrag(Point last, Point now, Point brushSize) {
  constexpr int stepDown = 2;
  const int dx = now.x - last.x, dy = now.y - last.y;
  if (std::abs(dx) <= brushSize.x / 5 && std::abs(dy) <= brushSize.y / 5) return {};
  const bool isAcross = std::abs(dx) > std::abs(dy);
  const int length = std::abs(isAcross ? dx : dy), step = isAcross ? std::max(brushSize.x / 5, 1) : stepDown;
  std::vector<Point> dabs;
  for (int gone = 0; gone < length; gone += step)
    dabs.push_back({last.x + gone * dx / length, last.y + gone * dy / length});
  return dabs;
}

Point findBestTexture(ImageView<const std::uint8_t> picture, const Rect& allowed, const Rect& target,
                      Point source) {
  const int width = rectWidth(target), height = rectHeight(target);
  const Rect corners =
      clipRectTo({source.x - width, source.y - height, source.x + width, source.y + height},
                 {allowed.left, allowed.top, allowed.right - width + 1, allowed.bottom - height + 1});
  if (std::max(width, height) > largestTextureBrush || rectHeight(corners) <= 0) return source;

  struct Candidate {
    Point corner;
    int score = std::numeric_limits<int>::max();
  };
  const std::vector<Point> rim = rimOf(target, allowed);
  std::vector<Candidate> bestOfRows((rectHeight(corners) - 1) / textureStep + 1, {source});
  parallelRows(int(bestOfRows.size()), [&](int row) {
    Candidate& best = bestOfRows[row];
    const int y = corners.top + row * textureStep;
    for (int x = corners.left; x < corners.right; x += textureStep) {
      if (std::abs(x - target.left) <= width / 2 && std::abs(y - target.top) <= height / 2) continue;
      const int score = rimDifference(picture, rim, {target.left, target.top}, {x, y}, best.score);
      if (score < best.score) best = {{x, y}, score};
    }
  });
  return std::ranges::min(bestOfRows, {}, &Candidate::score).corner;
}
