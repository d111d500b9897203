#include "autodetect/finder/background.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "autodetect/finder/pixel_runs.h"
#include "imaging/numbers/ranking.h"
#include "imaging/parallel_rows.h"

namespace {

constexpr double rimShare = 0.02;
/// Levels within which a colour counts as even, and the least tolerance of a background.
constexpr int evenWithin = 10;
constexpr int tolerancePerNoise = 4;
constexpr int samplesPerLine = 128, rimLines = 6;
constexpr double evenShareOfRim = 0.5, evenShareOfLane = 0.95;
/// An even stretch within this share of the bitmap from an edge is a sky or a margin, not a lane.
constexpr double laneMargin = 0.15;
/// A lane grows darker at the scanner's edge, which must not join the pictures on its two sides.
constexpr int toleranceOfLanes = 32;
/// An area with a smaller share of the pixels is a speck. It also bounds the work for a noisy picture.
constexpr double smallestAreaShare = 0.0002;

using Colors = std::vector<RgbColor>;
using Mask = Image<std::uint8_t>;

int difference(RgbColor a, RgbColor b) {
  return std::max({std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue)});
}

void sampleLine(const Bitmap& bitmap, DoublePoint from, DoublePoint to, int count, Colors& colors) {
  for (int i = 0; i < count; ++i) {
    const DoublePoint place = from + (i + 0.5) / count * (to - from);
    const Point pixel{int(std::floor(place.x)), int(std::floor(place.y))};
    if (pointInRect(bitmap.bounds(), pixel)) colors.push_back(bitmap.color(pixel.x, pixel.y));
  }
}

std::optional<Background> evenColor(const Colors& colors, double evenShare) {
  std::vector<std::int32_t> values(colors.size());
  const auto medianOf = [&](auto valueOf) {
    std::ranges::transform(colors, values.begin(), valueOf);
    return std::uint8_t(medianOfInts(values));
  };
  const RgbColor median{medianOf(&RgbColor::red), medianOf(&RgbColor::green), medianOf(&RgbColor::blue)};
  const int noise = medianOf([&](RgbColor color) { return difference(color, median); });
  const auto even = std::ranges::count_if(values, [](int value) { return value <= evenWithin; });
  if (colors.empty() || double(even) < evenShare * double(colors.size())) return std::nullopt;
  return Background{median, std::max(tolerancePerNoise * noise, evenWithin)};
}

/// 1 for the foreground inside the area; the mask covers `bounds`.
Mask foregroundMask(const Bitmap& bitmap, const Rect& bounds, const TurnedBox& area,
                    const Background& background) {
  const DoublePoint centre = area.centre();
  const FrameOutline outline(
      {centre.x - area.width() / 2, centre.y - area.height() / 2, area.width(), area.height()}, -area.angle);
  Mask mask(rectHeight(bounds), rectWidth(bounds), 1);
  parallelRows(mask.rows(), [&](int y) {
    const auto row = mask.view().row(y);
    std::ranges::fill(row, 0);
    const auto [first, last] = spanInside(bounds, bounds.top + y, &outline);
    const std::uint8_t* pixels = bitmap.row(bounds.top + y).data();
    const int size = bitmap.bytesPerPixel();
    for (int x = first; x < last; ++x) {
      const std::uint8_t* pixel = pixels + x * size;
      row[x - bounds.left] =
          difference({pixel[0], pixel[1], pixel[2]}, background.color) > background.tolerance;
    }
  });
  return mask;
}

/// Joins each pixel with its eight neighbours.
template <class Join>
Mask joinedWithNeighbours(const Mask& mask, Join join) {
  Mask result(mask.rows(), mask.width(), 1);
  const int width = mask.width();
  parallelRowGroups(mask.rows(), 16, [&](int first, int last) {
    std::vector<std::uint8_t> room(width + 2);
    std::uint8_t* columns = room.data();
    for (int y = first; y < last; ++y) {
      const std::uint8_t* above = mask.view().row(std::max(y - 1, 0)).data();
      const std::uint8_t* here = mask.view().row(y).data();
      const std::uint8_t* below = mask.view().row(std::min(y + 1, mask.rows() - 1)).data();
      for (int x = 0; x < width; ++x) columns[x + 1] = join(join(above[x], here[x]), below[x]);
      columns[0] = columns[1];
      columns[width + 1] = columns[width];
      std::uint8_t* out = result.view().row(y).data();
      for (int x = 0; x < width; ++x) out[x] = join(join(columns[x], columns[x + 1]), columns[x + 2]);
    }
  });
  return result;
}

