#pragma once

#include <optional>
#include <span>
#include <vector>

#include "platform/outcome.h"
#include "qtdialogs/profiling/gamut/gamut_samples.h"

/// The colours have no inside with a middle grey in it, as when a printer lacks an ink.
class NoGamut : public WorkFailed {
 public:
  NoGamut() : WorkFailed("Die gemessenen Farben ergeben keinen Farbraum.") {}
};

/// A closed skin of triangles over colours, which every ray from the centre meets once.
class GamutSurface {
 public:
  struct Crossings {
    double first, last;  ///< 0 is the start of the line, and 1 its end.
  };

  /// Follows the hollows of the gamut as far as they are wider than `resolution`. Throws `NoGamut`.
  static GamutSurface wrap(std::span<const GamutSamples::Vertex> vertices, double resolution);

  /// Tells where the ray from the centre through `color` meets the surface.
  Vector3 radialSurface(const Vector3& color) const;
  /// It is above 1 for colours outside.
  double relativeRadius(const Vector3& color) const;
  /// Where the endless line through both points enters and leaves, if it does.
  std::optional<Crossings> intersectLine(const Vector3& start, const Vector3& end) const;

 private:
  /// The centre is the origin here.
  struct Triangle {
    SpacePlane plane;
    std::array<Vector3, 3> walls;  ///< the outward normals of the planes through the centre and each edge
    std::array<std::size_t, 3> neighbours;

    bool covers(const Vector3& offset) const;
  };

  /// The triangles are those of the convex hull that the colours would have at these distances.
  GamutSurface(std::span<const GamutSamples::Vertex> vertices, std::span<const double> hullRadii);
  double surroundingHullRadius(const Vector3& color, double resolution) const;
  std::size_t walkToward(const Vector3& direction, std::size_t start) const;

  std::vector<Triangle> triangles_;
  std::vector<std::size_t> starts_;  ///< a triangle near each of a set of directions
};
