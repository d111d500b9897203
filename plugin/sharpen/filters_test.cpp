/*
 * Runs the picture filters on small made-up pictures and compares the samples with values worked
 * out by hand, with a plain reference loop or with a run on the whole picture. Helpers wrap the
 * filters that work in bands, so that the same picture can be pushed through in portions of
 * different heights. Such runs must agree to the last bit, because band borders must not show in a
 * picture. Random noise has a fixed seed, which keeps the limits in the expectations repeatable.
 */
#include <gmock/gmock.h>

#include <cstdint>
#include <cstdlib>
#include <numeric>

#include "imaging/sample_kernels.h"
#include "sharpen/box_line_filter.h"
#include "sharpen/descreen_reader.h"
#include "sharpen/noise_filter.h"
#include "sharpen/red_eye.h"
#include "sharpen/test_picture.h"

namespace {

using testing::Each;
using testing::ElementsAre;

template <class Sample>
TestPicture<Sample> withoutRedEyes(const TestPicture<Sample>& picture, SampleLayout layout, int bandRows) {
  // A mask that is full on the left, half in the middle and empty on the right.
  const auto mask = [](int, std::span<std::uint8_t> weights) {
    // With 8 columns, 0 to 3 get the full weight 255, 4 and 5 get 51, which is a fifth of it, and
    // 6 and 7 get none.
    for (std::size_t x = 0; x < weights.size(); ++x)
      weights[x] = x < weights.size() / 2 ? 255 : x < weights.size() * 3 / 4 ? 51 : 0;
  };
  CblWeightedMask<Sample> filter({}, layout, mask);
  return filterInBands(picture, bandRows,
                       [&](const auto&... arguments) { return filter.pushLines(arguments...); });
}

TEST(RedEyes, TurnGreyWhereTheMaskIs) {
  TestPicture<std::uint8_t> picture(8, 5, 4);
  for (int y = 0; y < 5; ++y)
    for (int x = 0; x < 8; ++x)
      std::ranges::copy(std::array{200, 60, 20, 9}, picture.view.pixel(x, y).begin());
  const auto result = withoutRedEyes(picture, SampleLayout::interleaved, 100);
  EXPECT_THAT(result.view.pixel(1, 2), ElementsAre(42, 42, 42, 9));
  // Red moves a fifth of the way from 200 to 42: 200 - 158 / 5 = 168.4, stored as 168. The fourth
  // channel keeps its 9.
  EXPECT_THAT(result.view.pixel(5, 2), ElementsAre(168, 56, 24, 9)) << "a fifth of the way";
  EXPECT_THAT(result.view.pixel(7, 2), ElementsAre(200, 60, 20, 9));

  // The pixel checked below lies in row 1, so this change in row 2 can reach it only as a
  // neighbour.
  for (int x = 0; x < 8; ++x) picture.view.pixel(x, 2)[1] = 110;  // no longer twice as red as green
  EXPECT_THAT(withoutRedEyes(picture, SampleLayout::interleaved, 100).view.pixel(1, 1),
              ElementsAre(42, 42, 42, 9))
      << "red neighbours count";
}

TEST(RedEyes, AreTheSameForBandsOfAnyHeight) {
  const TestPicture<std::uint16_t> picture = livelyPicture<std::uint16_t>(50, 230, 3);
  const auto whole = withoutRedEyes(picture, SampleLayout::linePlanar, 1000);
  // Without this check the comparisons below would also pass for a filter that changes nothing.
  EXPECT_NE(whole.samples, picture.samples);
  for (const int rows : {1, 7, 100})
    EXPECT_EQ(withoutRedEyes(picture, SampleLayout::linePlanar, rows).samples, whole.samples) << rows;
}

/// The same pixels in the other layout.
template <class Sample>
TestPicture<Sample> interleaved(const TestPicture<Sample>& planar) {
  TestPicture<Sample> result = planar;
  interleavePlanarRows<Sample>(planar.view, result.view);
  return result;
}

TEST(BoxLineFilter, ConvolvesABand) {
  std::array<double, 25> kernel;
  // Weights run from 19/128 in the centre to -1/128 in the corners and add up to 175/128, so
  // bright places go beyond 255 and the upper limit is tested too. As multiples of 1/128 they give
  // exact float sums in whatever order they are added, which is why the results can be compared
  // for equality.
  for (int i = 0; i < 25; ++i) kernel[i] = (19 - 7 * std::abs(i / 5 - 2) - 3 * std::abs(i % 5 - 2)) / 128.0;
  const CblBoxLineFilter filter(kernel, 5);
  const TestPicture<std::uint8_t> source = livelyPicture<std::uint8_t>(300, 20, 3);
  TestPicture<std::uint8_t> planar = source;
  // Rows 2 to 17 of 20 are filtered, which leaves the two rows above and below that a 5 x 5 kernel
  // reaches.
  filter.filterBand<std::uint8_t>(source.view, planar.view.band(2, 16));

  for (int y = 2; y < 18; ++y) {
    for (int x = 0; x < 300; ++x) {
      float sum = 0;
      for (int dy = -2; dy <= 2; ++dy)
        for (int dx = -2; dx <= 2; ++dx)
          sum +=
              float(kernel[(dy + 2) * 5 + dx + 2]) * source.view.plane(y + dy, 1)[std::clamp(x + dx, 0, 299)];
      // Fractions are cut off, not rounded. The assertion ends the test at the first wrong pixel
      // instead of reporting up to 4800 of them.
      ASSERT_EQ(planar.view.plane(y, 1)[x], int(std::clamp(sum, 0.0f, 255.0f))) << x << ", " << y;
    }
  }
}

/// Stands for a picture whose channels are L*a*b* already.
const LabConversion scaled{[](ImageView<float> rows) {
                             // Maps 0 to 65535 onto 0 to 100. The noise of the test below stays
                             // under 0.46 on that scale, while its edge is a jump of about 30.5.
                             for (int y = 0; y < rows.rows; ++y)
                               for (float& value : rows.row(y)) value /= 655.35f;
                           },
                           [](ImageView<float> rows) {
                             for (int y = 0; y < rows.rows; ++y)
                               for (float& value : rows.row(y)) value *= 655.35f;
                           }};

// Mean step between neighbouring samples. It reads `plane[last]`, so `last` must be a column of
// the plane and greater than `first`.
double roughness(std::span<const std::uint16_t> plane, int first, int last) {
  double sum = 0;
  for (int x = first; x < last; ++x) sum += std::abs(plane[x + 1] - plane[x]);
  return sum / (last - first);
}

TEST(NoiseFilter, SmoothsNoiseAndKeepsEdges) {
  TestPicture<std::uint16_t> source(100, 40, 3), result(100, 40, 3);
  std::mt19937 random(3);
  for (int y = 0; y < 40; ++y)
    for (int channel = 0; channel < 3; ++channel)
      for (int x = 0; x < 100; ++x)
        source.view.plane(y, channel)[x] = std::uint16_t((x < 50 ? 20000 : 40000) + random() % 300);

  // Each call overwrites `result`, so the expectations on `result` belong to the call just before
  // them. The range up to column 48 leaves out the edge between 49 and 50.
  const auto filter = [&](int chroma, int lightness) {
    EXPECT_TRUE(filterBlockTwoStage16(source.view, 0, result.view, SampleLayout::linePlanar,
                                      {.chromaAmount = chroma, .lightnessAmount = lightness}, scaled));
    return roughness(result.view.plane(20, 0), 0, 48) / roughness(source.view.plane(20, 0), 0, 48);
  };
  EXPECT_EQ(filter(0, 0), 1);
  EXPECT_EQ(result.samples, source.samples);
  EXPECT_LT(filter(0, 50), 0.5);
  // 20000 to 20300 is the range of the noise on this side; samples mixed in from beyond the edge
  // would lift the value out of it.
  EXPECT_NEAR(result.view.plane(20, 0)[49], 20150, 150);
  EXPECT_NEAR(result.view.plane(20, 0)[50], 40150, 150);
  EXPECT_NEAR(filter(40, 0), 1, 0.01) << "colours leave the lightness alone";
  EXPECT_LT(roughness(result.view.plane(20, 1), 0, 48), 0.2 * roughness(source.view.plane(20, 1), 0, 48));
  EXPECT_NEAR(result.view.plane(20, 2)[49], 20150, 150);
}

TEST(NoiseFilter, LooksAtTheRowsAroundABlock) {
  const TestPicture<std::uint16_t> source = livelyPicture<std::uint16_t>(70, 100, 3);
  const NoiseFilterSettings settings{.chromaAmount = 60, .lightnessAmount = 60};
  TestPicture<std::uint16_t> whole = source, part(70, 30, 3);
  const auto filter = [&](ImageView<std::uint16_t> block, int firstRow, ImageView<std::uint16_t> finished) {
    return filterBlockTwoStage16(block, firstRow, finished, SampleLayout::linePlanar, settings, scaled);
  };
  ASSERT_TRUE(filter(whole.view, 0, whole.view));
  TestPicture<std::uint16_t> surroundings = source;
  // The block holds rows 20 to 89 of the source, and finishing starts at its row 20, which is row
  // 40 of the picture. The 20 rows on either side must cover the filter's radius for the results
  // to be equal.
  ASSERT_TRUE(filter(surroundings.view.band(20, 70), 20, part.view));
  for (int y = 0; y < 30; ++y) EXPECT_TRUE(std::ranges::equal(part.view.row(y), whole.view.row(40 + y))) << y;

  LockedFlag cancel;
  cancel.set();
  EXPECT_FALSE(
      filterBlockTwoStage16(source.view, 0, part.view, SampleLayout::linePlanar, settings, scaled, &cancel));
}

template <class Sample>
std::vector<Sample> descreened(const TestPicture<Sample>& source, int width, int height, int bandRows,
                               int sourceRows = 1000) {
  int read = 0;
  const auto readRows = [&](ImageView<Sample> rows) {
    // Gives at most `sourceRows` rows per call, and 0 once the source is used up.
    const int count = std::min({rows.rows, sourceRows, source.view.rows - read});
    for (int y = 0; y < count; ++y) std::ranges::copy(source.view.row(read + y), rows.row(y).begin());
    read += count;
    return count;
  };
  DescreenReader<Sample> reader(readRows, {source.view.width, source.view.rows}, {width, height},
                                source.view.channels);
  TestPicture<Sample> output(width, height, source.view.channels);
  int done = 0;
  // After the last row the reader is asked for an empty band and must return 0 to end the loop.
  while (const int rows = reader.readDescreenBand(output.view.band(done, std::min(bandRows, height - done))))
    done += rows;
  EXPECT_EQ(done, height);
  return output.samples;
}

TEST(DescreenReader, AveragesTheScreenAway) {
  // A chequerboard of 2 x 2 blocks that repeats after 4 pixels; its mean is 150.
  TestPicture<std::uint8_t> screen(64, 61, 1);
  for (int y = 0; y < 61; ++y)
    for (int x = 0; x < 64; ++x) screen.view.row(y)[x] = (x / 2 + y / 2) % 2 == 0 ? 200 : 100;
  EXPECT_THAT(descreened(screen, 20, 20, 1000), Each(150));
  EXPECT_THAT(descreened(screen, 50, 50, 1000), Each(150)) << "enlarged from half the size";

  for (const auto& [width, height] : {std::pair(1, 1), std::pair(5, 1), std::pair(1, 5)}) {
    TestPicture<std::uint8_t> tiny(width, height, 3);
    std::ranges::fill(tiny.samples, std::uint8_t(90));
    EXPECT_THAT(descreened(tiny, width, height, 1), Each(90)) << width << " x " << height;
  }
}

TEST(DescreenReader, GivesTheSameForBandsOfAnyHeight) {
  const TestPicture<std::uint16_t> source = livelyPicture<std::uint16_t>(90, 401, 3);
  // 170 rows are less than half of 401 and 320 are more, so both strong reduction and enlargement
  // from half the size are covered.
  for (const int height : {170, 320}) {
    const std::vector<std::uint16_t> whole = descreened(source, 40, height, 1000);
    for (const int rows : {1, 7, 100}) EXPECT_EQ(descreened(source, 40, height, rows), whole) << rows;
    EXPECT_EQ(descreened(source, 40, height, 7, 3), whole) << "the source gives three rows at a time";
  }
}

}  // namespace
