/*
 * Tests the line resampler and the free rotation on tiny pictures with known results and on noise.
 * For noise there are no expected values: a picture made in one go is compared with the same
 * picture made in pieces, because neither the cuts nor the blocks may show. `resampleInChunks`
 * plays the caller of `LineResampler`, asking how many lines it needs and feeding at most that
 * many, and the resampler's tests all go through it.
 */
#include <gmock/gmock.h>

#include <numbers>

#include "imaging/resampling/free_rotation.h"
#include "imaging/resampling/line_resampler.h"

using testing::Each;
using testing::ElementsAre;

namespace {

template <class Sample>
std::vector<Sample> noise(int count) {
  std::vector<Sample> samples;
  std::uint32_t value = 7;
  // A linear congruential generator with a fixed start, so each call gives the same samples. Its
  // low bits repeat quickly, which is why the upper half is taken.
  for (int i = 0; i < count; ++i) samples.push_back(Sample((value = value * 1664525 + 1013904223) >> 16));
  return samples;
}

/// Feeds a picture in chunks and asks for `room` lines at a time.
template <class Sample>
std::vector<Sample> resampleInChunks(const std::vector<Sample>& picture, const ResamplerSetup& setup,
                                     int chunkLines, int room) {
  const ImageView<const Sample> source(picture.data(), setup.sourceLines, setup.sourceWidth, setup.channels);
  std::vector<Sample> output(std::size_t(setup.outputLines * setup.outputWidth * setup.channels));
  const ImageView<Sample> result(output.data(), setup.outputLines, setup.outputWidth, setup.channels);
  LineResampler<Sample> resampler(setup);
  int read = 0, written = 0;
  while (written < setup.outputLines) {
    const int wanted = std::min(room, setup.outputLines - written);
    // `sourceLinesNeeded` stops at the picture's last line, so the band stays inside the source.
    // It is 0 when the carried lines already suffice.
    const int chunk = std::min(chunkLines, resampler.sourceLinesNeeded(wanted));
    const int lines = resampler.resample(source.band(read, chunk), result.band(written, wanted));
    EXPECT_TRUE(chunk > 0 || lines > 0);
    EXPECT_TRUE(wanted % 2 != 0 || lines % 2 == 0 || written + lines == setup.outputLines);
    // Without progress the loop would never end; the expectation above has then already failed.
    if (chunk == 0 && lines == 0) break;
    read += chunk;
    written += lines;
  }
  return output;
}

template <class Sample>
void expectSameResultForAllCuts() {
  for (const bool weighted : {true, false}) {
    // The pairs cover an unchanged size, a mild and a strong reduction, an enlargement and a
    // single pixel, where the step between ends is 0.
    for (const auto& [width, lines] : {std::pair{37, 53}, {20, 31}, {9, 5}, {60, 100}, {1, 1}}) {
      const ResamplerSetup setup{37, 53, width, lines, 3, weighted, 0};
      const auto picture = noise<Sample>(37 * 53 * 3);
      const auto whole = resampleInChunks(picture, setup, 53, lines);
      if (width == 37) {
        EXPECT_EQ(whole, picture);
      }
      // First the source comes in small chunks with plenty of room, then the room is small. Rooms
      // of 1 and 7 allow odd numbers of lines, 2 and 100 don't.
      for (const int cut : {1, 2, 7}) {
        EXPECT_EQ(resampleInChunks(picture, setup, cut, 100), whole) << width;
        EXPECT_EQ(resampleInChunks(picture, setup, 100, cut), whole) << width;
      }
    }
  }
}

std::vector<std::uint8_t> resampleRow(std::vector<std::uint8_t> row, int width, bool weighted,
                                      int cropTolerance = 0) {
  // With one line in and one out, the vertical step only copies, so the result shows the
  // horizontal kernel alone.
  return resampleInChunks<std::uint8_t>(row, {int(row.size()), 1, width, 1, 1, weighted, cropTolerance}, 1,
                                        1);
}

}  // namespace

TEST(LineResampler, DoesntDependOnCuts) {
  expectSameResultForAllCuts<std::uint8_t>();
  expectSameResultForAllCuts<std::uint16_t>();
}

TEST(LineResampler, ScalesRows) {
  // The second value lies at 0.5: 0.5625 * 100 - 0.0625 * 200 = 43.75, rounded to 44.
  EXPECT_THAT(resampleRow({0, 100, 200}, 5, true), ElementsAre(0, 44, 100, 156, 200));
  // Interpolation cuts fractions off: 66.67 becomes 66. The last position, 3.33, has no right
  // neighbour and repeats 40.
  EXPECT_THAT(resampleRow({0, 100, 200, 40}, 6, false), ElementsAre(0, 66, 133, 200, 93, 40));
  EXPECT_THAT(resampleRow({10, 20, 30, 40}, 2, false), ElementsAre(10, 30));
  EXPECT_THAT(resampleRow(std::vector<std::uint8_t>(50, 201), 7, true), Each(201));
  // The middle lies evenly between black and white, 127.5, and rounds up. At the ends the negative
  // weights overshoot, so 0 and 255 also test the clamping.
  EXPECT_THAT(resampleRow({0, 0, 0, 0, 255, 255, 255, 255}, 3, true), ElementsAre(0, 128, 255));
  EXPECT_THAT(resampleRow({1, 2, 3, 4}, 3, false, 1), ElementsAre(1, 2, 3));
}

