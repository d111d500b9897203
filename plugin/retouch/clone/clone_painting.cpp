/*
 * Decides where a drag puts its dabs, and which place near the source continues the target's
 * surroundings best. The search lists sample places along the target's rim once, then lays that
 * list over each candidate corner and sums the colour differences. A large brush is searched
 * twice, first coarsely and then pixel by pixel round the winner. Nothing is kept between calls.
 */
#include "retouch/clone/clone_painting.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <optional>

namespace {

constexpr int largestTextureBrush = 254, rimWidth = 20;
/// A brush of more than 60 pixels is compared in wider steps, so that no search takes longer than its does.
constexpr int finestStep = 3, mostStepsPerSide = 20;

/// The places that are compared, from the brush's corner. Those near a corner count for both sides.
std::vector<Point> rimOf(const Rect& target, const Rect& allowed, int step) {
  const int width = rectWidth(target), height = rectHeight(target);
  // A side shorter than the rim is covered whole, so the strips never reach outside the target.
  const int across = std::min(rimWidth, width), down = std::min(rimWidth, height);
  std::vector<Point> places;
  for (const Rect& side : {Rect{0, 0, width, down}, Rect{0, height - down, width, height},
                           Rect{0, 0, across, height}, Rect{width - across, 0, width, height}}) {
    for (int y = side.top; y < side.bottom; y += step) {
      for (int x = side.left; x < side.right; x += step) {
        // The target may stick out of the picture, and its pixels are read at these places without
        // another check.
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
  // A candidate that has reached the lowest sum so far can't win, so the rest of its rim needn't
  // be read.
  for (auto place = rim.begin(); place != rim.end() && sum < limit; ++place) {
    const std::uint8_t* first = &picture.row(a.y + place->y)[a.x + place->x];
    const std::uint8_t* second = &picture.row(b.y + place->y)[b.x + place->x];
    const auto difference = [&](int channel) {
      return std::abs(first[channel * picture.width] - second[channel * picture.width]);
    };
    // Blue counts squared: a difference of 10 in all three channels adds 10 + 10 + 100 = 120.
    sum += difference(0) + difference(1) + difference(2) * difference(2);
  }
  return sum;
}

/// Among every `stride`th of `corners` that doesn't lie on the target itself. Of equals the first wins.
std::optional<Point> mostAlike(ImageView<const std::uint8_t> picture, const Rect& target,
                               const std::vector<Point>& rim, const Rect& corners, int stride) {
  std::optional<Point> best;
  int lowest = std::numeric_limits<int>::max();
  for (int y = corners.top; y < corners.bottom; y += stride) {
    for (int x = corners.left; x < corners.right; x += stride) {
      // Corners within half a brush in both directions are passed over, as the target would match
      // itself perfectly.
      if (std::abs(x - target.left) <= rectWidth(target) / 2 &&
          std::abs(y - target.top) <= rectHeight(target) / 2)
        continue;
      const int score = rimDifference(picture, rim, {target.left, target.top}, {x, y}, lowest);
      if (score < lowest) best = {x, y}, lowest = score;
    }
  }
  return best;
}

}  // namespace

std::vector<Point> dabsAlongDrag(Point last, Point now, Point brushSize) {
  constexpr int stepDown = 2;
  const int dx = now.x - last.x, dy = now.y - last.y;
  if (std::abs(dx) <= brushSize.x / 5 && std::abs(dy) <= brushSize.y / 5) return {};
  const bool isAcross = std::abs(dx) > std::abs(dy);
  // A drag across steps by a fifth of the brush, one downwards by two pixels. The check above has
  // ruled out a length of 0, which is a divisor below.
  const int length = std::abs(isAcross ? dx : dy), step = isAcross ? std::max(brushSize.x / 5, 1) : stepDown;
  std::vector<Point> dabs;
  // `now` gets no dab unless a step meets it, and none does: a length of 25 in steps of 10 gives
  // 0, 10 and 20.
  for (int gone = 0; gone < length; gone += step)
    dabs.push_back({last.x + gone * dx / length, last.y + gone * dy / length});
  return dabs;
}

Point findBestTexture(ImageView<const std::uint8_t> picture, const Rect& allowed, const Rect& target,
                      Point source) {
  const int width = rectWidth(target), height = rectHeight(target);
  if (std::max(width, height) > largestTextureBrush) return source;
  // Rounded up: a side of 60 gives 3, 61 gives 4 and 140 gives 7.
  const int step = std::max((std::max(width, height) + mostStepsPerSide - 1) / mostStepsPerSide, finestStep);
  const std::vector<Point> rim = rimOf(target, allowed, step);
  const auto bestAround = [&](Point corner, Point reach, int stride) {
    // The right and bottom limits are exclusive, hence the + 1: a width of 20 in 0 to 100 allows
    // corners up to 80.
    const Rect corners =
        clipRectTo({corner.x - reach.x, corner.y - reach.y, corner.x + reach.x, corner.y + reach.y},
                   {allowed.left, allowed.top, allowed.right - width + 1, allowed.bottom - height + 1});
    return mostAlike(picture, target, rim, corners, stride).value_or(corner);
  };
  const Point found = bestAround(source, {width, height}, step);
  // Steps of 3 are taken as fine enough. Wider ones can miss a pattern's phase, so every pixel
  // within one step of the winner is tried.
  return step == finestStep ? found : bestAround(found, {step, step}, 1);
}
