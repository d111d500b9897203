#pragma once

// For tests and benchmarks: makes negatives of photographs, converts them, and compares the results.

#include <cmath>
#include <numeric>
#include <random>

#include "film/factory_films.h"
#include "film/layer_mix.h"
#include "film/negative_conversion.h"

/// A colour film, the light that it is seen in, and its exposure. All values are those of samples with
/// gamma 2.2.
struct TestFilm {
  std::array<double, 3> base{212, 94, 43}, slopes{0.273, 0.273, 0.273}, exposures{40, 40, 40};

  static TestFilm fromSeed(unsigned seed) {
    std::mt19937 random(seed);
    const auto between = [&](double low, double high) {
      return std::lerp(low, high, random() / 4294967296.0);
    };
    const double light = between(0.75, 1.1), slope = between(0.22, 0.33),
                 exposure = 40 * std::exp2(between(-2, 2));
    TestFilm film;
    film.base = {light * between(195, 230), light * between(90, 170), light * between(45, 140)};
    for (double& own : film.slopes) own = slope * between(0.87, 1.15);
    for (double& own : film.exposures) own = exposure * std::exp2(between(-0.4, 0.4));
    return film;
  }

  Bitmap negativeOf(const Bitmap& photograph) const {
    Bitmap negative = photograph;
    for (int color = 0; color < 3; ++color) {
      std::array<std::uint8_t, 256> table;
      for (int level = 0; level < 256; ++level) {
        const double exposed = 1 + exposures[color] * std::pow(level / 255.0, 2.2);
        table[level] = std::uint8_t(base[color] * std::pow(exposed, -slopes[color]) + 0.5);
      }
      for (int y = 0; y < negative.height(); ++y) {
        for (int x = 0; x < negative.width(); ++x)
          negative.pixel(x, y)[color] = table[negative.pixel(x, y)[color]];
      }
    }
    return negative;
  }
};

/// Adds twenty specks of 4 x 4 pixels.
inline void addSpecks(Bitmap& negative, RgbColor color, unsigned seed) {
  std::mt19937 random(seed);
  for (int speck = 0; speck < 20; ++speck) {
    const int x = int(random() % negative.width()), y = int(random() % negative.height());
    fillBitmapRect(negative, {x, y, x + 4, y + 4}, color);
  }
}

/// The standard film's conversion of a negative of 8 bits, whose pixels are the units of its frame.
class TestConversion {
 public:
  explicit TestConversion(const Bitmap& negative) {
    auto samples = std::make_shared<Image<std::uint16_t>>(negative.height(), negative.width(), 3);
    for (int y = 0; y < negative.height(); ++y) {
      for (int color = 0; color < 3; ++color) {
        for (int x = 0; x < negative.width(); ++x)
          samples->view().plane(y, color)[x] = 257 * negative.pixel(x, y)[color];
      }
    }
    pictures_.source = samples;
    pictures_.geometry.area = negative.bounds();
    pictures_.geometry.shown = {0, 0, double(negative.width()), double(negative.height())};
    frame.setUprightRect(pictures_.geometry.shown);
    frame.filmChannelGains.fill(1);
    frame.filmMode = 1;
    frame.filmExposure = 0.5;
    for (ChannelCurveBlock& block : frame.toneBlocks) block.highlight = 255;
  }

  bool lacksAColor() const { return ::lacksAColor(frame, negative()); }
  void measure() { updateNegativeConversion(frame, negative()); }

  Bitmap positiveOf(Bitmap picture) const {
    constexpr int entries = 4096;
    const LayerMix mix(frame, negative().film.sourceGamma);
    const FrameSettings mixed = mix.withMixedRanges(frame);
    const ToneConditions conditions = toneConditionsOf(mixed, negative());
    const Bitmap samples = picture;
    for (int color = 0; color < 3; ++color) {
      const auto inverted = buildToneGammaTable(entries, color + 1, mixed, conditions);
      std::vector<std::uint16_t> curve(entries);
      std::iota(curve.begin(), curve.end(), 0);
      conditions.applyFilmCurve(curve, mixed, color + 1);
      for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
          Rgb16 own;
          std::transform(samples.pixel(x, y), samples.pixel(x, y) + 3, own.begin(),
                         [](int level) { return std::uint16_t(257 * level); });
          const int sample = (mix.changesSamples() ? mix.mixed(own) : own)[color];
          picture.pixel(x, y)[color] =
              std::uint8_t(curve[std::min<int>(inverted[sample / 16], entries - 1)] / 16);
        }
      }
    }
    return picture;
  }

  FrameSettings frame{};

 private:
  Negative negative() const { return {pictures_, {}, {&factoryFilms().front().curves}}; }

  PreviewPictures pictures_;
};

/// The mean distance in L*a*b* between two sRGB pictures, over some thousand pixels.
inline double meanDeltaE(const Bitmap& one, const Bitmap& other) {
  const auto labOf = [](RgbColor color) {
    const auto mix = [red = std::pow(color.red / 255.0, 2.2), green = std::pow(color.green / 255.0, 2.2),
                      blue = std::pow(color.blue / 255.0, 2.2)](double r, double g, double b) {
      const double value = (r * red + g * green + b * blue) / (r + g + b);
      return value > 0.008856 ? std::cbrt(value) : 7.787 * value + 16 / 116.0;
    };
    const double x = mix(0.4124, 0.3576, 0.1805), y = mix(0.2126, 0.7152, 0.0722),
                 z = mix(0.0193, 0.1192, 0.9505);
    return std::array{116 * y, 500 * (x - y), 200 * (y - z)};
  };
  double sum = 0, count = 0;
  for (int y = 0; y < one.height(); y += 1 + one.height() / 50) {
    for (int x = 0; x < one.width(); x += 1 + one.width() / 50, ++count) {
      const auto a = labOf(one.color(x, y)), b = labOf(other.color(x, y));
      sum += std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
    }
  }
  return sum / count;
}
