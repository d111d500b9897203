#include "sharpen/descreen/screen_spectrum.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <vector>

#include "imaging/row_kernel.h"

namespace {

constexpr double faintestScreen = 0.004;
/// A peak is so much higher than the spectrum a few steps nearer to the origin and further from it, and than
/// the middle of its ring. An edge makes a ridge instead, and grain no more than a rough plain.
constexpr float aboveRidge = 4, aboveRing = 8;
constexpr int ridgeSteps = 4;
/// Dots make a second peak at a right angle. Lines without one are more often text or hatching than a screen,
/// and count little.
constexpr double crossingShare = 0.2, linesShare = 0.1;

struct Complexes {
  explicit Complexes(int count) : real(count), imaginary(count) {}
  std::vector<float> real, imaginary;
};

/// Adds `count` values of `from`, each multiplied by the complex factor.
BL_ROW_KERNEL void addProducts(const Complexes& from, int fromFirst, float real, float imaginary,
                               Complexes& to, int toFirst, int count) {
  const float *fromReal = &from.real[fromFirst], *fromImaginary = &from.imaginary[fromFirst];
  float *toReal = &to.real[toFirst], *toImaginary = &to.imaginary[toFirst];
  for (int i = 0; i < count; ++i) toReal[i] += fromReal[i] * real - fromImaginary[i] * imaginary;
  for (int i = 0; i < count; ++i) toImaginary[i] += fromReal[i] * imaginary + fromImaginary[i] * real;
}

/// The amplitudes of a tile's waves. One half is kept; the other mirrors it.
class Spectrum {
 public:
  Spectrum(std::span<const float> tile, int side) : side_(side), columns_(side / 2 + 1) {
    Complexes turns(side), waves(side * columns_), rows(side * columns_), all(side * columns_);
    std::vector<float> window(side);
    for (int i = 0; i < side; ++i) {
      const double angle = 2 * std::numbers::pi * i / side;
      turns.real[i] = float(std::cos(angle));
      turns.imaginary[i] = float(-std::sin(angle));
      window[i] = (1 - turns.real[i]) / float(side);
    }
    for (int i = 0; i < side * columns_; ++i) {
      const int turn = i / columns_ * (i % columns_) % side;
      waves.real[i] = turns.real[turn];
      waves.imaginary[i] = turns.imaginary[turn];
    }
    const auto mean = float(std::accumulate(tile.begin(), tile.end(), 0.0) / double(tile.size()));
    for (int y = 0; y < side; ++y) {
      for (int x = 0; x < side; ++x) {
        const float value = (tile[y * side + x] - mean) * window[x] * window[y];
        addProducts(waves, x * columns_, value, 0, rows, y * columns_, columns_);
      }
    }
    for (int v = 0; v < side; ++v) {
      for (int y = 0; y < side; ++y) {
        const int turn = v * y % side;
        addProducts(rows, y * columns_, turns.real[turn], turns.imaginary[turn], all, v * columns_, columns_);
      }
    }
    for (std::size_t i = 0; i < all.real.size(); ++i)
      amplitudes_.push_back(2 * std::sqrt(all.real[i] * all.real[i] + all.imaginary[i] * all.imaginary[i]));
  }

  /// `u` and `v` count the waves across and down the tile.
  float at(int u, int v) const {
    const auto wrapped = [&](int waves) { return (waves % side_ + side_) % side_; };
    if (wrapped(u) >= columns_) u = -u, v = -v;
    return amplitudes_[wrapped(v) * columns_ + wrapped(u)];
  }

  bool standsOut(int u, int v) const {
    const double radius = std::hypot(u, v), angle = std::atan2(v, u);
    const auto polar = [&](double length, double direction) {
      return at(int(std::lround(length * std::cos(direction))),
                int(std::lround(length * std::sin(direction))));
    };
    if (at(u, v) <
        aboveRidge * std::max(polar(radius - ridgeSteps, angle), polar(radius + ridgeSteps, angle)))
      return false;
    constexpr int ringSteps = 45;
    int lower = 0;
    for (int i = 0; i < ringSteps; ++i)
      lower += aboveRing * polar(radius, std::numbers::pi * i / ringSteps) < at(u, v);
    return 2 * lower > ringSteps;
  }

  /// Gives the centre of gravity of a peak, between the whole numbers of waves.
  double frequencyNear(int u, int v) const {
    double across = 0, down = 0, sum = 0;
    for (int dv = -1; dv <= 1; ++dv) {
      for (int du = -1; du <= 1; ++du) {
        const double power = std::pow(at(u + du, v + dv), 2);
        across += power * (u + du);
        down += power * (v + dv);
        sum += power;
      }
    }
    return std::hypot(across, down) / sum / side_;
  }

 private:
  int side_, columns_;
  std::vector<float> amplitudes_;
};

}  // namespace

std::optional<ScreenPeak> findScreenPeak(std::span<const float> tile, int side, FrequencyRange range) {
  const Spectrum spectrum(tile, side);
  // One step of leeway, for a screen right at the end of the range.
  const double nearest = std::max(range.lowest * side - 1, 1.0 * ridgeSteps),
               furthest = range.highest * side + 1;
  std::optional<ScreenPeak> best;
  for (int v = -side / 2; v < side / 2; ++v) {
    for (int u = 0; u <= side / 2; ++u) {
      const double amplitude = spectrum.at(u, v), radius = std::sqrt(u * u + v * v);
      if (amplitude < faintestScreen || radius < nearest || radius > furthest) continue;
      const double strength =
          spectrum.at(-v, u) > crossingShare * amplitude ? amplitude : linesShare * amplitude;
      if ((!best || strength > best->strength) && spectrum.standsOut(u, v))
        best = {spectrum.frequencyNear(u, v), strength};
    }
  }
  return best;
}
