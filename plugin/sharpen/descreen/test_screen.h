#pragma once

#include <cmath>
#include <complex>
#include <limits>
#include <numbers>

#include "imaging/image.h"

/// For tests: round dots as a press prints them.
struct TestScreen {
  double period;  ///< pixels
  double degrees = 45;
  double paper = 0.5;  ///< about the share that stays white

  /// The value runs from 0 to 1.
  double at(int x, int y) const {
    const std::complex<double> place = phase(x, y);
    const double height = (std::cos(place.real()) + std::cos(place.imag())) / 4 + paper - 0.5;
    return 0.5 + 0.42 * std::clamp(height * period, -1.0, 1.0);
  }

  /// Gives the strength of this screen in a channel, from 0 to 1; the edges count little.
  template <class Sample>
  double amplitudeIn(const Image<Sample>& image, int channel = 0) const {
    const auto window = [](int at, int length) {
      return std::pow(std::sin(std::numbers::pi * at / length), 4);
    };
    std::complex<double> sum;
    double weights = 0;
    for (int y = 0; y < image.rows(); ++y) {
      for (int x = 0; x < image.width(); ++x) {
        const double weight = window(x, image.width()) * window(y, image.rows());
        sum += std::polar(weight * image.view().plane(y, channel)[x], phase(x, y).real());
        weights += weight;
      }
    }
    return 2 * std::abs(sum) / weights / std::numeric_limits<Sample>::max();
  }

 private:
  std::complex<double> phase(int x, int y) const {
    return std::complex<double>(x, y) *
           std::polar(2 * std::numbers::pi / period, degrees * std::numbers::pi / 180);
  }
};

/// Line-planar; `level(x, y, channel)` runs from 0 to 1.
template <class Sample, class Level>
Image<Sample> drawLevels(int width, int height, int channels, Level level) {
  Image<Sample> image(height, width, channels);
  for (int y = 0; y < height; ++y) {
    for (int i = 0; i < width * channels; ++i)
      image.view().row(y)[i] =
          Sample(level(i % width, y, i / width) * std::numeric_limits<Sample>::max() + 0.5);
  }
  return image;
}
