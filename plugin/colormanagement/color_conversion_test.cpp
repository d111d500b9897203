/*
 * Sends small rows through the conversion and compares them with values that can be worked out by
 * hand. Most tests use `convert`, which runs line-planar words through `convertColorRows16` and
 * then `applyToneTables`, so an expected value includes the effect of both steps. The remaining
 * ones call the camera matrix, the saturation matrix and the gamma table directly.
 */
#include "colormanagement/color_conversion.h"

#include <gmock/gmock.h>

#include <random>

#include "colormanagement/color_matrix.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "colormanagement/profiles/test_profiles.h"
#include "platform/data_error.h"
#include "settings/frames/frame_defaults.h"

namespace {

using Words = std::vector<std::uint16_t>;
using testing::ElementsAre;

/// A frame whose tone curves change nothing.
FrameSettings plainFrame(int bitDepth, FrameColorMode mode = FrameColorMode::color) {
  FrameSettings frame;
  setDefaultFrameSettings(frame, {}, true);
  // Depth and mode are set after the defaults, so that the defaults can't overwrite them.
  frame.bitDepth = std::uint8_t(bitDepth);
  frame.colorMode = mode;
  return frame;
}

// `pixels` is a copy, so the conversion in place leaves the caller's words as they were for a
// later comparison. Sample has to match the bit depth of the frame behind `conversion`.
template <class Sample>
std::vector<Sample> convert(const ColorConversion& conversion, Words pixels, int rows, int channels = 3) {
  // Nine samples in one row of three channels give a width of 3. The size must be a multiple of
  // rows times channels, as the divisions drop any rest.
  const int width = int(pixels.size()) / rows / channels;
  const ImageView view(pixels.data(), rows, width, channels);
  std::vector<Sample> result(pixels.size());
  conversion.convertColorRows16(view);
  conversion.applyToneTables<Sample>(view, ImageView(result.data(), rows, width, channels));
  return result;
}

TEST(ColorConversion, LeavesColoursAloneUnlessAskedTo) {
  ColorConversionSettings settings;
  // Plane follows plane, so these are three pixels: black, (20000, 40000, 0) and white.
  const Words greens{0, 20000, 65535, 0, 40000, 65535, 0, 0, 65535};
  EXPECT_EQ(convert<std::uint16_t>(ColorConversion(plainFrame(16), settings), greens, 1), greens);
  settings.sourceGamma = 1;  // linear samples get the active gamma
  const Words bright = convert<std::uint16_t>(ColorConversion(plainFrame(16), settings), greens, 1);
  // 20000 / 65535 is 0.305; to the power of 1 / 2.2 that is 0.583, or about 38210 of 65535.
  EXPECT_NEAR(bright[1], 65535 * std::pow(20000 / 65535.0, 1 / 2.2), 300);
  // The same level in bytes is 0.583 * 255, about 148.7, which is why 148 to 150 pass.
  const auto grey = convert<std::uint8_t>(
      ColorConversion(plainFrame(8, FrameColorMode::oneChannel), settings), {0, 20000, 65535}, 1, 1);
  EXPECT_THAT(grey, ElementsAre(0, testing::AllOf(testing::Ge(148), testing::Le(150)), 255));
}

/// Converts from linear samples of Adobe RGB to sRGB, where its pure colours stay pure.
template <class Sample>
void expectPurePatches(bool keepSourceGamma) {
  ColorConversionSettings settings;
  settings.sourceGamma = 1;
  settings.keepSourceGamma = keepSourceGamma;
  settings.transform.emplace(standardProfile(StandardProfile::adobeRgb),
                             standardProfile(StandardProfile::sRgb), RenderingIntent::perceptual);
  // Read by planes, pixel 0 is full red, pixel 1 full green and pixel 2 full blue.
  const auto patches = convert<Sample>(ColorConversion(plainFrame(sizeof(Sample) * 8), settings),
                                       {65535, 0, 0, 0, 65535, 0, 0, 0, 65535}, 1);
  for (int channel = 0; channel < 3; ++channel) {
    // `Sample(-1)` is the highest value of the type. For bytes the tolerance is 0.255, which
    // demands exactly 0 or 255; words may be off by 65.
    for (int pixel = 0; pixel < 3; ++pixel)
      EXPECT_NEAR(patches[std::size_t(3 * channel + pixel)], channel == pixel ? Sample(-1) : 0,
                  Sample(-1) / 1000.0)
          << channel << pixel;
  }
}

TEST(ColorConversion, KeepsRedGreenAndBlueApart) {
  for (const bool keepSourceGamma : {false, true}) {
    expectPurePatches<std::uint8_t>(keepSourceGamma);
    expectPurePatches<std::uint16_t>(keepSourceGamma);
  }
}

TEST(ColorConversion, GivesTheSameInBandsOfAnyHeight) {
  ColorConversionSettings settings;
  settings.transform.emplace(standardProfile(StandardProfile::adobeRgb),
                             standardProfile(StandardProfile::sRgb), RenderingIntent::perceptual);
  const ColorConversion conversion(plainFrame(16), settings);
  constexpr int rows = 100, width = 333;
  Words picture(rows * width * 3);
  // The fixed seed gives the same picture in every run, so a failure can be repeated.
  std::mt19937 random(3);
  for (std::uint16_t& sample : picture) sample = std::uint16_t(random());
  const Words whole = convert<std::uint16_t>(conversion, picture, rows);
  for (const int height : {1, 7}) {
    Words joined;
    for (int first = 0; first < rows; first += height) {
      // With a height of 7 the last band has only 2 rows, as 100 = 14 * 7 + 2.
      const int count = std::min(height, rows - first);
      // A row holds its three planes of 333 samples one after the other, so whole rows form one
      // unbroken stretch of 999 samples each.
      const auto band = picture.begin() + std::ptrdiff_t(first) * width * 3;
      const Words part =
          convert<std::uint16_t>(conversion, {band, band + std::ptrdiff_t(count) * width * 3}, count);
      joined.insert(joined.end(), part.begin(), part.end());
    }
    EXPECT_EQ(joined, whole) << height;
  }
}

TEST(ColorConversion, UsesTheGridAndTheGreysOfACalibration) {
  auto calibration = std::make_shared<It8Calibration>();
  for (std::size_t i = 0; i < calibration->grid.values().size(); i += 3)  // exchanges red and green
    std::swap(calibration->grid.values()[i], calibration->grid.values()[i + 1]);
  for (auto& step : calibration->greySteps)
    step[2] = std::int16_t(step[3] / 2);  // blue was measured half as bright
  ColorConversionSettings settings;
  settings.calibration = calibration;
  // One pixel. The grid has to swap 40000 and 20000, and the grey steps have to double the blue of
  // 16000 to 32000.
  const Words colors =
      convert<std::uint16_t>(ColorConversion(plainFrame(16), settings), {40000, 20000, 16000}, 1);
  EXPECT_NEAR(colors[0], 20000, 3);
  EXPECT_NEAR(colors[1], 40000, 3);
  EXPECT_NEAR(colors[2], 32000, 300);
}

TEST(ColorConversion, KeepsShadowsAndWhiteWithAnEmptyCalibration) {
  Words shadows;
  // Each plane counts from 0 to 999, which makes 1000 grey pixels in the darkest part of the
  // range, where the gamma is steepest.
  for (int i = 0; i < 3 * 1000; ++i) shadows.push_back(std::uint16_t(i % 1000));
  ColorConversionSettings settings;
  settings.sourceGamma = 1;
  settings.limitGammaSlope = true;
  const Words plain = convert<std::uint16_t>(ColorConversion(plainFrame(16), settings), shadows, 1);
  settings.calibration = std::make_shared<It8Calibration>();  // which changes nothing
  const Words calibrated = convert<std::uint16_t>(ColorConversion(plainFrame(16), settings), shadows, 1);
  for (std::size_t i = 0; i < plain.size(); ++i) EXPECT_NEAR(calibrated[i], plain[i], 5) << i;
  const ColorConversion toBytes(plainFrame(8), settings);
  EXPECT_THAT(convert<std::uint8_t>(toBytes, {65535, 65535, 65535}, 1), ElementsAre(255, 255, 255));
}

TEST(ColorConversion, RefusesAProfileForOtherPictures) {
  ColorConversionSettings settings;
  // Creating the transform lies outside the expectation, so the error must come from building the
  // conversion or from converting.
  settings.transform.emplace(inkProfile(), standardProfile(StandardProfile::sRgb),
                             RenderingIntent::perceptual);
  EXPECT_THROW(convert<std::uint16_t>(ColorConversion(plainFrame(16), settings), {1, 2, 3}, 1), DataError);
}

TEST(CameraMatrix, FadesToGreyWhereTheSensorClips) {
  CameraColors camera;
  // Each row adds up to 1, so greys pass through unchanged.
  camera.matrix = {1.5, -0.5, 0, 0, 1, 0, 0, -0.25, 1.25};
  const auto develop = [&](Words pixel) {
    const ImageView view(pixel.data(), 1, 1, 3);
    applyCameraMatrixRows16(camera, view, view);
    return pixel;
  };
  EXPECT_THAT(develop({40000, 0, 0}), ElementsAre(60000, 0, 0));
  // Red would be -20000 and blue -10000; both are clamped to 0.
  EXPECT_THAT(develop({0, 40000, 0}), ElementsAre(0, 40000, 0));
  EXPECT_THAT(develop({0, 0, 40000}), ElementsAre(0, 0, 50000));
  // Red comes to 83302 and is clamped. Without a clip level nothing fades, even at full scale.
  EXPECT_THAT(develop({65535, 30000, 30000}), ElementsAre(65535, 30000, 30000));
  camera.clipLevel = 1;
  // The fade starts above 65535 * 3 / 4 = 49151, so this pixel is the last that keeps its colour.
  EXPECT_THAT(develop({49151, 10000, 10000}), ElementsAre(65535, 10000, 10000)) << "three quarters";
  // At the clip level the fade is complete: (83303 + 30000 + 30000) / 3 = 47767. The mean includes
  // the part of red beyond full scale.
  EXPECT_THAT(develop({65535, 30000, 30000}), ElementsAre(47767, 47767, 47767));
}

TEST(CameraMatrix, OfSaturationKeepsGreys) {
  for (const double saturation : {0.0, 0.5, 1.0, 2.0})
    EXPECT_NEAR(multiplyMatrix3Vector(makeSaturationMatrix(saturation), {0.4, 0.4, 0.4})[1], 0.4, 1e-12);
  EXPECT_EQ(makeSaturationMatrix(1), (Matrix3{1, 0, 0, 0, 1, 0, 0, 0, 1}));
}

TEST(GammaTable, CountsOnlyTheBitsThatAreThere) {
  const Words table = createGammaTable(12, 1, false);
  // With 12 bits the lowest 4 don't count, so 15 reads as 0. 16 is step 1 of 4095, which is 65535
  // / 4095 = 16, and the last step still reaches full scale.
  EXPECT_THAT((std::array{table[0], table[15], table[16], table[65535]}), ElementsAre(0, 0, 16, 65535));
  EXPECT_LT(createGammaTable(16, 2.2, true)[100], createGammaTable(16, 2.2, false)[100]);
}

}  // namespace
