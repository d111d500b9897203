/*
 * Checks the sample kernels and the channel statistics on tiny pictures whose results can be
 * worked out by hand. The kernel tests run the same numbers through several layouts, and the
 * statistics tests place pixels right at the limits that decide whether they count.
 */
#include <gmock/gmock.h>

#include "imaging/sample_kernels.h"
#include "imaging/statistics/channel_statistics.h"

using testing::ElementsAre;
using Words = std::vector<std::uint16_t>;

TEST(SampleKernels, MatrixWorksInAllLayouts) {
  // The second row of the matrix picks blue, the third gives -red + green + 1.004 blue: -1000 +
  // 2000 + 3012 = 4012 for the first pixel.
  const Matrix3 matrix{1, 0, 0, 0, 0, 1, -1, 1, 1.004};
  const Words expected{1000, 3000, 4012, 60000, 0, 0};  // the sums 4012 and -50000
  Words interleaved{1000, 2000, 3000, 60000, 10000, 0}, planar{1000, 60000, 2000, 10000, 3000, 0};
  Words withAlpha{1000, 2000, 3000, 5, 60000, 10000, 0, 6};
  const auto apply = [&](Words& samples, int channels, SampleLayout layout) {
    const ImageView<std::uint16_t> view(samples.data(), 1, 2, channels);
    // Source and destination are the same view, so this covers working in place as well.
    applyClampedMatrix<std::uint16_t>(matrix, view, view, layout);
  };
  apply(interleaved, 3, SampleLayout::interleaved);
  EXPECT_EQ(interleaved, expected);
  apply(planar, 3, SampleLayout::linePlanar);
  EXPECT_THAT(planar, ElementsAre(1000, 60000, 3000, 0, 4012, 0));
  apply(withAlpha, 4, SampleLayout::interleaved);
  // The fourth channel, 5 and 6, has to survive.
  EXPECT_THAT(withAlpha, ElementsAre(1000, 3000, 4012, 5, 60000, 0, 0, 6));
}

TEST(SampleKernels, InterleaveChannels) {
  const Words planar{1, 2, 10, 20, 100, 200, 1000, 2000};
  Words pixels(8);
  interleavePlanarRows<std::uint16_t>(ImageView(planar.data(), 1, 2, 4), ImageView(pixels.data(), 1, 2, 4));
  EXPECT_THAT(pixels, ElementsAre(1, 10, 100, 1000, 2, 20, 200, 2000));
}

TEST(SampleKernels, ReduceToOneChannel) {
  const std::vector<std::uint8_t> rows{1, 2, 10, 20, 100, 200};
  std::vector<std::uint8_t> grey(2);
  const auto sum = [](int red, int green, int blue) { return red + green + blue; };
  // Channel 0 asks for the grey function: 1 + 10 + 100 and 2 + 20 + 200. Channel 3 below copies
  // the third plane and ignores the function.
  extractChannelMask({rows.data(), 1, 2, 3}, ImageView<std::uint8_t>(grey.data(), 1, 2, 1), 0, sum);
  EXPECT_THAT(grey, ElementsAre(111, 222));
  extractChannelMask({rows.data(), 1, 2, 3}, ImageView<std::uint8_t>(grey.data(), 1, 2, 1), 3, sum);
  EXPECT_THAT(grey, ElementsAre(100, 200));

  std::vector<std::uint8_t> bits(1);
  packLineArt<std::uint8_t>(std::vector<std::uint8_t>{0, 200, 127, 128}, bits);
  // Samples 0 and 127 lie below half scale and set the bits 128 and 32, together 0xa0.
  EXPECT_THAT(bits, ElementsAre(0xa0));
}

TEST(ChannelStatistics, LeavesOutHighlights) {
  const Words pixels{49150, 100, 200, 49151, 0, 0, 50, 300, 400, 65535, 65535, 65535};
  const ImageView<const std::uint16_t> row(pixels.data(), 1, 4, 3);
  // Three quarters of 65535, cut to an integer, is 49151, and a pixel must stay below it: 49150
  // counts, 49151 doesn't. The red mean is (49150 + 50) / 2 = 24600.
  const auto cut = channelStatistics16(row, SampleLayout::interleaved, {.maximum = 65535});
  EXPECT_EQ(cut.counted, 2);
  EXPECT_THAT(cut.means, ElementsAre(24600, 200, 300));
  EXPECT_EQ(channelStatistics16(row, SampleLayout::interleaved, {}).counted, 3);
  // Read as planes of four samples, the last three pixels have a blue of 65535 and drop out, which
  // leaves only the first.
  EXPECT_EQ(channelStatistics16(row, SampleLayout::linePlanar, {}).means[0], 49150);
}

TEST(ChannelStatistics, PrefersBrightNeutralPixels) {
  // Ten dark and two bright pixels of the reference colour, and a red one.
  Words pixels;
  for (int i = 0; i < 10; ++i) pixels.insert(pixels.end(), {1000, 2000, 3000});
  for (int i = 0; i < 2; ++i) pixels.insert(pixels.end(), {10000, 20000, 30000});
  pixels.insert(pixels.end(), {30000, 2000, 3000});
  const ImageView<const std::uint16_t> row(pixels.data(), 1, 13, 3);
  const auto bright = channelStatistics16(row, SampleLayout::interleaved, {.reference = {100, 200, 300}});
  // 12 of 13 pixels are neutral. The two with green 20000 are more than a tenth of those 12, so
  // they alone make the mean.
  EXPECT_EQ(bright.counted, 2);
  EXPECT_THAT(bright.means, ElementsAre(10000, 20000, 30000));
  EXPECT_EQ(channelStatistics16(row, SampleLayout::interleaved, {.reference = {100, 200, 0}}).counted, 13);

  Words halved(65536);
  for (std::size_t i = 0; i < halved.size(); ++i) halved[i] = std::uint16_t(i / 2);
  const auto mapped =
      channelStatistics16(row, SampleLayout::interleaved, {.tables = {halved}, .reference = {50, 200, 300}});
  // The table halves red before the comparison, so the reference has to hold the halved red of 50.
  EXPECT_THAT(mapped.means, ElementsAre(5000, 20000, 30000));
}
