#include "imaging/progress_thumbnail.h"

#include <gmock/gmock.h>

#include <numeric>

using testing::ElementsAre;

struct LayoutCase {
  int width, height;
  bool turned;
  ThumbnailLimits limits;
  int factor;
};

TEST(ProgressThumbnail, IsAsNearToTheBudgetAsWholeFactorsAllow) {
  const LayoutCase cases[] = {
      {1000, 1000, false, {25'000, 200, 200}, 6},   // 166 x 166 is nearer than 142 x 142, though too many
      {100, 50, false, {25'000, 200, 200}, 1},      // small images stay as they are
      {4000, 1000, false, {25'000, 200, 200}, 19},  // 20 would fit the area
      {4000, 1000, true, {25'000, 50, 400}, 19},    // which counts as it is shown
      {1, 1, false, {25'000, 200, 200}, 1},
  };
  for (const LayoutCase& test : cases) {
    SCOPED_TRACE(test.width);
    ThumbnailSize size = computeThumbnailLayout(test.width, test.height, test.turned, test.limits);
    EXPECT_EQ(size.factor, test.factor);
    EXPECT_EQ(size.width, test.width / test.factor);
  }
}

TEST(ProgressThumbnail, TakesEachRowThatItNeedsFromBandsOfAnySize) {
  constexpr int side = 600;  // becomes 150 pixels with factor 4
  std::vector<std::uint16_t> samples(side * side);
  for (int y = 0; y < side; ++y) std::fill_n(&samples[y * side], side, std::uint16_t((y / 4) << 8));
  ImageView<std::uint16_t> image(samples.data(), side, side, 1);

  ProgressThumbnail thumbnail(side, side, false, 100, 100);
  ASSERT_EQ(thumbnail.picture().width(), 150);
  EXPECT_TRUE(thumbnail.addRows<std::uint16_t>(image.band(0, 10), 0, {}));
  EXPECT_FALSE(thumbnail.addRows<std::uint16_t>(image.band(10, 2), 10, {}));  // between two rows
  EXPECT_EQ(thumbnail.picture().pixel(0, 4)[3], 0);                           // still transparent
  EXPECT_TRUE(thumbnail.addRows<std::uint16_t>(image.band(12, side - 12), 12, {}));
  for (int y = 0; y < 150; ++y) {
    ASSERT_EQ(thumbnail.picture().color(149, y),
              (RgbColor{std::uint8_t(y), std::uint8_t(y), std::uint8_t(y)}));
  }
}

TEST(ProgressThumbnail, ShowsSamplesAsTheRowsSay) {
  std::vector<std::uint8_t> planes = {10, 20, 30, 40, 50, 60};  // two pixels
  ImageView<std::uint8_t> color(planes.data(), 1, 2, 3), grey(planes.data(), 1, 2, 1);
  ProgressThumbnail thumbnail(2, 1, false, 100, 100);

  thumbnail.addRows<std::uint8_t>(color, 0, {.layout = SampleLayout::linePlanar});
  EXPECT_EQ(thumbnail.picture().color(1, 0), (RgbColor{20, 40, 60}));
  thumbnail.addRows<std::uint8_t>(color, 0, {.layout = SampleLayout::interleaved, .inverted = true});
  EXPECT_EQ(thumbnail.picture().color(1, 0), (RgbColor{215, 205, 195}));
  thumbnail.addRows<std::uint8_t>(grey, 0, {.only = ThumbnailRows::Channel::blue});
  EXPECT_EQ(thumbnail.picture().color(1, 0), (RgbColor{0, 0, 20}));
}

TEST(ThumbnailCollector, HandsOutTheImagesOwnSamplesTurned) {
  std::vector<std::uint16_t> samples(6 * 4);
  std::iota(samples.begin(), samples.end(), std::uint16_t(1000));
  ImageView<std::uint16_t> image(samples.data(), 4, 6, 1);

  ThumbnailCollector<std::uint16_t> collector(6, 4, 1, true, 10, 6);
  collector.addRows(image, 0, {.only = ThumbnailRows::Channel::green});
  auto thumbnail = collector.finish({.turn = true});
  ASSERT_TRUE(thumbnail);
  EXPECT_EQ(thumbnail->width, 2);
  EXPECT_EQ(thumbnail->height, 3);
  EXPECT_THAT(thumbnail->samples, ElementsAre(1012, 1000, 1014, 1002, 1016, 1004));

  EXPECT_FALSE(
      ThumbnailCollector<std::uint16_t>(6, 4, 1, false, 24, 6).finish({}));  // no more than the minimum
}
