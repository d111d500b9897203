#include "imaging/statistics/preview_measurements.h"

#include <gtest/gtest.h>

namespace {

constexpr DoubleRect everything{0, 0, 4, 2};

template <class Color>
std::shared_ptr<const Image<std::uint16_t>> pictureOf(int width, int height, Color colorAt) {
  auto picture = std::make_shared<Image<std::uint16_t>>(height, width, 3);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x)
      for (int channel = 0; channel < 3; ++channel)
        picture->view().plane(y, channel)[x] = colorAt(x, y)[channel];
  return picture;
}

/// 40 x 20 pixels, ten to a unit.
template <class Color>
PreviewPictures previewOf(Color colorAt) {
  PreviewPictures pictures;
  pictures.geometry.area = {0, 0, 40, 20};
  pictures.geometry.shown = everything;
  pictures.source = pictureOf(40, 20, colorAt);
  return pictures;
}

/// Red rises to the right, green downwards.
Rgb16 ramps(int x, int y) {
  return {std::uint16_t(1000 + 100 * x), std::uint16_t(500 + 10 * y), 7};
}

TEST(PreviewMeasurements, FilmBaseJoinsTheChannels) {
  const SampleRange extremes{{0, 0, 65535}, {65535, 65535, 65535}};
  EXPECT_NEAR(measureFilmBase(extremes, 0, 2).value()[0].low, 1.0 / 9, 1e-6);
  EXPECT_EQ(measureFilmBase(extremes, 3, 0).value()[0].low, 1);
  EXPECT_FALSE(measureFilmBase(extremes, 0, 0.1));
}

TEST(PreviewMeasurements, Histograms) {
  const PreviewPictures pictures = previewOf([](int, int) { return Rgb16{65535, 16384, 0}; });
  const FrameHistograms plain = buildFrameHistograms(pictures, {0, 0, 1, 1}, {.bins = 11, .gamma = 2});
  EXPECT_EQ(plain.pixels, 100);
  for (const auto& [channel, bin] : {std::pair(0, 5), {1, 10}, {2, 5}, {3, 0}})
    EXPECT_EQ(plain.counts[channel][bin], 100U) << channel;

  const SampleRange range{{0, 0, 0}, {65535, 16384, 0}};
  const auto stretched =
      buildFrameHistograms(pictures, everything, {.bins = 11, .reversed = true, .stretch = range});
  EXPECT_EQ(stretched.counts[2][0], 800U);
  EXPECT_EQ(stretched.counts[3][10], 800U);
}

TEST(PreviewMeasurements, DarkestAndBrightestLieWithinTheLimits) {
  const PreviewPictures pictures = previewOf(ramps);
  const auto found = findDarkestAndBrightest(pictures, everything, {{1200, 0, 7}, {3000, 600, 7}}).value();
  EXPECT_EQ(found.darkest, ramps(2, 0));
  EXPECT_EQ(found.brightest, ramps(20, 10));
  EXPECT_FALSE(findDarkestAndBrightest(pictures, everything, {{0, 0, 0}, {9, 9, 9}}));
}

TEST(PreviewMeasurements, MeanAtAPointFollowsTheOrientation) {
  PreviewPictures pictures = previewOf(ramps);
  EXPECT_EQ(averagePreviewColorAt(pictures, {0, 0}, 1), (Rgb16{1050, 505, 7}));
  pictures.geometry.orientation = orientationEntry(0, 0, 1);
  EXPECT_EQ(averagePreviewColorAt(pictures, {0, 30}, 0), ramps(30, 19));
  EXPECT_FALSE(averagePreviewColorAt(pictures, {30, 0}, 1));
}

TEST(PreviewMeasurements, SmallAreasTakeTheLargePicture) {
  PreviewPictures pictures = previewOf(ramps);
  pictures.largeSource = pictureOf(80, 40, ramps);
  EXPECT_FALSE(useLargePreviewForArea(pictures, {0, 0, 10, 10}));
  EXPECT_EQ(findDarkestAndBrightest(pictures, everything).value().brightest, ramps(79, 39));
}

}  // namespace
