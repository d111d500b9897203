/*
 * Describes a gamut by its outermost colours, the surface around them, its cusps and its grey
 * axis. ofDevice samples a device and mappedBy moves an existing gamut; both collect points in
 * GamutSamples and hand them to the one constructor. That thins them to vertices before wrapping
 * the surface, so `vertices_` has to be initialised before `surface_`.
 */
#include "qtdialogs/profiling/gamut/gamut.h"

#include <algorithm>

#include "qtdialogs/profiling/color/color_math.h"

namespace {

std::optional<CblGamut::Cusps> findCusps(std::span<const Vector3> colors) {
  CblGamut::Cusps cusps{};
  for (const Vector3& color : colors) {
    const double hue = hueAngleOf(color);
    // The remainder lies between -180 and 180, so hue 2 is 16 degrees from the sector at 346, not
    // 344.
    const auto nearest = std::ranges::min_element(
        sectorHues, {}, [hue](double sector) { return std::abs(std::remainder(hue - sector, 360)); });
    Vector3& cusp = cusps[std::size_t(nearest - sectorHues.begin())];
    if (chromaOf(color) > chromaOf(cusp)) cusp = color;
  }
  // A cusp that is still zero marks an empty sector, and then the whole set is given up.
  return std::ranges::count(cusps, Vector3{}) == 0 ? std::optional(cusps) : std::nullopt;
}

}  // namespace

CblGamut CblGamut::ofDevice(const ColorFunction& rgbToJab, double resolution) {
  // A resolution of 4 gives 150 steps along an edge; coarse ones still get 40.
  const int steps = std::max(40, int(600 / resolution));
  GamutSamples samples(resolution);
  for (std::size_t face = 0; face < 3; ++face) {
    std::array counts{steps, steps, steps};
    // The channel with two counts takes only 0 and 1, so each pass samples two opposite faces.
    counts[face] = 2;
    for (int i = 0; i < 2 * steps * steps; ++i) {
      const int red = i % counts[0], green = i / counts[0] % counts[1], blue = i / counts[0] / counts[1];
      samples.addPoint(
          rgbToJab({red / (counts[0] - 1.0), green / (counts[1] - 1.0), blue / (counts[2] - 1.0)}));
    }
  }
  std::array<Vector3, 8> corners;
  for (std::size_t i = 0; i < corners.size(); ++i)
    corners[i] = rgbToJab({double(i & 1), double(i >> 1 & 1), double(i >> 2)});
  return CblGamut(samples, corners.back(), corners.front(), corners);
}

CblGamut CblGamut::mappedBy(const ColorFunction& move) const {
  GamutSamples samples(resolution_);
  for (const auto& vertex : vertices_) samples.addPoint(move(vertex.color));
  std::vector<Vector3> cusps;
  // The moved cusps are sorted into sectors again by their new hues, so a gamut may lose its cusps
  // here.
  if (cusps_) std::ranges::transform(*cusps_, std::back_inserter(cusps), move);
  return CblGamut(samples, move(white_), move(black_), cusps);
}

CblGamut::CblGamut(const GamutSamples& samples, const Vector3& white, const Vector3& black,
                   std::span<const Vector3> corners)
    : resolution_(samples.resolution()),
      vertices_(samples.vertices()),
      surface_(GamutSurface::wrap(vertices_, resolution_)),
      cusps_(findCusps(corners)),
      white_(white),
      black_(black) {
  // This also catches NaN, and keeps black and white apart for the divisions in pointAtLightness.
  if (!(black[0] < gamutCentre[0] && gamutCentre[0] < white[0])) throw NoGamut();
  const auto [darkest, lightest] =
      std::ranges::minmax(vertices_, {}, [](const GamutSamples::Vertex& vertex) { return vertex.color[0]; });
  top_ = pointAtLightness(black, white, std::min(lightest.color[0], white[0]));
  bottom_ = pointAtLightness(black, white, std::max(darkest.color[0], black[0]));
}
