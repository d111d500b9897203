#pragma once

#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "imaging/row_source.h"
#include "platform/geometry.h"

/// A detailed, grainy slide with dust, hairs and scratches on it, and its infrared scan, which shows a little
/// of the dyes and lies beside it.
template <class Sample>
struct DustyScan {
  static constexpr double unit = sizeof(Sample) == 1 ? 1 : 257;  ///< a level of 255

  Image<Sample> clean, dusty, infrared;
  Image<float> cover;  ///< the share of the light that the dirt takes
  std::vector<Point> specks;

  DustyScan(int width, int height, Point shift, int channels = 3)
      : clean(height, width, channels), dusty(clean), infrared(height, width, 1), cover(height, width, 1) {
    plantDirt();
    std::ranges::fill(std::span(infrared.view().data, std::size_t(width) * height), toSample(215));
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) scanPixel({x, y}, shift);
    }
  }

  Rows visibleRows() const {
    return rowsOfImage(dusty.view(), dusty.channels() == 3 ? PixelColor::rgb : PixelColor::grey);
  }
  Rows infraredRows() const { return rowsOfImage(infrared.view(), PixelColor::grey); }

  /// The summed distance from the clean picture within `area`, in levels of 255.
  double errorOf(const Image<Sample>& picture, Rect area) const {
    area = clipRectTo(area, bounds());
    double error = 0;
    for (int y = area.top; y < area.bottom; ++y) {
      for (int c = 0; c < clean.channels(); ++c) {
        const auto row = picture.view().plane(y, c), wanted = clean.view().plane(y, c);
        for (int x = area.left; x < area.right; ++x) error += std::abs(row[x] - wanted[x]);
      }
    }
    return error / unit;
  }

  /// The share of the pixels away from all dirt that have changed by a level or more.
  double harmedShare(const Image<Sample>& picture) const {
    constexpr int cell = 4;
    int away = 0, harmed = 0;
    for (int top = cell; top + 2 * cell <= clean.rows(); top += cell) {
      for (int left = cell; left + 2 * cell <= clean.width(); left += cell) {
        if (isDirty({left - cell, top - cell, left + 2 * cell, top + 2 * cell})) continue;
        for (int i = 0; i < cell * cell; ++i, ++away) {
          const int x = left + i % cell, y = top + i / cell;
          harmed += errorOf(picture, {x, y, x + 1, y + 1}) >= 1;
        }
      }
    }
    return double(harmed) / away;
  }

  Rect bounds() const { return {0, 0, clean.width(), clean.rows()}; }

 private:
  double uniform() { return double(random_()) / std::mt19937::max(); }
  double grain(double deviation) { return (uniform() + uniform() + uniform() - 1.5) * 2 * deviation; }
  static Sample toSample(double level) { return Sample(std::clamp(level, 0.0, 255.0) * unit + 0.5); }

  bool isDirty(const Rect& area) const {
    for (int y = area.top; y < area.bottom; ++y) {
      if (std::ranges::max(cover.view().row(y).subspan(area.left, rectWidth(area))) > 0) return true;
    }
    return false;
  }

  /// A disc with a soft rim.
  void dab(double centreX, double centreY, double radius, double density) {
    const Rect area = clipRectTo({int(centreX - radius - 1), int(centreY - radius - 1),
                                  int(centreX + radius + 2), int(centreY + radius + 2)},
                                 bounds());
    for (int y = area.top; y < area.bottom; ++y) {
      for (int x = area.left; x < area.right; ++x) {
        float& taken = cover.view().row(y)[x];
        taken = std::max(
            taken,
            float(density * std::clamp(radius + 0.5 - std::hypot(x - centreX, y - centreY), 0.0, 1.0)));
      }
    }
  }

  void plantDirt() {
    const auto somewhere = [&] {
      return Point{30 + int(uniform() * (clean.width() - 60)), 12 + int(uniform() * (clean.rows() - 24))};
    };
    const int area = clean.width() * clean.rows();
    for (int i = 0; i < area / 2500; ++i) {
      specks.push_back(somewhere());
      const double radius = 1 + 2 * uniform();
      dab(specks.back().x, specks.back().y, radius, 0.7 + 0.25 * uniform());
    }
    for (int i = 0; i < area / 30000; ++i) {
      const bool isHair = i % 2 == 0;
      const Point start = somewhere();
      double x = start.x, y = start.y,
             angle = isHair ? uniform() * 2 * std::numbers::pi : std::numbers::pi / 2;
      for (int step = 0; step < 200 && pointInRect(insetRect(bounds(), 26, 10), {int(x), int(y)}); ++step) {
        dab(x, y, isHair ? 1.2 : 0.8, isHair ? 0.85 : 0.4);
        x += std::cos(angle) / 2, y += std::sin(angle) / 2, angle += isHair ? 0.01 : 0;
      }
    }
  }

  /// Soft shapes, sharp edges and, in places, a fine weave.
  static double motif(Point pixel, int channel) {
    const double x = pixel.x, y = pixel.y;
    const double weave =
        (pixel.x / 40 + pixel.y / 56) % 3 == 0 ? 9 * std::sin(x * 1.1) * std::sin(y * 0.9) : 0;
    return 145 + 45 * std::sin(x / (31 + 9 * channel) + channel) * std::cos(y / (47 - 8 * channel)) +
           ((pixel.x + 2 * pixel.y) / 90 % 2 == 0 ? 18 : -18) + weave;
  }

  void scanPixel(Point pixel, Point shift) {
    const double passed = 1 - cover.view().row(pixel.y)[pixel.x];
    double root = 4.9;
    for (int c = 0; c < clean.channels(); ++c) {
      const double level = motif(pixel, c) + grain(3);
      clean.view().plane(pixel.y, c)[pixel.x] = toSample(level);
      dusty.view().plane(pixel.y, c)[pixel.x] = toSample(level * passed);
      root += (0.1 - 0.03 * c) * std::cbrt(level);
    }
    const Point place{pixel.x - shift.x, pixel.y - shift.y};
    if (pointInRect(bounds(), place))
      infrared.view().row(place.y)[place.x] = toSample(root * root * root * passed + grain(1));
  }

  std::mt19937 random_{7};
};
