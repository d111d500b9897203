/*
 * Checks the shadow lift against known levels, and that neither the band height nor a cut-out
 * changes the result. Both tests send drawn pictures through `lifted`, which collects the
 * resulting rows in an image. The first looks at one pixel of flat areas in 8 and 16 bits, the
 * second compares textured pictures exactly.
 */
#include "sharpen/contrast/adaptive_contrast.h"

#include <gtest/gtest.h>

#include "sharpen/descreen/test_screen.h"

namespace {

using Byte = std::uint8_t;
using Word = std::uint16_t;

// An empty `whole` makes the picture its own frame. With the default `bandRows` the pictures here
// are read in a single band.
template <class Sample>
Image<Sample> lifted(const Image<Sample>& image, ContrastSettings settings, Rect whole = {},
                     int bandRows = 1000) {
  Progress progress;
  const auto color = image.channels() == 3 ? PixelColor::rgb : PixelColor::grey;
  const Rows rows = applyAdaptiveContrast(rowsOfImage(image.view(), color), settings, whole, {}, progress);
  Image<Sample> result(image.rows(), image.width(), image.channels());
  while (rows->rowsLeft() > 0)
    rows->read(result.view().band(rows->nextRow(), std::min(bandRows, rows->rowsLeft())));
  return result;
}

TEST(AdaptiveContrast, LiftsShadowsAndLeavesBlackAndLights) {
  struct Case {
    std::vector<int> from;
    ContrastSettings settings;
    std::vector<int> to;
  };
  // A flat 20 is stretched to 30, mapped to 39 and blended by 0.82.
  for (const Case& one : {Case{{20}, {50, 25, 25}, {35}},
                          {{20, 20, 20}, {50, 25, 25}, {35, 35, 35}},
                          {{20}, {0, 25, 25}, {28}},
                          {{20}, {100, 0, 25}, {20}},
                          {{0, 0, 0}, {100, 100, 1}, {0, 0, 0}},
                          {{65}, {100, 25, 25}, {65}},
                          {{255, 255, 255}, {100, 100, 100}, {255, 255, 255}},
                          {{30, 10, 0}, {50, 100, 100}, {66, 21, 0}},
                          {{30, 10, 0}, {50, 100, 1}, {32, 31, 31}}}) {
    const int channels = int(one.from.size());
    const auto level = [&](int, int, int channel) { return one.from[channel] / 255.0; };
    const auto bytes = lifted(drawLevels<Byte>(9, 9, channels, level), one.settings);
    const auto words = lifted(drawLevels<Word>(9, 9, channels, level), one.settings);
    for (int channel = 0; channel < channels; ++channel) {
      // Levels that must not change get no leeway. Words are scaled by 65535 / 255 = 257 and may
      // be 3 levels off, since their steps aren't cut to whole 8-bit levels.
      const int leeway = one.from == one.to ? 0 : 1;
      EXPECT_NEAR(bytes.view().plane(4, channel)[4], one.to[channel], leeway) << one.from[0];
      EXPECT_NEAR(words.view().plane(4, channel)[4] / 257.0, one.to[channel], 3 * leeway) << one.from[0];
    }
  }
}

TEST(AdaptiveContrast, GivesTheSameInBandsAndInAPartOfTheFrame) {
  const auto level = [](int x, int y, int channel) {
    return 0.12 + 0.1 * std::sin(x * y * 0.001 + x * 0.2 + channel);
  };
  const auto picture = drawLevels<Word>(700, 300, 3, level);
  const auto whole = lifted(picture, {});
  EXPECT_TRUE(lifted(picture, {}, {}, 7) == whole);

  const auto part = drawLevels<Word>(
      80, 60, 3, [&](int x, int y, int channel) { return level(x + 301, y + 100, channel); });
  // The frame is 301 + 399 = 700 columns wide, as the whole picture is, so both grids have cells
  // of 3 columns with the same borders. Cells at the edge of the part may have seen only some of
  // their pixels, hence the rows and columns left out below.
  const auto detail = lifted(part, {}, {-301, -100, 399, 200});
  for (int y = 10; y < 50; ++y)
    ASSERT_TRUE(std::ranges::equal(detail.view().plane(y, 1).subspan(12, 56),
                                   whole.view().plane(y + 100, 1).subspan(313, 56)));
}

}  // namespace