std::vector<ForegroundArea> areasOfRuns(const std::vector<PixelRun>& runs, Point origin,
                                        double fewestPixels) {
  std::vector<double> pixels(runs.size());
  for (std::size_t i = 0; i < runs.size(); ++i) pixels[runs[i].root] += runs[i].last - runs[i].first;
  std::vector<std::vector<DoublePoint>> outlines(runs.size());
  for (std::size_t i = 0; i < runs.size(); ++i) {
    const std::size_t root = runs[i].root;
    if (pixels[root] < fewestPixels) continue;
    const double y = origin.y + runs[i].y + 0.5;
    outlines[root].push_back({origin.x + runs[i].first + 0.5, y});
    outlines[root].push_back({origin.x + runs[i].last - 0.5, y});
  }
  std::vector<ForegroundArea> areas;
  for (std::size_t root = 0; root < runs.size(); ++root) {
    if (outlines[root].empty()) continue;
    const TurnedBox box = smallestBoxAround(outlines[root]).inset(-0.5);
    areas.push_back({box, pixels[root] / box.area()});
  }
  return areas;
}

}  // namespace

std::optional<Background> backgroundOfRim(const Bitmap& bitmap, const TurnedBox& area) {
  const double depth = std::max(rimShare * std::min(area.width(), area.height()), 1.0);
  const double spacing = std::max(area.width(), area.height()) / samplesPerLine;
  Colors colors;
  for (int line = 0; line < rimLines; ++line) {
    const Quad corners = area.inset(depth * (line + 0.5) / rimLines).corners();
    for (std::size_t i = 0; i < 4; ++i) {
      const DoublePoint from = corners[i], to = corners[(i + 1) % 4];
      sampleLine(bitmap, from, to, int(vectorLength2(to - from) / spacing), colors);
    }
  }
  return evenColor(colors, evenShareOfRim);
}

std::optional<Background> backgroundOfLanes(const Bitmap& bitmap) {
  Colors lanes;
  const auto addIfEven = [&](DoublePoint from, DoublePoint to) {
    Colors line;
    sampleLine(bitmap, from, to, samplesPerLine, line);
    if (evenColor(line, evenShareOfLane)) lanes.insert(lanes.end(), line.begin(), line.end());
  };
  const double width = bitmap.width(), height = bitmap.height();
  for (double y = laneMargin * height; y < (1 - laneMargin) * height; y += 2) addIfEven({0, y}, {width, y});
  for (double x = laneMargin * width; x < (1 - laneMargin) * width; x += 2) addIfEven({x, 0}, {x, height});
  auto background = evenColor(lanes, evenShareOfRim);
  if (background) background->tolerance = std::max(background->tolerance, toleranceOfLanes);
  return background;
}

std::vector<ForegroundArea> findForegroundAreas(const Bitmap& bitmap, const TurnedBox& area,
                                                const Background& background, double smallestFill) {
  const auto [x, y, width, height] = quadBoundsRect(area.corners());
  const Rect bounds =
      clipRectTo({int(x), int(y), int(std::ceil(x + width)), int(std::ceil(y + height))}, bitmap.bounds());
  if (rectWidth(bounds) <= 0 || rectHeight(bounds) <= 0) return {};
  const Mask shrunk =
      joinedWithNeighbours(foregroundMask(bitmap, bounds, area, background), std::bit_and<std::uint8_t>());
  const Mask opened = joinedWithNeighbours(shrunk, std::bit_or<std::uint8_t>());
  std::vector<ForegroundArea> all =
      areasOfRuns(connectedRuns(opened), {bounds.left, bounds.top}, smallestAreaShare * area.area());
  std::ranges::stable_sort(all, std::greater(), [](const ForegroundArea& found) { return found.box.area(); });

  std::vector<ForegroundArea> areas;
  for (const ForegroundArea& found : all) {
    if (found.fill < smallestFill) continue;
    const DoublePoint centre = found.box.centre();
    if (std::ranges::none_of(areas,
                             [&](const ForegroundArea& larger) { return larger.box.contains(centre); }))
      areas.push_back(found);
  }
  return areas;
}
