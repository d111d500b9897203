/*
 * Turns a tilted frame on a scanned negative into a grid of about 5000 areas, each with a median
 * colour and a weight that tells how far to believe it. measureFilmAreas shapes the grid like the
 * frame, places it on a preview picture and fills it row by row. Only then can areas that are no
 * film lose their weight, since they are judged by the clearest sample of the whole grid. A weight
 * of 0 marks an area as left out, whatever its colour says.
 */
#include "film/film_areas.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "imaging/geometry/quad.h"
#include "imaging/parallel_rows.h"

namespace {

constexpr double areasInFrame = 5000;
constexpr int probesPerSide = 5, widestBorderPercent = 80;
/// The weights fade over this share of the frame.
constexpr double fadingShare = 0.2;

/// Maps places in a frame, from 0 to 1 across and down, to the pixels of a picture.
struct FrameOnPicture {
  ImageView<const std::uint16_t> picture;
  DoublePoint origin, across, down;
};

// The frame is turned before it is scaled, since different scales across and down would skew a
// turn made afterwards. With shown.x 100, shown.width 200 and a picture 1000 wide, a corner at 150
// lands on 250. The caller must have checked that `pictures.source` is there.
FrameOnPicture frameOnPicture(const PreviewPictures& pictures, const DoubleRect& rect, double angle) {
  const auto& picture = useLargePreviewForArea(pictures, rect) ? *pictures.largeSource : *pictures.source;
  const DoubleRect shown = pictures.geometry.shown;
  Quad corners = quadFromRect(rect);
  corners = rotateQuadAbout(corners, -angle, quadCenter(corners));
  for (auto& [x, y] : corners) {
    x = (x - shown.x) / shown.width * picture.width();
    y = (y - shown.y) / shown.height * picture.rows();
  }
  return {picture.view(), corners[0], corners[1] - corners[0], corners[3] - corners[0]};
}

// Takes up to 25 probes, each from the middle of its cell. In column 3 of 100, probe 7 lies (3 +
// 2.5 / 5) / 100 = 0.035 of the way across.
FilmAreas::Area areaAt(const FrameOnPicture& frame, const FilmAreas& grid, int column, int row) {
  std::array<std::array<std::uint16_t, probesPerSide * probesPerSide>, 3> probes;
  int count = 0;
  for (int probe = 0; probe < probesPerSide * probesPerSide; ++probe) {
    const auto [x, y] =
        frame.origin +
        (column + (probe % probesPerSide + 0.5) / probesPerSide) / grid.columns * frame.across +
        (row + (probe / probesPerSide + 0.5) / probesPerSide) / grid.rows * frame.down;
    // A frame may reach beyond the picture, and probes out there don't count. Put this way round,
    // the test drops NaN too.
    if (!(x >= 0 && y >= 0 && x < frame.picture.width && y < frame.picture.rows)) continue;
    for (int color = 0; color < 3; ++color) probes[color][count] = frame.picture.plane(int(y), color)[int(x)];
    ++count;
  }
  if (count == 0) return {};
  // Of 100 columns, column 0 gets 0.5 / 20 = 0.025, and columns 20 to 79 get 1.
  const auto fade = [](int place, int size) {
    return std::min(std::min(place + 0.5, size - place - 0.5) / (fadingShare * size), 1.0);
  };
  FilmAreas::Area area{.weight = float(fade(column, grid.columns) * fade(row, grid.rows))};
  // Specks and edges tint their areas, and more so in a JPEG file. What is even tells more of the film.
  constexpr double noise = 0.02 * 65535, usualContrast = 1.9;
  double contrast = 1;
  for (int color = 0; color < 3; ++color) {
    const auto own = std::span(probes[color]).first(count);
    std::ranges::sort(own);
    area.color[color] = own[count / 2];
    // With 25 probes this compares the third brightest with the median, so two bright specks don't
    // count. The noise keeps the divisor above 0 and dark areas from seeming rough.
    contrast = std::max(contrast, (own[count - 1 - count / 12] + noise) / (own[count / 2] + noise));
  }
  // A contrast of 1 keeps the weight, 1.9 halves it and 2.8 leaves a fifth.
  area.weight /= float(1 + std::pow((contrast - 1) / (usualContrast - 1), 2));
  return area;
}

/// The neighbours go too, since they hold the blurred edge.
template <class Test>
void leaveOutAround(FilmAreas& grid, Test isNoFilm) {
  constexpr int reach = 2;
  // The test reads the old weights. Otherwise an area cleared for its neighbour's sake would no
  // longer clear its own neighbours, and the result would depend on the order.
  const std::vector<FilmAreas::Area> before = grid.areas;
  for (int index = 0; index < std::ssize(before); ++index) {
    if (before[index].weight == 0 || !isNoFilm(before[index].color)) continue;
    const int column = index % grid.columns, row = index / grid.columns;
    for (int y = std::max(row - reach, 0); y <= std::min(row + reach, grid.rows - 1); ++y) {
      for (int x = std::max(column - reach, 0); x <= std::min(column + reach, grid.columns - 1); ++x)
        grid.areas[y * grid.columns + x].weight = 0;
    }
  }
}

void leaveOutWhatIsNoFilm(FilmAreas& grid, double sourceGamma) {
  std::uint16_t clearest = 0;
  for (const auto& area : grid.areas) clearest = std::max(clearest, std::ranges::max(area.color));
  // The density is turned into a ratio of samples: with a gamma of 2 the limit is a tenth of the
  // clearest sample.
  const double holder = clearest * std::pow(10, -holderDensity / sourceGamma);
  leaveOutAround(grid, [=](const Rgb16& color) { return std::ranges::max(color) < holder; });

  // Only a film with an orange mask is redder than blue nearly all over. Its holes are light and not orange.
  constexpr double fewBlueAreas = 0.2, lightShare = 0.8;
  const auto isBlue = [](const Rgb16& color) { return color[0] <= color[2]; };
  const auto blue = std::ranges::count_if(
      grid.areas, [&](const auto& area) { return area.weight > 0 && isBlue(area.color); });
  if (double(blue) >= fewBlueAreas * double(grid.areas.size())) return;
  leaveOutAround(grid, [&](const Rgb16& color) { return isBlue(color) && color[2] > lightShare * clearest; });

  // Nothing on the film is clearer than its base, but a camera makes the cyan of a red light seem so.
  std::uint16_t baseBlue = 0;
  // This comes after the holes have gone with their blurred neighbours, which could be redder than
  // blue and still raise the limit.
  for (const auto& [color, weight] : grid.areas)
    if (weight > 0 && !isBlue(color)) baseBlue = std::max(baseBlue, color[2]);
  leaveOutAround(grid, [&](const Rgb16& color) { return isBlue(color) && color[2] > baseBlue; });
}

}  // namespace

FilmAreas measureFilmAreas(const PreviewPictures& pictures, const TurnedArea& frame, int borderPercent,
                           double sourceGamma) {
  const double border = std::clamp(borderPercent, 0, widestBorderPercent) / 100.0;
  const DoubleRect inner = shrinkRectDouble(frame.rect, border, border);
  if (!pictures.source || !(inner.width > 0 && inner.height > 0)) return {};
  const double shape = std::clamp(inner.width / inner.height, 0.01, 100.0);
  // A shape of 1.5 gives 86 columns and 57 rows. The clamped shape leaves at least 7 of either.
  FilmAreas grid{int(std::sqrt(areasInFrame * shape)), int(std::sqrt(areasInFrame / shape))};
  grid.areas.resize(std::size_t(grid.columns) * grid.rows);
  const FrameOnPicture placed = frameOnPicture(pictures, inner, frame.angle);
  // The vector has its full size beforehand and each row writes only its own slots, so rows don't
  // get in each other's way.
  parallelRows(grid.rows, [&](int row) {
    for (int column = 0; column < grid.columns; ++column)
      grid.areas[row * grid.columns + column] = areaAt(placed, grid, column, row);
  });
  leaveOutWhatIsNoFilm(grid, sourceGamma);
  return grid;
}
