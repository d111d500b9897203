#include "film/negative_conversion.h"

#include <gtest/gtest.h>

#include "film/test_negatives.h"

namespace {

constexpr int sceneWidth = 600, sceneHeight = 450;

/// Light and shade on grey things, above a row of coloured ones. `cast` tints the middle tones.
Bitmap shadedScene(std::array<double, 3> cast = {}) {
  constexpr double tints[][3] = {{1, 0.6, 0.5}, {0.6, 1, 0.5}, {0.5, 0.6, 1}};
  Bitmap scene(sceneWidth, sceneHeight, 24);
  for (int y = 0; y < sceneHeight; ++y) {
    for (int x = 0; x < sceneWidth; ++x) {
      const double light = 0.5 + 0.48 * std::sin(x / 31.0) * std::cos(y / 43.0);
      for (int color = 0; color < 3; ++color) {
        const double tint = y > 3 * sceneHeight / 4 ? tints[3 * x / sceneWidth][color] : 1;
        scene.pixel(x, y)[color] = std::uint8_t(255 * light * tint + cast[color] * 4 * light * (1 - light));
      }
    }
  }
  return scene;
}

Bitmap automaticPositive(const Bitmap& measured, const Bitmap& negative) {
  TestConversion conversion(measured);
  conversion.measure();
  return conversion.positiveOf(negative);
}

Bitmap automaticPositive(const Bitmap& negative) {
  return automaticPositive(negative, negative);
}

/// The mean of `measure` over the grey things of the scene.
template <class Measure>
double meanOverGreys(const Bitmap& picture, Measure measure) {
  double sum = 0, count = 0;
  for (int y = 0; y < 3 * sceneHeight / 4; y += 7) {
    for (int x = 0; x < sceneWidth; x += 7, ++count) sum += measure(picture.color(x, y));
  }
  return sum / count;
}

double castOfGreys(const Bitmap& picture) {
  return meanOverGreys(picture, [](RgbColor color) {
    const auto [lowest, highest] = std::minmax({color.red, color.green, color.blue});
    return highest - lowest;
  });
}

TEST(NegativeConversion, SpecksAndAMovedEdgeChangeLittle) {
  const Bitmap negative = TestFilm().negativeOf(shadedScene()), positive = automaticPositive(negative);
  for (const RgbColor color : {RgbColor{230, 125, 93}, {140, 62, 5}, {255, 255, 255}, {0, 0, 0}}) {
    Bitmap specked = negative;
    addSpecks(specked, color, 1);
    EXPECT_LT(meanDeltaE(positive, automaticPositive(specked, negative)), 1) << int(color.red);
  }
  TestConversion cut(negative);
  cut.frame.setUprightRect({0, 0, 0.97 * sceneWidth, sceneHeight});
  cut.measure();
  EXPECT_LT(meanDeltaE(positive, cut.positiveOf(negative)), 1);
}

TEST(NegativeConversion, RemovesACastInEveryChannelAlike) {
  std::array<double, 3> left;
  for (int color = 0; color < 3; ++color) {
    std::array<double, 3> cast{};
    cast[color] = 16;
    const auto tintOf = [&](const Bitmap& scene) {
      return meanOverGreys(automaticPositive(TestFilm().negativeOf(scene)), [&](RgbColor own) {
        const std::array<int, 3> levels{own.red, own.green, own.blue};
        return levels[color] - (levels[(color + 1) % 3] + levels[(color + 2) % 3]) / 2.0;
      });
    };
    left[color] = tintOf(shadedScene(cast)) - tintOf(shadedScene());
    EXPECT_LT(std::abs(left[color]), cast[color] / 2) << color;
  }
  EXPECT_LT(std::ranges::max(left) - std::ranges::min(left), 2);
}

TEST(NegativeConversion, AThinNegativeIsNoDarkerThanASoundOne) {
  const auto lightnessWith = [](double exposure) {
    const TestFilm film{.exposures{exposure, exposure, exposure}};
    return meanOverGreys(automaticPositive(film.negativeOf(shadedScene())),
                         [](RgbColor color) { return color.green; });
  };
  EXPECT_NEAR(lightnessWith(4), lightnessWith(40), 15);
}

TEST(NegativeConversion, MendsABlueThatACameraHasCrushedAndLeavesASoundOne) {
  Bitmap negative = TestFilm{.base{212, 120, 70}}.negativeOf(shadedScene());
  TestConversion sound(negative);
  sound.measure();
  EXPECT_FALSE(LayerMix(sound.frame, 2.2).changesSamples());

  // The camera takes more from blue where the film is dense, and cuts it off there.
  for (int y = 0; y < sceneHeight; ++y) {
    for (int x = 0; x < sceneWidth; ++x)
      negative.pixel(x, y)[2] = std::uint8_t(std::max(negative.pixel(x, y)[2] - 36, 0));
  }
  EXPECT_LT(castOfGreys(automaticPositive(negative)), 8);
}

TEST(NegativeConversion, OnlyAFilmWithoutAMaskLacksAColor) {
  const auto lacksBlue = [](double green, double blue) {
    return TestConversion(TestFilm{.base{212, green, blue}}.negativeOf(shadedScene())).lacksAColor();
  };
  EXPECT_TRUE(lacksBlue(170, 3));
  EXPECT_TRUE(lacksBlue(170, 40));
  EXPECT_FALSE(lacksBlue(170, 110));
  EXPECT_FALSE(lacksBlue(110, 3));

  // In the dense parts of a dark negative, noise stands in for the blue that isn't there.
  Bitmap dense = TestFilm{.base{212, 170, 40}, .exposures{400, 400, 400}}.negativeOf(shadedScene());
  for (int y = 0; y < sceneHeight; ++y) {
    for (int x = 0; x < sceneWidth; ++x)
      dense.pixel(x, y)[2] = std::max<std::uint8_t>(dense.pixel(x, y)[2], 18);
  }
  EXPECT_TRUE(TestConversion(dense).lacksAColor());
}

}  // namespace
