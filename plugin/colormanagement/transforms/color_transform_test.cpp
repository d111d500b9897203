/*
 * Checks colour conversions against three kinds of reference: LittleCMS computing in floating
 * point, values worked out by hand, and the input itself after a conversion that should preserve
 * it. The profiles are chosen so that both the fast matrix path and the LittleCMS paths are
 * reached. Conversions often overwrite their input, so such tests take a copy or compute the
 * reference first. Tolerances are in steps of the sample type, so 2 means far less at 16 bits than
 * at 8. The last two tests cover the proof on a bitmap and the helpers that show single inks,
 * which work on plain 8-bit samples.
 */
#include "colormanagement/transforms/color_transform.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#include "colormanagement/output_channels.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "colormanagement/profiles/test_profiles.h"
#include "platform/data_error.h"

namespace {

using Words = std::vector<std::uint16_t>;
using enum SampleLayout;

Words randomPixels(std::size_t pixels) {
  // The fixed seed gives the same pixels in each run, so a failure can be repeated.
  std::mt19937 random(7);
  Words samples(3 * pixels);
  for (std::uint16_t& sample : samples) sample = std::uint16_t(random() >> (random() % 16));
  // Pixel 0 becomes black and pixel 1 white, so both ends of the range are covered. This needs
  // room for at least two pixels.
  std::fill_n(samples.begin(), 3, std::uint16_t(0));
  std::fill_n(samples.begin() + 3, 3, std::uint16_t(65535));
  return samples;
}

/// What LittleCMS gives in floating point, without its short cuts.
std::vector<float> exactColors(const CblIcmProfile& from, const CblIcmProfile& to, const Words& pixels,
                               int intent = INTENT_PERCEPTUAL) {
  const LcmsProfile source = openColorProfile(from), destination = openColorProfile(to);
  // Floating-point formats on both sides keep LittleCMS from rounding to 16 bits on the way, and
  // without optimisation it doesn't replace the profiles' steps by a precalculated table.
  const LcmsTransform transform(cmsCreateTransform(source.get(), TYPE_RGB_FLT, destination.get(),
                                                   TYPE_RGB_FLT, intent,
                                                   cmsFLAGS_NOOPTIMIZE | cmsFLAGS_NOCACHE));
  std::vector<float> colors(pixels.size());
  std::ranges::transform(pixels, colors.begin(), [](std::uint16_t sample) { return sample / 65535.0f; });
  cmsDoTransform(transform.get(), colors.data(), colors.data(), cmsUInt32Number(pixels.size() / 3));
  // Floating-point results may leave 0 to 1 when a colour lies outside the destination's gamut,
  // while 16-bit samples end there. The fraction is kept, so the caller compares with the
  // unrounded value.
  for (float& value : colors) value = std::clamp(value, 0.0f, 1.0f) * 65535;
  return colors;
}

TEST(ColorTransform, AgreesWithTheExactConversionOfRgbProfiles) {
  const CblIcmProfile formula = sRgbByFormula(), adobe = standardProfile(StandardProfile::adobeRgb),
                      wide = standardProfile(StandardProfile::wideGamut),
                      linear = rgbProfile(cmsBuildGamma(nullptr, 1));
  const Words pixels = randomPixels(20000);
  // The pairs cover a small gamut to a larger one and back, a straight curve at one end, and a
  // profile to itself, where the picture should come back nearly unchanged.
  for (const auto& [from, to] :
       {std::pair(formula, adobe), std::pair(adobe, formula), std::pair(wide, formula),
        std::pair(linear, wide), std::pair(adobe, adobe)}) {
    Words converted = pixels;
    // The 20000 pixels are seen as 100 rows of 200.
    ColorTransform(from, to, RenderingIntent::perceptual)
        .convert(ImageView(converted.data(), 100, 200, 3), interleaved);
    const std::vector<float> exact = exactColors(from, to, pixels);
    float worst = 0;
    // The largest difference is collected first, so that a bad pair gives one message and not
    // thousands.
    for (std::size_t i = 0; i < exact.size(); ++i) worst = std::max(worst, std::abs(converted[i] - exact[i]));
    EXPECT_LT(worst, 1.5) << from.getDescription() << " to " << to.getDescription();
  }
}

TEST(ColorTransform, IsAsExactWithTheAbsoluteIntent) {
  // The white point is changed in the open profile and then written to bytes, because
  // ColorTransform takes a CblIcmProfile and not a LittleCMS handle.
  const LcmsProfile paper = openColorProfile(sRgbByFormula());
  // The absolute intent scales XYZ by source white over destination white. Against a D50
  // destination, Z shrinks to about 0.65 / 0.825 = 0.79 of its value, so a conversion that ignored
  // the tag would miss by far more than 1.5.
  const cmsCIEXYZ yellowish{0.88, 0.9, 0.65};
  cmsWriteTag(paper.get(), cmsSigMediaWhitePointTag, &yellowish);
  const CblIcmProfile from(bytesOfProfile(paper.get())), to = standardProfile(StandardProfile::adobeRgb);
  Words pixels = randomPixels(2000);
  // This has to come before the conversion, which overwrites the pixels.
  const std::vector<float> exact = exactColors(from, to, pixels, INTENT_ABSOLUTE_COLORIMETRIC);
  ColorTransform(from, to, RenderingIntent::absoluteColorimetric)
      .convert(ImageView(pixels.data(), 1, 2000, 3), interleaved);
  for (std::size_t i = 0; i < exact.size(); ++i) ASSERT_NEAR(pixels[i], exact[i], 1.5) << i;
}

TEST(ColorTransform, FollowsACurveThatFalls) {
  // Two entries make a straight line from 65535 down to 0. The matrix engine needs rising curves
  // and declines this one, so the conversion goes through LittleCMS.
  constexpr std::array<cmsUInt16Number, 2> negative{65535, 0};
  Words grey(3, 16384);
  ColorTransform(rgbProfile(cmsBuildTabulatedToneCurve16(nullptr, 2, negative.data())),
                 rgbProfile(cmsBuildGamma(nullptr, 1)), RenderingIntent::perceptual)
      .convert(ImageView(grey.data(), 1, 1, 3), interleaved);
  // The falling curve turns 16384 into 49151, and the straight curve of the destination leaves it
  // there. The wide tolerance leaves room for the precalculated table used for pictures.
  EXPECT_NEAR(grey[1], 65535 - 16384, 100);
}

TEST(ColorTransform, TakesLabWithAllItsBits) {
  const CblIcmProfile lab = standardProfile(StandardProfile::lab);
  // The low byte of each sample is 255, as in 30207 = 117 * 256 + 255. A path that dropped the low
  // byte would be off by 255, far beyond the tolerance of 2.
  const Words colors{30207, 33023, 32767, 255, 20479, 45055};
  Words pixels = colors;
  ColorTransform(lab, lab, RenderingIntent::relativeColorimetric)
      .convert(ImageView(pixels.data(), 1, 2, 3), interleaved);
  for (std::size_t i = 0; i < colors.size(); ++i) EXPECT_NEAR(pixels[i], colors[i], 2) << i;
}

TEST(ColorTransform, KeepsTheShadowsOfCurvesThatAreTables) {
  Words ramp(3000);
  // Three equal samples make one grey, so the 1000 pixels run through the levels 0 to 999, the
  // darkest 1.5 percent of the range.
  for (std::size_t i = 0; i < ramp.size(); ++i) ramp[i] = std::uint16_t(i / 3);
  const Words before = ramp;
  ColorTransform(standardProfile(StandardProfile::sRgb), sRgbByFormula(), RenderingIntent::perceptual)
      .convert(ImageView(ramp.data(), 1, 1000, 3), interleaved);
  // Both profiles describe sRGB, so each level should stay where it is. Rounding to coarse curve
  // entries would show here as steps.
  for (std::size_t i = 0; i < ramp.size(); ++i) EXPECT_NEAR(ramp[i], before[i], 8) << i;
}

/// Pure red, green and blue from sRGB to a printer's inks and back, in every layout and depth.
template <class Sample>
void sendPatchesToInksAndBack(SampleLayout layout) {
  // The conversion of -1 wraps to the largest value, 255 or 65535.
  constexpr Sample top = Sample(-1);
  const bool isPlanar = layout == linePlanar;
  // Three patches of three channels form a diagonal that reads the same by pixel and by channel.
  // The inks, three patches of four channels, are what differs between the layouts.
  const std::vector<Sample> rgb = isPlanar ? std::vector<Sample>{top, 0, 0, 0, top, 0, 0, 0, top}
                                           : std::vector<Sample>{top, 0, 0, 0, top, 0, 0, 0, top};
  // Red takes no cyan, full magenta and full yellow. Interleaved, that is the first four samples,
  // 0, top, top, 0; planar, it is the first sample of each of the four lines.
  const std::vector<Sample> inks = isPlanar
                                       ? std::vector<Sample>{0, top, top, top, 0, top, top, top, 0, 0, 0, 0}
                                       : std::vector<Sample>{0, top, top, 0, top, 0, top, 0, top, top, 0, 0};
  const double tolerance = top * 0.1;  // the inks come from a coarse table
  const auto near = [&](const std::vector<Sample>& expected) {
    // One matcher for each sample lets a failure name the position that is off.
    std::vector<testing::Matcher<double>> matchers;
    for (const Sample sample : expected) matchers.push_back(testing::DoubleNear(sample, tolerance));
    return testing::ElementsAreArray(matchers);
  };

  const CblIcmProfile picture = standardProfile(StandardProfile::sRgb), printer = inkProfile();
  const ColorTransform toInks(picture, printer, RenderingIntent::perceptual),
      back(printer, picture, RenderingIntent::perceptual);
  EXPECT_EQ(toInks.destinationChannels(), 4);
  std::vector<Sample> separated(12), seen(9);
  // Both conversions share this view: the first writes the inks through it and the second reads
  // them, so errors of the first carry over into the way back.
  const ImageView<Sample> inkRow(separated.data(), 1, 3, 4);
  toInks.convert<Sample>(ImageView(rgb.data(), 1, 3, 3), inkRow, layout);
  // The samples are widened because the matchers compare doubles.
  EXPECT_THAT(std::vector<double>(separated.begin(), separated.end()), near(inks));
  back.convert<Sample>(inkRow, ImageView<Sample>(seen.data(), 1, 3, 3), layout);
  EXPECT_THAT(std::vector<double>(seen.begin(), seen.end()), near(rgb));
}

TEST(ColorTransform, KeepsTheOrderOfChannels) {
  sendPatchesToInksAndBack<std::uint8_t>(interleaved);
  sendPatchesToInksAndBack<std::uint8_t>(linePlanar);
  sendPatchesToInksAndBack<std::uint16_t>(interleaved);
  sendPatchesToInksAndBack<std::uint16_t>(linePlanar);
}

// Black point compensation is switched on only for the perceptual and saturation intents, and only
// towards a profile of the output class. The test looks at both sides of that rule.
TEST(ColorTransform, KeepsDarkGreysApartOnPaperWithAWeakBlack) {
  constexpr double weakBlack = 0.2;
  const CblIcmProfile picture = standardProfile(StandardProfile::sRgb), printer = inkProfile(weakBlack);
  const auto inksOfDarkGreys = [&](const CblIcmProfile& to, RenderingIntent intent) {
    std::vector<std::uint8_t> greys{17, 17, 17, 34, 34, 34, 45, 45, 45}, inks(12);
    ColorTransform(picture, to, intent)
        .convert<std::uint8_t>(ImageView(greys.data(), 1, 3, 3), ImageView(inks.data(), 1, 3, 4),
                               interleaved);
    // Four inks follow each other for each pixel, so 0, 4 and 8 are the first ink of the three
    // greys.
    return std::array<int, 3>{inks[0], inks[4], inks[8]};
  };
  for (const auto intent : {RenderingIntent::perceptual, RenderingIntent::saturation}) {
    const auto [darkest, darker, dark] = inksOfDarkGreys(printer, intent);
    // Darker greys need more ink, and the margin of 4 keeps rounding from passing as a difference.
    EXPECT_GT(darkest, darker + 4);
    EXPECT_GT(darker, dark + 4);
  }
  // Without compensation all three greys end at the printer's black, with the first ink at its
  // full 255.
  const std::array<int, 3> oneBlack{255, 255, 255};
  EXPECT_EQ(inksOfDarkGreys(printer, RenderingIntent::relativeColorimetric), oneBlack);
  // The same tables under the input class get no compensation, even with the perceptual intent.
  EXPECT_EQ(inksOfDarkGreys(inkProfile(weakBlack, cmsSigInputClass), RenderingIntent::perceptual), oneBlack);
}

TEST(ColorTransform, GivesLabInTheCodingOfTheSeparationTables) {
  const ColorTransform toLab(standardProfile(StandardProfile::sRgb), standardProfile(StandardProfile::lab),
                             RenderingIntent::relativeColorimetric);
  // White, black and red. In this coding L* = 100 is 65280, or 652.8 for each unit, and a* and b*
  // are stored as (value + 128) * 256, so neutral is 32768 and an a* of 80.8 gives 208.8 * 256.
  Words pixels{65535, 65535, 65535, 0, 0, 0, 65535, 0, 0};
  toLab.convert(ImageView(pixels.data(), 1, 3, 3), interleaved);
  // L*a*b* of sRGB red under D50 is 54.3, 80.8, 69.9.
  const std::array<double, 9> expected{65280, 32768,        32768,       0,          32768,
                                       32768, 54.3 * 652.8, 208.8 * 256, 197.9 * 256};
  // A tolerance of 60 is about 0.1 in L* and 0.23 in a* and b*.
  for (std::size_t i = 0; i < pixels.size(); ++i) EXPECT_NEAR(pixels[i], expected[i], 60) << i;
}

TEST(ColorTransform, TreatsGreysAsGreys) {
  const CblIcmProfile grey = standardProfile(StandardProfile::grey),
                      adobe = standardProfile(StandardProfile::adobeRgb);
  // Line by line, these are the red, green and blue of three greys: 0, 20000 and 65535.
  Words pixels{0, 20000, 65535, 0, 20000, 65535, 0, 20000, 65535};
  const Words before = pixels;
  const ImageView row(pixels.data(), 1, 3, 3);
  ColorTransform(adobe, grey, RenderingIntent::perceptual).convert(row, linePlanar);
  // Grey has one channel, so only the first line holds the result.
  for (std::size_t i = 0; i < 3; ++i) EXPECT_NEAR(pixels[i], before[i], 2);
  // Clearing the other two lines makes sure that green and blue come from the way back and aren't
  // left over from the input.
  std::fill_n(pixels.begin() + 3, 6, std::uint16_t(0));
  const ColorTransform toRgb(grey, adobe, RenderingIntent::perceptual);
  toRgb.convert(row, linePlanar);
  for (std::size_t i = 0; i < pixels.size(); ++i) EXPECT_NEAR(pixels[i], before[i], 6);
}

TEST(ColorTransform, RefusesWhatIsNoProfile) {
  const CblIcmProfile good = standardProfile(StandardProfile::sRgb);
  const std::vector<std::byte> whole = inkProfile().readWholeProfile();
  // The first two cases are no bytes at all and 5000 zeros. The others are a valid profile cut
  // short around the 128 bytes of the ICC header: within it, one byte before its end, right after
  // it, and later.
  std::vector<std::vector<std::byte>> broken{{}, std::vector<std::byte>(5000)};
  for (const std::size_t size :
       {std::size_t(4), std::size_t(127), std::size_t(128), std::size_t(140), std::size_t(300)})
    broken.emplace_back(whole.begin(), whole.begin() + std::ptrdiff_t(size));
  for (const auto& bytes : broken) {
    // Each broken profile is tried as source and as destination, since both have to be opened. Its
    // constructor is inside the macro too, so the error may come from either step.
    EXPECT_THROW(ColorTransform(CblIcmProfile(bytes), good, RenderingIntent::perceptual), DataError)
        << bytes.size();
    EXPECT_THROW(ColorTransform(good, CblIcmProfile(bytes), RenderingIntent::perceptual), DataError)
        << bytes.size();
  }
  EXPECT_THROW(ColorTransform(good, CblIcmProfile("/no/such.icc"), RenderingIntent::perceptual), DataError);
}

TEST(CblIcmProofTransform, ShowsWhatTheDeviceCan) {
  const CblIcmProfile picture = standardProfile(StandardProfile::adobeRgb);
  const CblIcmProofTransform proof(picture, inkProfile());
  Bitmap bitmap(3, 1, 32);
  const auto set = [&](int x, std::array<std::uint8_t, 3> color) {
    // Green and grey read the same from either end, so the order of red and blue in the bitmap's
    // memory doesn't matter here.
    std::ranges::copy(color, bitmap.pixel(x, 0));
  };
  set(0, {0, 255, 0});
  set(1, {128, 128, 128});
  set(2, {0, 255, 0});
  // The rectangle ends before column 2 and reaches below the single row, so it also has to be cut
  // to the bitmap.
  EXPECT_TRUE(proof.translateBitmap(bitmap, {0, 0, 2, 9}));
  EXPECT_GT(bitmap.color(0, 0).red, 100) << "this green lies outside of the printer's colours";
  EXPECT_NEAR(bitmap.color(1, 0).green, 128, 2);
  EXPECT_EQ(bitmap.color(2, 0), (RgbColor{0, 255, 0})) << "outside of the rectangle";

  const Bitmap before = bitmap;
  // This rectangle starts right of the last column. Having nothing to do counts as success.
  EXPECT_TRUE(proof.translateBitmap(bitmap, {3, 0, 9, 9}));
  // A callback that returns false stops the work, which the result reports. The comparison below
  // covers this call and the one before.
  EXPECT_FALSE(proof.translateBitmap(bitmap, bitmap.bounds(), [](auto) { return false; }));
  EXPECT_EQ(bitmap, before);
}

TEST(OutputChannels, ShowSingleInks) {
  std::vector<std::uint8_t> inks{10, 20, 30, 40, 50, 60, 70, 80}, rgb(6);
  const ImageView rows(inks.data(), 1, 2, 4), colors(rgb.data(), 1, 2, 3);
  // The result is the number of channels that are kept; mask bits beyond the four channels don't
  // count.
  EXPECT_EQ(maskChannels(rows, 0xFFFF), 4);
  // Bit 0 stands for the first channel, so 0b1010 keeps the second and fourth and sets the others
  // to 0. The steps below read just those two.
  EXPECT_EQ(maskChannels(rows, 0b1010), 2);
  EXPECT_THAT(inks, testing::ElementsAre(0, 20, 0, 40, 0, 60, 0, 80));
  // Inverted, the fourth channel gives 255 - 40 = 215 and 255 - 80 = 175.
  expandGreyToRgb8(rows, 3, true, colors);
  EXPECT_THAT(rgb, testing::ElementsAre(215, 215, 215, 175, 175, 175));
  expandGreyToRgb8(rows, 1, false, colors);
  EXPECT_THAT(rgb, testing::ElementsAre(20, 20, 20, 60, 60, 60));
  const std::vector<std::uint8_t> halves{128, 255, 0, 128, 255, 0};
  // A factor of 255 leaves a sample as it is, and 128 halves it: 20 * 128 / 255 is about 10.
  multiplyChannels8(colors, ImageView<const std::uint8_t>(halves.data(), 1, 2, 3));
  EXPECT_THAT(rgb, testing::ElementsAre(10, 20, 0, 30, 60, 0));
}

}  // namespace
