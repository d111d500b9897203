/*
 * Holds the conversions between RGB and L*a*b* to known values, to the single-colour `rgbToLab`
 * and to `ColorTransform` as a second path. The choice of a working space is tested first, because
 * the tables are built from one. Buffers are a single row, interleaved for calls that take a
 * layout and in planes for the in-place calls without one. In-place calls overwrite their input,
 * so a test either refills the buffer or goes on with the new contents.
 */
#include <gmock/gmock.h>

#include "colormanagement/lab/lab_converter.h"
#include "colormanagement/lab/lab_tables.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "colormanagement/profiles/test_profiles.h"
#include "colormanagement/transforms/color_transform.h"
#include "platform/data_error.h"

namespace {

using testing::ElementsAre;
using enum SampleLayout;

// White, black, middle grey, red, green and blue.
constexpr std::array<std::uint8_t, 18> patches{255, 255, 255, 0, 0,   0, 128, 128, 128,
                                               255, 0,   0,   0, 255, 0, 0,   0,   255};

// Reorders a single row for the line-planar calls: white and black, 255 255 255 0 0 0, become 255
// 0 255 0 255 0.
std::vector<std::uint8_t> inPlanes(std::span<const std::uint8_t> pixels) {
  std::vector<std::uint8_t> planes;
  for (std::size_t channel = 0; channel < 3; ++channel) {
    for (std::size_t i = channel; i < pixels.size(); i += 3) planes.push_back(pixels[i]);
  }
  return planes;
}

TEST(WorkingSpace, ComesFromTheFirstThatDescribesOne) {
  const auto fixed = [](double value) { return std::int32_t(value * 65536); };
  const HostMonitor monitor{fixed(2.2),  fixed(0.64), fixed(0.33),   fixed(0.30), fixed(0.60),
                            fixed(0.15), fixed(0.06), fixed(0.3127), fixed(0.329)};
  EXPECT_EQ(setupWorkingSpace({}), WorkingSpace{});
  EXPECT_EQ(setupWorkingSpace({}, monitor),
            (WorkingSpace{2.2, {0.64, 0.33}, {0.3, 0.6}, {0.15, 0.06}, {0.3127, 0.329}}));
  // Both sources are given and the profile must win. The gamma can't show it, being 2.2 in both,
  // but the white can: x is 0.3457 here and 0.3127 for the monitor.
  const CblIcmProfile adobe = standardProfile(StandardProfile::adobeRgb);
  const WorkingSpace space = setupWorkingSpace(adobe, monitor);
  EXPECT_EQ(space.gamma, 2.2);
  EXPECT_NEAR(space.white.x, 0.3457, 0.0001);
  EXPECT_NEAR(space.red.x, 0.648, 0.001) << "red under the profile's own white, D50";

  // Green on top of red leaves no triangle of primaries, and a negative exponent is no tone curve;
  // either makes the whole monitor unusable.
  HostMonitor flat = monitor;
  flat.greenX = flat.redX, flat.greenY = flat.redY;
  HostMonitor still = monitor;
  still.gamma = -still.gamma;
  for (const HostMonitor& nonsense : {flat, still}) EXPECT_FALSE(readWorkingSpaceFromHostMonitor(nonsense));
  // Equal red and green leave the matrix to XYZ without an inverse, so there is no way back to
  // RGB.
  EXPECT_THROW(LabTables({.gamma = 1.8, .red = {0.3, 0.3}, .green = {0.3, 0.3}}), DataError);
}

TEST(LabTables, GiveWhiteAndBlackTheirExactValues) {
  const LabTables tables{WorkingSpace{}};
  const std::span whiteAndBlack(patches.data(), 6);
  std::vector<std::uint8_t> bytes = inPlanes(whiteAndBlack);
  tables.convertRgb8ToLab8(ImageView(bytes.data(), 1, 2, 3), false);
  EXPECT_THAT(bytes, ElementsAre(255, 0, 128, 128, 128, 128));
  bytes = inPlanes(whiteAndBlack);
  tables.convertRgb8ToLab8(ImageView(bytes.data(), 1, 2, 3), true);
  EXPECT_THAT(bytes, ElementsAre(255, 0, 0, 0, 0, 0));

  std::vector<std::uint16_t> words(6);
  tables.convertRgb8ToLab16(ImageView(whiteAndBlack.data(), 1, 2, 3), ImageView(words.data(), 1, 2, 3),
                            interleaved);
  // White comes out at 65282, two above the nominal 255 x 256 = 65280, and this very result is
  // pinned down.
  EXPECT_THAT(words, ElementsAre(65282, 32768, 32768, 0, 32768, 32768));
  words = {65535, 0, 65535, 0, 65535, 0};
  tables.convertRgb16ToLab16(ImageView(words.data(), 1, 2, 3), false);
  // Delivered words have another scale: a neutral a* or b* is half of 65534, so 32767 and not
  // 32768.
  EXPECT_THAT(words, ElementsAre(65535, 0, 32767, 32767, 32767, 32767));
}

TEST(LabTables, FollowTheRealCurveOfTheProfile) {
  EXPECT_TRUE(setupWorkingSpace(standardProfile(StandardProfile::adobeRgb)).curves[0].empty());
  // The inverse of L* as a formula: ((x + 0.16) / 1.16) cubed from x = 0.08 on, x / 9.033 below,
  // meeting at 0.008856. Grey 20 is x = 20 / 255 = 0.078 and so tests the straight piece.
  constexpr std::array<double, 5> lightness{3, 1 / 1.16, 0.16 / 1.16, 1 / 9.033, 0.08};
  for (const CblIcmProfile& profile :
       {standardProfile(StandardProfile::sRgb),
        rgbProfile(cmsBuildParametricToneCurve(nullptr, 4, lightness.data()), 4.3)}) {
    const LabTables tables(setupWorkingSpace(profile));
    const ColorTransform toLab(profile, standardProfile(StandardProfile::lab),
                               RenderingIntent::relativeColorimetric);
    for (const std::array<std::uint8_t, 3> color :
         {std::array<std::uint8_t, 3>{20, 20, 20}, {60, 25, 12}, {128, 200, 90}}) {
      std::array<std::uint16_t, 3> exact, words, lab;
      // The factor 257 spreads 8 bits over the full 16: 20 becomes 5140 and 255 becomes 65535.
      for (std::size_t i = 0; i < 3; ++i) exact[i] = words[i] = std::uint16_t(color[i] * 257);
      toLab.convert(ImageView(exact.data(), 1, 1, 3), interleaved);
      tables.convertRgb16ToLab16(ImageView(words.data(), 1, 1, 3), false);
      // L* 100 is 65535 in one result and 65280 in the other, so both are brought back to L*
      // before they are compared.
      EXPECT_NEAR(words[0] / 655.35, exact[0] / 652.8, 0.05);
      tables.convertRgb8ToLab16(ImageView(color.data(), 1, 1, 3), ImageView(lab.data(), 1, 1, 3),
                                interleaved);
      std::array<std::uint8_t, 3> back;
      tables.convertLab16ToRgb8(ImageView(lab.data(), 1, 1, 3), ImageView(back.data(), 1, 1, 3), interleaved);
      for (std::size_t i = 0; i < 3; ++i) {
        EXPECT_NEAR(lab[i], exact[i], 128);
        EXPECT_NEAR(back[i], color[i], 1);
      }
    }
  }
}

TEST(LabTables, AgreeInAllDepthsAndReturn) {
  const LabTables tables{WorkingSpace{}};
  constexpr int count = int(patches.size() / 3);
  std::vector<std::uint16_t> lab(patches.size());
  std::vector<std::uint8_t> lab8(patches.size()), back(patches.size());
  tables.convertRgb8ToLab16(ImageView(patches.data(), 1, count, 3), ImageView(lab.data(), 1, count, 3),
                            interleaved);
  for (std::size_t i = 0; i < patches.size(); i += 3) {
    const Vector3 exact =
        tables.rgbToLab({patches[i] / 255.0, patches[i + 1] / 255.0, patches[i + 2] / 255.0});
    EXPECT_NEAR(lab[i] / 652.8, exact[0], 0.1) << i;
    EXPECT_NEAR(lab[i + 1] / 256.0 - 128, exact[1], 0.3) << i;
    EXPECT_NEAR(lab[i + 2] / 256.0 - 128, exact[2], 0.3) << i;
    // Adding half a step before the shift rounds to the nearest: 65282 + 128 = 65410, which leaves
    // 255.
    for (std::size_t channel = 0; channel < 3; ++channel)
      lab8[i + channel] = std::uint8_t((lab[i + channel] + 128) >> 8);
  }
  tables.convertLab16ToRgb8(ImageView<const std::uint16_t>(lab.data(), 1, count, 3),
                            ImageView(back.data(), 1, count, 3), interleaved);
  for (std::size_t i = 0; i < patches.size(); ++i) EXPECT_NEAR(back[i], patches[i], 2) << i;
  tables.convertLab8ToRgb8(ImageView<const std::uint8_t>(lab8.data(), 1, count, 3),
                           ImageView(back.data(), 1, count, 3), interleaved);
  for (std::size_t i = 0; i < patches.size(); ++i) EXPECT_NEAR(back[i], patches[i], 12) << i;

  // L* 50, a* -120 and b* 0 ask for negative red, which must stop at 0 and not wrap round. The
  // conversion above left the red of white in `back[0]`, so an untouched buffer would fail.
  const std::array<std::uint8_t, 3> vividGreen{128, 8, 128};
  tables.convertLab8ToRgb8(ImageView(vividGreen.data(), 1, 1, 3), ImageView(back.data(), 1, 1, 3),
                           interleaved);
  EXPECT_EQ(back[0], 0) << "beyond all greens";
}

TEST(CblLabConverter, ConvertsAndReturns) {
  const CblLabConverter converter(adobeRgbPrimaries, 65535, 100);
  // White, a shadow, red, green, blue.
  const std::vector<float> rgb{65535, 100, 65535, 0, 0, 65535, 100, 0, 65535, 0, 65535, 100, 0, 0, 65535};
  std::vector<float> values = rgb;
  // Indices 0 to 4 are the first channel, 5 to 9 the second and 10 to 14 the third. The three
  // conversions below build on each other's result in this buffer, so their order counts.
  const ImageView rows(values.data(), 1, 5, 3);
  converter.rgbToXyz(rows);
  EXPECT_NEAR(values[0], 96.42, 0.02);
  EXPECT_NEAR(values[5], 100, 0.001);
  converter.xyzToLab(rows);
  EXPECT_NEAR(values[0], 100, 0.001);
  EXPECT_NEAR(values[5], 0, 0.001);
  EXPECT_NEAR(values[1], 903.3 * 100 / 65535, 0.001);
  const Vector3 red = labFromXyz(
      {adobeRgbPrimaries.red[0] / 0.9642, adobeRgbPrimaries.red[1], adobeRgbPrimaries.red[2] / 0.825});
  EXPECT_NEAR(values[2], red[0], 0.01);
  EXPECT_NEAR(values[7], red[1], 0.05);
  EXPECT_NEAR(values[12], red[2], 0.05);
  converter.labToRgb(rows);
  for (std::size_t i = 0; i < rgb.size(); ++i) EXPECT_NEAR(values[i], rgb[i], 1) << i;

  EXPECT_THROW(CblLabConverter({{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}, 1, 1), DataError);
}

}  // namespace
