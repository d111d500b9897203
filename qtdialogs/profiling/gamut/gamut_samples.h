#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "imaging/numbers/vector3.h"

/// Every gamut is seen from here, as a surface that has one distance in each direction.
constexpr Vector3 gamutCentre{50, 0, 0};

/// Thins out colours from the surface of a gamut: of those in nearly the same direction from the centre it
/// keeps the outermost, by six ways of weighing lightness against chroma.
class GamutSamples {
 public:
  struct Vertex {
    Vector3 color;
    bool isPrimary;  ///< It is the farthest of its direction by plain distance.
  };

  /// `resolution` is about the distance between the colours that are kept.
  explicit GamutSamples(double resolution);

  double resolution() const { return resolution_; }
  void addPoint(const Vector3& color);
  /// The farthest from the centre comes first.
  std::vector<Vertex> vertices() const;

 private:
  static constexpr std::size_t none = std::size_t(-1), criteria = 6;
  struct Sample {
    Vector3 color;
    double longitude, latitude;
  };
  /// A range of directions. It has either four smaller ones, or the best sample by each criterion.
  struct Sector {
    double longitude, latitude, size;
    std::size_t firstChild = none;
    std::array<std::size_t, criteria> best{none, none, none, none, none, none};
  };

  std::size_t childFor(std::size_t sector, const Sample& sample) const;
  void split(std::size_t sector);
  void offer(Sector& sector, std::size_t sample) const;

  double resolution_;
  std::vector<Sample> samples_;
  std::vector<Sector> sectors_;  ///< begins with the two hemispheres
};
