/*
 * Tests the sharpener from outside, by comparing whole pictures before and after. The unsharp mask
 * is held against a slow model, sharpenedSample, which works out one sample at a time from the
 * full picture, while grain removal is checked with means worked out by hand. Other tests compare
 * a picture given in one piece with the same picture in bands, and make sure that planes don't
 * leak into each other. All of them go through sharpened, which makes a new sharpener for each
 * picture because it holds rows between calls.
 */
#include "sharpen/band_sharpener.h"

#include <cstdint>
#include <cstdlib>

#include "settings/frames/frame_defaults.h"
#include "sharpen/test_picture.h"

namespace {

// More than the rows of any picture here, so that a picture arrives as a single band.
constexpr int everything = 1000;  // rows

template <class Sample>
TestPicture<Sample> sharpened(const TestPicture<Sample>& picture, const SharpenSettings& settings,
                              int bandRows = everything, BandColor color = BandColor::rgb) {
  BandSharpener<Sample> sharpener(settings, picture.view.width, color);
  return filterInBands(picture, bandRows,
                       [&](const auto&... arguments) { return sharpener.sharpenBand(arguments...); });
}

/// Gives the settings of a new frame, but for the radius.
SharpenSettings maskOfRadius(int radius) {
  FrameSettings frame;
  setDefaultFrameSettings(frame, {}, false);
  // The stored class counts from 0, so radius 1 to 3 is class 0 to 2.
  frame.usmRadiusClass = std::uint8_t(radius - 1);
  return {frame, false};
}

// The two fields take the values in the opposite order of the parameters: A is the strength and B
// the threshold.
SharpenSettings grainRemoval(int threshold, int strength) {
  FrameSettings frame;
  frame.filterMode = EblFilterMode::tolx;
  frame.sharpenParamA = std::int16_t(strength);
  frame.sharpenParamB = std::int16_t(threshold);
  return {frame, false};
}

/// The unsharp mask for one sample, step by step.
template <class Sample>
int sharpenedSample(const ImageView<Sample>& image, int x, int y, int channel,
                    const SharpenSettings& settings) {
  // One quarter of each symmetric mask, picked by radius - 1 and then by the distances down and
  // across. For radius 1, four direct neighbours count 2 and four corners 1, which makes 12; the
  // sample itself counts 0.
  constexpr int weights[3][4][4] = {{{0, 2}, {2, 1}},
                                    {{0, 2, 1}, {2, 2, 1}, {1, 1, 0}},
                                    {{0, 2, 2, 1}, {2, 2, 2, 1}, {2, 2, 1, 0}, {1, 1, 0, 0}}};
  constexpr int full = std::numeric_limits<Sample>::max();
  const int radius = settings.radius, value = image.plane(y, channel)[x];
  std::int64_t total = 0, around = 0, center = 0;
  int lowest = full, highest = 0;
  for (int dy = -radius; dy <= radius; ++dy) {
    for (int dx = -radius; dx <= radius; ++dx) {
      const int weight = weights[radius - 1][std::abs(dy)][std::abs(dx)];
      total += weight * image.channels;
      // Sums up all channels, so that the channels of a pixel share one difference and are
      // sharpened to the same degree.
      for (int c = 0; c < image.channels; ++c) around += weight * image.plane(y + dy, c)[x + dx];
      // The range for the final limit comes from the 3 x 3 samples of this channel alone, even if
      // the mask is larger.
      if (std::abs(dx) > 1 || std::abs(dy) > 1) continue;
      lowest = std::min<int>(lowest, image.plane(y + dy, channel)[x + dx]);
      highest = std::max<int>(highest, image.plane(y + dy, channel)[x + dx]);
    }
  }
  for (int c = 0; c < image.channels; ++c) center += image.plane(y, c)[x];
  // Brings the pixel to the scale of around, which is a weighted sum over all channels. The lower
  // bound of 1 on both keeps the soft shadows from dividing by zero on black.
  center = std::max<std::int64_t>(total * center / image.channels, 1);
  around = std::max<std::int64_t>(around, 1);

  // Ten times the mean difference of a sample, which keeps one decimal in whole numbers:
  // surroundings of 110 around a 100 give 100.
  std::int64_t difference = std::abs(around - center) * 10 / total;
  const int threshold = settings.threshold * (full == 255 ? 1 : 256);
  if (difference <= threshold) return value;
  const int upTo = settings.sharpenUpTo;
  // The brightness at which sharpening begins, on the same scale as center. With sharpenUpTo at
  // 70, positives are sharpened above 30 % and negatives below 70 %.
  const std::int64_t limit = total * (settings.negative ? upTo : 100 - upTo) * (full + 1) / 100;
  const std::int64_t depth = settings.negative ? limit - center : center - limit;
  const std::int64_t fadeRange = total * (upTo / 2) * (full + 1) / 100;
  const bool darker = center < around;
  std::int64_t result = value;
  if (depth > 0) {
    // Lets the effect start at nothing instead of jumping in at the threshold. With a threshold of
    // 10, a difference of 11 becomes 2 and 15 becomes 10, and from 20 on it stays as it is.
    if (difference < 2 * threshold) difference = 2 * (difference - threshold);
    // Close to the brightness limit the effect fades out in proportion to the depth. The 16-bit
    // way computes in float and rounds, the 8-bit way cuts off, and the test asks for exact
    // equality, so each has to be followed.
    if (depth < fadeRange)
      difference = full == 255 ? difference * depth / fadeRange
                               : std::int64_t(float(difference) * float(depth) / float(fadeRange) + 0.5f);
    const int edge = (darker ? settings.darkEdge : settings.lightEdge) * settings.strength / 100;
    const std::int64_t change = (difference * edge + 50) / 100;
    result += darker ? -change : change;
  } else if (settings.softShadows) {
    // Moves the sample towards its surroundings instead of away from them. A 60 becomes 80 where
    // they are twice as bright, and 45 where they are half as bright.
    result = darker ? value * 256 / (256 - ((256 - center * 256 / around) / 2))
                    : value * (256 - ((256 - around * 256 / center) / 2)) / 256;
  }
  // With oversharpen at 0 the result stays within the range of the 3 x 3 samples. At 100 the gain
  // is 0.75, so a lowest sample of 100 allows results down to 75.
  const double gain = 1 - float(settings.oversharpen) / 400;
  return int(std::clamp<std::int64_t>(result, int(gain * lowest), full - int(gain * (full - highest))));
}

template <class Sample>
void expectUnsharpMask(const SharpenSettings& settings, int channels) {
  // Wider than what is worked on at a time.
  const TestPicture<Sample> source = livelyPicture<Sample>(1100, 12, channels);
  const auto result =
      sharpened(source, settings, everything, channels == 3 ? BandColor::rgb : BandColor::grey);
  const int radius = settings.radius;
  int changed = 0;
  for (int y = 0; y < source.view.rows; ++y) {
    for (int channel = 0; channel < channels; ++channel) {
      for (int x = 0; x < source.view.width; ++x) {
        // The mask needs radius samples on every side; nearer to the border the source value is
        // expected.
        const bool inside =
            std::min(x, y) >= radius && x + radius < source.view.width && y + radius < source.view.rows;
        const int value = source.view.plane(y, channel)[x];
        const int expected = inside ? sharpenedSample(source.view, x, y, channel, settings) : value;
        ASSERT_EQ(result.view.plane(y, channel)[x], expected) << x << ", " << y << " in channel " << channel;
        changed += expected != value;
      }
    }
  }
  // Keeps the test from passing on a picture that the settings leave nearly untouched.
  EXPECT_GT(changed, 1000);
}

TEST(UnsharpMask, ChangesEachPixelByItsSurroundings) {
  for (int radius = 1; radius <= 3; ++radius) {
    SharpenSettings plain = maskOfRadius(radius), soft = plain, negative = plain;
    soft.sharpenUpTo = 70;
    soft.softShadows = true;
    soft.strength = 300;
    soft.oversharpen = 100;
    negative.sharpenUpTo = 45;
    negative.negative = true;
    negative.lightEdge = 90;
    for (const SharpenSettings& settings : {plain, soft, negative}) {
      for (const int channels : {1, 3}) {
        SCOPED_TRACE(testing::Message() << "radius " << radius << ", up to " << settings.sharpenUpTo << ", "
                                        << channels << " channels");
        expectUnsharpMask<std::uint8_t>(settings, channels);
        expectUnsharpMask<std::uint16_t>(settings, channels);
      }
    }
  }
}

// The middle sample is itself the lowest of the nine, so the lower limit is a share of 100, and
// the darkening stops there.
TEST(UnsharpMask, StaysNearTheNeighbours) {
  TestPicture<std::uint8_t> picture(3, 3, 1);
  picture.samples.assign(9, 110);
  picture.samples[4] = 100;
  // The mask alone would give 80.
  EXPECT_EQ(sharpened(picture, maskOfRadius(1), everything, BandColor::grey).samples[4], 94);
}

template <class Sample>
void expectSameInBands(const SharpenSettings& settings, BandColor color) {
  const TestPicture<Sample> source = livelyPicture<Sample>(40, 230, color == BandColor::grey ? 1 : 3);
  const std::vector<Sample> whole = sharpened(source, settings, everything, color).samples;
  // Single rows are fewer than the filter needs around a row, so the window has to collect several
  // bands first. With 7 and 100 the last band is shorter than the others: 6 and 30 rows of the
  // 230.
  for (const int rows : {1, 7, 100})
    EXPECT_EQ(sharpened(source, settings, rows, color).samples, whole) << rows;
}

TEST(BandSharpener, GivesTheSameForBandsOfAnyHeight) {
  for (const SharpenSettings& settings :
       {SharpenSettings(), maskOfRadius(1), maskOfRadius(3), grainRemoval(15, 50)}) {
    for (const BandColor color : {BandColor::grey, BandColor::rgb, BandColor::lab}) {
      expectSameInBands<std::uint8_t>(settings, color);
      expectSameInBands<std::uint16_t>(settings, color);
    }
  }
}

// The planes of a row lie one after the other, so a filter that read past the end of a plane would
// mix full samples with those of the next one and change the even picture.
template <class Sample>
void expectChannelsApart(const SharpenSettings& settings) {
  for (int pure = 0; pure < 3; ++pure) {
    TestPicture<Sample> picture(30, 30, 3);
    for (int y = 0; y < 30; ++y)
      std::ranges::fill(picture.view.plane(y, pure), std::numeric_limits<Sample>::max());
    EXPECT_EQ(sharpened(picture, settings).samples, picture.samples) << "channel " << pure;
  }
}

TEST(BandSharpener, LeavesPureColorsAsTheyAre) {
  for (const SharpenSettings& settings : {maskOfRadius(1), grainRemoval(15, 50)}) {
    expectChannelsApart<std::uint8_t>(settings);
    expectChannelsApart<std::uint16_t>(settings);
  }
}

TEST(BandSharpener, SharpensOnlyTheLightnessOfLab) {
  const TestPicture<std::uint8_t> source = livelyPicture<std::uint8_t>(60, 20, 3);
  const auto result = sharpened(source, maskOfRadius(1), everything, BandColor::lab);
  EXPECT_FALSE(std::ranges::equal(result.view.plane(10, 0), source.view.plane(10, 0)));
  EXPECT_TRUE(std::ranges::equal(result.view.plane(10, 1), source.view.plane(10, 1)));
  EXPECT_TRUE(std::ranges::equal(result.view.plane(10, 2), source.view.plane(10, 2)));
  // Grain removal leaves even the lightness of Lab alone.
  EXPECT_EQ(sharpened(source, grainRemoval(15, 50), everything, BandColor::lab).samples, source.samples);
}

/// A column of 0 and 12 in turn with a bright half behind it.
TestPicture<std::uint8_t> grainBesideAnEdge() {
  TestPicture<std::uint8_t> picture(40, 9, 1);
  // Columns 0 to 19 are a chessboard of 112, where x + y is even, and 100; from column 20 on all
  // samples are 200.
  for (int y = 0; y < 9; ++y)
    for (int x = 0; x < 40; ++x) picture.view.row(y)[x] = x >= 20 ? 200 : (x + y) % 2 == 0 ? 112 : 100;
  return picture;
}

TEST(GrainRemoval, SmoothsEvenAreasAndKeepsEdges) {
  const TestPicture<std::uint8_t> source = grainBesideAnEdge();
  const auto result = sharpened(source, grainRemoval(15, 50), everything, BandColor::grey);
  const auto before = source.view.row(4), after = result.view.row(4);
  EXPECT_EQ(before[10], 112);
  // The 7 x 7 square around a 112 holds 25 samples of 112 and 24 of 100, so the mean is 5200 / 49
  // = 106.1. A strength of 50 goes half of the way from 112.
  EXPECT_EQ(after[10], 109) << "half way to the mean of 7 x 7 pixels, 106.1";
  EXPECT_EQ(after[19], before[19]) << "the smallest square holds the edge";
  EXPECT_EQ(after[2], before[2]) << "too near to the border";
  EXPECT_EQ(sharpened(source, grainRemoval(0, 50), everything, BandColor::grey).samples, source.samples);
  const int smallestSquare =
      sharpened(source, grainRemoval(15, 100), everything, BandColor::grey).view.row(4)[18];
  // Column 18 leaves room for only a 3 x 3 square before the bright half. It holds five samples of
  // 112 and four of 100, with a mean of 106.7, and a strength of 100 goes all the way there.
  EXPECT_EQ(smallestSquare, 107) << "the larger squares hold the edge";
}

}  // namespace