TEST(LineResampler, ScalesColumnsLikeRows) {
  const ResamplerSetup setup{1, 4, 1, 6, 1, false, 0};
  EXPECT_THAT(resampleInChunks<std::uint8_t>({0, 100, 200, 40}, setup, 1, 1),
              ElementsAre(0, 66, 133, 200, 93, 40));
  // Enlarging gives the columns the same table as the rows above, so the same numbers must come
  // out, here from lines that arrive singly.
  const ResamplerSetup cubic{1, 3, 1, 5, 1, true, 0};
  EXPECT_THAT(resampleInChunks<std::uint8_t>({0, 100, 200}, cubic, 1, 1), ElementsAre(0, 44, 100, 156, 200));
}

namespace {

constexpr float quarterTurn = float(std::numbers::pi / 2);

}  // namespace

TEST(FreeRotation, TurnsPointsCounterClockwise) {
  // y grows downwards: the point below the centre moves to its right.
  EXPECT_EQ(rotatePointAround({50, 60}, {50, 50}, {0, 0}, quarterTurn), (Point{60, 50}));
  EXPECT_EQ(rotatePointAround({60, 50}, {50, 50}, {3, 4}, quarterTurn), (Point{53, 45}));
}

TEST(FreeRotation, WithoutAngleCopiesTheTarget) {
  const auto samples = noise<std::uint16_t>(5 * 4 * 3);
  std::vector<std::uint16_t> output(samples.size(), 1);
  RotatedBlock block;
  block.target = {5, 4, 0, 0};  // corners in the other order
  resampleRotated<std::uint16_t>({samples.data(), 4, 5, 3}, {output.data(), 4, 5, 3}, block,
                                 SampleLayout::interleaved);
  EXPECT_EQ(output, samples);

  std::ranges::fill(output, std::uint16_t(1));
  // This target starts just behind the last column, so clipping leaves nothing and the output must
  // keep its ones.
  block.target = {5, 0, 9, 4};
  resampleRotated<std::uint16_t>({samples.data(), 4, 5, 3}, {output.data(), 4, 5, 3}, block,
                                 SampleLayout::interleaved);
  EXPECT_THAT(output, Each(1));
}

TEST(FreeRotation, TurnsPictureClockwise) {
  const std::vector<std::uint8_t> samples{1, 2, 3, 4, 5, 6, 7, 8, 9};
  std::vector<std::uint8_t> output(9);
  RotatedBlock block;
  block.target = {0, 0, 3, 3};
  // The middle pixel stays in place, and the left column, read from the bottom, becomes the top
  // row.
  block.centre = {1, 1};
  block.radians = quarterTurn;
  resampleRotated<std::uint8_t>({samples.data(), 3, 3, 1}, {output.data(), 3, 3, 1}, block,
                                SampleLayout::linePlanar);
  EXPECT_THAT(output, ElementsAre(7, 4, 1, 8, 5, 2, 9, 6, 3));
}

TEST(FreeRotation, InterpolatesWithRoundingAndCopiesOtherChannels) {
  // At 60 degrees, one pixel to the right is half a pixel to the right in the source.
  const std::vector<std::uint16_t> samples{255, 10, 256, 20};
  std::vector<std::uint16_t> output(2);
  RotatedBlock block;
  block.target = {1, 0, 2, 1};
  // The buffer's only pixel stands for output position 1, half a pixel from the centre once turned
  // back.
  block.destinationOrigin = {1, 0};
  block.radians = float(std::numbers::pi / 3);
  block.interpolatedChannels = 1;
  resampleRotated<std::uint16_t>({samples.data(), 1, 2, 2}, {output.data(), 1, 1, 2}, block,
                                 SampleLayout::interleaved);
  // Channel 0 lies midway between 255 and 256 and rounds up. Channel 1 takes the nearest sample,
  // 10, where interpolation would give 15.
  EXPECT_THAT(output, ElementsAre(256, 10));
}

TEST(FreeRotation, BlocksFitTogether) {
  const int width = 150, height = 60;
  for (const SampleLayout layout : {SampleLayout::interleaved, SampleLayout::linePlanar}) {
    const auto samples = noise<std::uint8_t>(width * height * 3);
    const ImageView<const std::uint8_t> source(samples.data(), height, width, 3);
    std::vector<std::uint8_t> whole(samples.size()), assembled(samples.size());
    RotatedBlock block;
    block.target = {0, 0, width, height};
    block.centre = {width / 2, height / 2};
    block.radians = 0.3f;
    resampleRotated<std::uint8_t>(source, {whole.data(), height, width, 3}, block, layout);
    for (int top = 0; top < height; top += 7) {
      const int rows = std::min(7, height - top);
      block.destinationOrigin = {0, top};
      const ImageView<std::uint8_t> band(assembled.data() + top * width * 3, rows, width, 3);
      for (int left = 0; left < width; left += 41) {
        // Neither 41 nor 7 divides the picture's size, so the blocks at the right and bottom reach
        // beyond it and have to be clipped. The centre stays the same for all blocks, as it is a
        // position in the whole picture.
        block.target = {left, top, left + 41, top + 7};
        resampleRotated<std::uint8_t>(source, band, block, layout);
      }
    }
    EXPECT_EQ(assembled, whole);
  }
}
