#include "autodetect/finder/film_base.h"

#include <algorithm>
#include <vector>

#include "autodetect/finder/line_finder.h"
#include "autodetect/finder/side_probes.h"

namespace {

// Shares of the window's shorter side.
constexpr double widestRim = 0.06, widestBlur = 0.006;

constexpr int probesPerLine = 96;
/// This share of a line along a side may be a hole or a speck, or all that the picture shows there.
constexpr double oddShare = 0.2;
/// Levels by which a picture is denser than the base next to it.
constexpr double faintestEdge = 4;
/// The line search takes the bitmap's shorter side to be so long, whatever the file says.
constexpr double assumedInches = 3;
/// A rectangle with a smaller share of the bitmap is something within a picture.
constexpr double smallestPictureShare = 0.25;

/// The lightness along a line.
struct LineLevels {
  double dense = 0;  ///< only the odd share is denser
  double usual = 0;
};

LineLevels levelsAlong(const Bitmap& bitmap, DoublePoint from, DoublePoint to) {
  std::vector<double> levels;
  for (int i = 0; i < probesPerLine; ++i) {
    if (const auto level = lightnessBetweenPixels(bitmap, from + (i + 0.5) / probesPerLine * (to - from)))
      levels.push_back(*level);
  }
  if (levels.empty()) return {};
  std::ranges::sort(levels);
  return {levels[std::size_t(oddShare * double(levels.size()))], levels[levels.size() / 2]};
}

/// Pixel by pixel from a side inwards.
std::vector<LineLevels> linesBehindSide(const Bitmap& bitmap, const TurnedBox& box, std::size_t side,
                                        int count) {
  std::vector<LineLevels> lines;
  for (int depth = 0; depth < count; ++depth) {
    const Quad corners = box.inset(depth).corners();
    lines.push_back(levelsAlong(bitmap, corners[(side + 3) % 4], corners[side]));
  }
  return lines;
}

/// Tells where the lines fall from the base to the picture within `blur` pixels either way; 0 without a rim.
int widthOfRim(const std::vector<LineLevels>& lines, int blur) {
  const auto base = std::ranges::max_element(lines, {}, &LineLevels::dense);
  if (base == lines.end() || base->usual < lines.back().usual) return 0;
  const int crest = int(base - lines.begin());
  const auto fallAt = [&](int depth) {
    return lines[std::max(depth - blur, crest)].dense - lines[depth + blur].dense;
  };
  const double half = (base->dense + lines.back().dense) / 2;
  for (int depth = crest; depth + blur < std::ssize(lines); ++depth) {
    if (lines[depth].dense <= half) return fallAt(depth) >= faintestEdge ? depth : 0;
  }
  return 0;
}

}  // namespace

TurnedBox withoutRimOfBase(const Bitmap& negative, const TurnedBox& window) {
  const double size = std::min(window.width(), window.height());
  const int blur = std::max(int(widestBlur * size), 2);
  TurnedBox picture = window;
  for (std::size_t side = 0; side < 4; ++side) {
    const int rim = widthOfRim(linesBehindSide(negative, window, side, int(widestRim * size) + blur), blur);
    picture.sides[side] += side == TurnedBox::left || side == TurnedBox::top ? rim : -rim;
  }
  if (picture.sides == window.sides) return window;
  // The film may lie askew in its window. What is left of the base in a blurred edge would be a dark line.
  return refineSides(negative, picture, {.outside = double(blur), .inside = double(blur)})
      .box.inset(blur / 2.0);
}

std::optional<TurnedBox> pictureOnBase(const Bitmap& negative) {
  const CblHoughLineFinder finder(negative, std::min(negative.width(), negative.height()) / assumedInches);
  const std::vector<Quad> found = finder.findFrames(negative.bounds(), {.isOnClearBase = true}, true);
  if (found.empty()) return std::nullopt;
  const DoublePoint top = found.front()[1] - found.front()[0];
  const TurnedBox picture = boxAround(found.front(), std::atan2(top.y, top.x));
  if (picture.area() < smallestPictureShare * negative.width() * negative.height()) return std::nullopt;
  return picture;
}
