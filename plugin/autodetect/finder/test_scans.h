/*
 * Provides a canvas for synthetic scans and two measures for the boxes found in them. TestScan
 * owns the bitmap and a seeded generator; boxes come from `boxAt`, colours from a Painting, and
 * `lay` combines both into pixels. A Painting is called from parallel rows, so it has to make its
 * random choices beforehand and mustn't change shared state.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

#include "autodetect/finder/side_probes.h"
#include "autodetect/finder/turned_box.h"
#include "imaging/parallel_rows.h"

/// For tests: a scan of 100 ppi that things are laid onto.
class TestScan {
 public:
  static constexpr double pixelsPerMm = 100 / 25.4;
  /// It gives the colour of a place, which runs from 0 to 1 across and down.
  using Painting = std::function<ProbedColor(double x, double y)>;

  // `lay` steps four bytes per pixel, so the bitmap needs 32 bits.
  TestScan(int width, int height, RgbColor background, unsigned seed)
      : bitmap(width, height, 32), random_(seed) {
    fillDib(bitmap, background);
  }

  // Both ends are possible. The standard fixes the numbers of mt19937 but not those of its
  // distributions, so the scaling is done here.
  double between(double low, double high) {
    return low + (high - low) * double(random_()) / double(random_.max());
  }

  // The origin is the centre, so the sides lie symmetrically about zero, which callers use to
  // place things relative to it.
  static TurnedBox boxAt(DoublePoint centre, double width, double height, double degrees) {
    return {centre, degreesToRadians(degrees), {-width / 2, -height / 2, width / 2, height / 2}};
  }
  static Painting even(ProbedColor color) {
    return [color](double, double) { return color; };
  }

  /// Waves and blocks with levels from `low` to `high`.
  Painting scene(float low, float high) {
    const double across = between(5, 30), down = between(5, 30), phase = between(0, 6),
                 blocks = between(3, 9);
    return [=](double x, double y) {
      const auto wave = float(std::sin(across * x + phase + 2 * y) * std::sin(down * y + phase));
      const auto block = float((int(x * blocks + phase) * 7 + int(y * blocks + 2 * x) * 3) % 5) / 4;
      const auto level = [&](float share) { return low + (high - low) * share; };
      // In each channel the shares add up to between 0 and 1, so no level leaves the range from
      // `low` to `high`.
      return ProbedColor{level(0.25F + wave / 4 + block / 2), level(0.5F + wave / 2),
                         level(0.75F - wave / 4 - block / 2)};
    };
  }

  /// Pixels on its edges are mixed with what lies beneath.
  void lay(const TurnedBox& box, const Painting& painting) {
    // One pixel more on all sides takes in the pixels that the box covers only partly.
    const auto [x, y, width, height] = quadBoundsRect(box.inset(-1).corners());
    const Rect pixels =
        clipRectTo({int(x), int(y), int(x + width) + 1, int(y + height) + 1}, bitmap.bounds());
    const DoublePoint start = box.corners()[0], a = box.axisX(), b = box.axisY();
    const double boxWidth = box.width(), boxHeight = box.height();
    // A box outside the bitmap can leave a negative height after clipping.
    parallelRows(std::max(rectHeight(pixels), 0), [&](int row) {
      std::uint8_t* line = bitmap.pixel(0, pixels.top + row);
      for (int column = pixels.left; column < pixels.right; ++column) {
        const double dx = column + 0.5 - start.x, dy = pixels.top + row + 0.5 - start.y;
        const double u = dx * a.x + dy * a.y, v = dx * b.x + dy * b.y;
        // The distance of the pixel's centre from the nearest side, negative outside the box.
        const double depth = std::min(std::min(u, boxWidth - u), std::min(v, boxHeight - v));
        if (depth <= -0.5) continue;
        // Cover rises from 0 at half a pixel outside to 1 at half a pixel inside. A level of 200
        // laid on 100 at a depth of 0.25 covers 0.75 and gives 175.
        const double cover = std::min(depth + 0.5, 1.0);
        const ProbedColor color = painting(u / boxWidth, v / boxHeight);
        for (int channel = 0; channel < 3; ++channel) {
          std::uint8_t& sample = line[4 * column + channel];
          sample = std::uint8_t(sample + cover * (color[channel] - sample) + 0.5);
        }
      }
    });
  }

  void addDust(int specks) {
    for (int i = 0; i < specks; ++i) {
      const auto level = float(between(0, 255));
      const DoublePoint place{between(0, bitmap.width()), between(0, bitmap.height())};
      lay(boxAt(place, between(1, 8), between(1, 4), between(-45, 45)), even({level, level, level}));
    }
  }

  /// The noise has a deviation of 2 levels.
  void addNoise() {
    const auto seed = std::uint32_t(random_());
    parallelRows(bitmap.height(), [&](int y) {
      // Each row starts from its own state, so the noise doesn't depend on how the rows are shared
      // among threads.
      std::uint32_t state = (seed + std::uint32_t(y)) * 2654435761U;
      state ^= state >> 15;
      for (std::uint8_t& sample : bitmap.row(y)) {
        state = state * 1664525U + 1013904223U;
        // The upper 16 bits are scaled to 0 to 6 and then centred, which gives -3 to 3 about
        // equally often: 40000 becomes 4 and then 1.
        const int noise = int((state >> 16) * 7 >> 16) - 3;
        sample = std::uint8_t(std::min(std::max(sample + noise, 0), 255));
      }
    });
  }

  Bitmap bitmap;

 private:
  std::mt19937 random_;
};

/// Tells how far the worst corner is off.
inline double cornerError(const Quad& found, const Quad& wanted) {
  double worst = 0;
  // Corners are compared by index, so both quads have to begin at the same corner.
  for (std::size_t i = 0; i < 4; ++i) worst = std::max(worst, vectorLength2(found[i] - wanted[i]));
  return worst;
}

// Counts the wanted boxes that were found. Surplus quads in `found` don't change the result.
inline int countFound(const std::vector<Quad>& found, const std::vector<TurnedBox>& wanted,
                      double tolerance) {
  return int(std::ranges::count_if(wanted, [&](const TurnedBox& box) {
    return std::ranges::any_of(
        found, [&](const Quad& quad) { return cornerError(quad, box.corners()) <= tolerance; });
  }));
}
