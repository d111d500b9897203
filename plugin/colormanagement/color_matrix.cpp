#include "colormanagement/color_matrix.h"

#include <algorithm>

#include "colormanagement/pixel_rows.h"

namespace {

/// Levels between which colours near the sensor's limit fade to grey.
struct FadeRange {
  explicit FadeRange(double clipLevel) : end(int(std::min(clipLevel, 1.0) * 65535)), start(end * 3 / 4) {}
  int end, start;
  double part(int level) const { return double(level - start) / (end - start); }
};

/// `fade(samples, tabled)` tells how grey a pixel becomes, 0 to 1.
template <class Fade>
void applyMatrix(const CameraColors& camera, ImageView<const std::uint16_t> source,
                 ImageView<std::uint16_t> destination, SampleLayout layout, const Fade& fade) {
  convertPixels(source, destination, layout, [&](const auto& in, const auto& out) {
    const std::array<int, 3> samples{in[0], in[1], in[2]};
    std::array<int, 3> tabled = samples, mixed;
    for (std::size_t i = 0; i < 3; ++i) {
      if (!camera.tables[i].empty()) tabled[i] = camera.tables[i][in[i]];
    }
    for (std::size_t i = 0; i < 3; ++i) {
      const double* row = &camera.matrix[3 * i];
      mixed[i] = int(tabled[0] * row[0] + tabled[1] * row[1] + tabled[2] * row[2] + 0.5);
    }
    if (const double weight = fade(samples, tabled); weight > 0) {
      const int grey = (mixed[0] + mixed[1] + mixed[2]) / 3;
      for (int& value : mixed) value = int(value * (1 - weight) + grey * weight);
    }
    for (std::size_t i = 0; i < 3; ++i) out[i] = std::uint16_t(std::clamp(mixed[i], 0, 65535));
  });
}

}  // namespace

void applyCameraMatrixRows16(const CameraColors& camera, ImageView<const std::uint16_t> source,
                             ImageView<std::uint16_t> destination, SampleLayout layout) {
  const FadeRange range(camera.clipLevel);
  applyMatrix(camera, source, destination, layout, [&](const auto&, const std::array<int, 3>& tabled) {
    const int highest = std::max({tabled[0], tabled[1], tabled[2]});
    return range.end > 0 && highest > range.start ? std::min(range.part(highest), 1.0) : 0.0;
  });
}

void applyColorMatrixRow16(const CameraColors& camera, ImageView<const std::uint16_t> source,
                           ImageView<std::uint16_t> destination, SampleLayout layout) {
  const FadeRange range(camera.clipLevel);
  applyMatrix(camera, source, destination, layout,
              [&](const std::array<int, 3>& samples, const std::array<int, 3>& tabled) {
                if (range.end <= 0 || tabled[1] <= range.start) return 0.0;
                const double bright = std::min(std::max(tabled[0], tabled[2]) / (range.end / 1.5), 1.0);
                return std::clamp(bright * bright * bright * range.part(samples[1]), 0.0, 1.0);
              });
}

Matrix3 makeSaturationMatrix(double saturation) {
  const double other = (1 - saturation) / 3, same = saturation + other;
  return {same, other, other, other, same, other, other, other, same};
}
