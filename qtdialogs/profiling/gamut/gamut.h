#pragma once

#include <array>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "qtdialogs/profiling/gamut/gamut_surface.h"

/// The hue angles of red, yellow, green, cyan, blue and magenta in J, a, b.
constexpr std::array<double, 6> sectorHues{28, 101, 148, 211, 269, 346};

/// The colours that a device or a working space has, in the J, a, b of the appearance model. Making one
/// throws `NoGamut` when they enclose nothing.
class CblGamut {
 public:
  using ColorFunction = std::function<Vector3(const Vector3&)>;
  /// The most saturated colour of each of the six sectors.
  using Cusps = std::array<Vector3, sectorHues.size()>;

  /// Samples the faces of the RGB cube.
  static CblGamut ofDevice(const ColorFunction& rgbToJab, double resolution);
  /// The gamut that results when each of its colours is moved.
  CblGamut mappedBy(const ColorFunction& move) const;

  const GamutSurface& surface() const { return surface_; }
  const std::vector<GamutSamples::Vertex>& vertices() const { return vertices_; }
  /// There are none when a sector has no corner of the cube.
  const std::optional<Cusps>& getCusps() const { return cusps_; }
  /// The ends of the line from black to white, as far as the gamut reaches in lightness.
  const Vector3& top() const { return top_; }
  const Vector3& bottom() const { return bottom_; }

 private:
  CblGamut(const GamutSamples& samples, const Vector3& white, const Vector3& black,
           std::span<const Vector3> corners);

  double resolution_;
  std::vector<GamutSamples::Vertex> vertices_;
  GamutSurface surface_;
  std::optional<Cusps> cusps_;
  Vector3 white_, black_, top_, bottom_;
};
