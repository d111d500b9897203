#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <vector>

class Progress;

/// A colour of sRGB, each part from 0 to 1.
struct Paint {
  float red = 0, green = 0, blue = 0;

  Paint operator*(float light) const { return {red * light, green * light, blue * light}; }
};

constexpr Paint paintOf(std::uint32_t rgb) {
  return {float(rgb >> 16) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255};
}

inline Paint blend(Paint under, Paint over, float share) {
  share = std::clamp(share, 0.0F, 1.0F);
  return {under.red + (over.red - under.red) * share, under.green + (over.green - under.green) * share,
          under.blue + (over.blue - under.blue) * share};
}

/// Gives 0 at `from`, 1 at `to`, and a soft way between them.
inline float fade(float from, float to, float value) {
  const float way = std::clamp((value - from) / (to - from), 0.0F, 1.0F);
  return way * way * (3 - 2 * way);
}

/// Gives 0 to 1 without any order, and always the same for the same numbers.
float chance(int first, int second = 0);
/// Gentle hills from 0 to 1, one unit apart, with `octaves - 1` ever finer ones on them.
float hills(float x, float y, int octaves = 1);

/// It counts from the top left corner, in heights of the painting, so that it looks the same at every size.
struct Spot {
  float x = 0, y = 0;

  Spot operator+(Spot other) const { return {x + other.x, y + other.y}; }
  Spot operator*(float factor) const { return {x * factor, y * factor}; }
};

/// A picture that is painted from the back to the front, with smooth edges.
class Painting {
 public:
  /// Once `progress` is cancelled nothing more is painted.
  Painting(int width, int height, const Progress* progress = nullptr)
      : width_(width), height_(height), pixels_(std::size_t(width) * height), progress_(progress) {}

  int width() const { return width_; }
  int height() const { return height_; }
  Paint pixel(int column, int row) const { return pixels_[std::size_t(row) * width_ + column]; }
  Paint at(Spot spot) const;

  /// Tells how much of a pixel a shape covers whose edge is this far from it; positive inside.
  float cover(float depth) const { return std::clamp(0.5F + depth * float(height_), 0.0F, 1.0F); }

  /// Gives every pixel between two corners the colour that `shade` answers, on all processors.
  void wash(Spot from, Spot to, const std::function<Paint(Spot spot, Paint under)>& shade);
  void box(Spot from, Spot to, Paint paint);
  /// A line with round ends. With `relief` up to 1 it is a body that is lit from the right.
  void stroke(Spot from, float fromRadius, Spot to, float toRadius, Paint paint, float relief = 0);
  void oval(Spot centre, Spot radii, float angle, Paint paint, float relief = 0);

 private:
  int width_, height_;
  std::vector<Paint> pixels_;
  const Progress* progress_;
};

/// The paint on a round body, where it lies `outwards` from the middle; 1 is the edge.
Paint lit(Paint paint, Spot outwards, float relief);
