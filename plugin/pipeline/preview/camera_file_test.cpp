#include <gtest/gtest.h>

#include "cameraraw/test_dng.h"
#include "colormanagement/profiles/profile_list.h"
#include "pipeline/preview/frame_automatic.h"
#include "pipeline/preview/load_preview.h"
#include "pipeline/preview/preview_renderer.h"
#include "pipeline/steps/raw_steps.h"
#include "pipeline/test_orders.h"

namespace {

using Pixels = Image<std::uint8_t>;

/// Grey, a colour and a clipped white side by side.
Vector3 stripes(int x, int) {
  return x < 32 ? Vector3{0.1, 0.1, 0.1} : x < 64 ? Vector3{0.3, 0.1, 0.05} : Vector3{5, 5, 5};
}

class CameraFileTest : public RoadTest {
 protected:
  RunOrder photograph(const TestCamera& camera, const std::function<Vector3(int, int)>& scene) {
    RunOrder order;
    order.settings.rawCache.albumRoot = at("");
    order.settings.colors.workingProfile = standardProfilePath(StandardProfile::adobeRgb);
    order.workingSpace = setupWorkingSpace(standardProfile(StandardProfile::adobeRgb));
    order.image = openSourceImage(camera.photograph(at("a.dng"), scene), order.settings);
    setDefaultFrameSettings(order.frame, frameSurroundingsOf(order.image.device), true);
    order.frame.bitDepth = 8;
    order.frame.filterMode = EblFilterMode::none;
    return order;
  }

  RgbColor delivered(const RunOrder& order, int x) {
    const Pixels pixels = run<std::uint8_t>(order);
    const auto at = [&](int channel) { return std::uint8_t(sampleAt(pixels, x, 20, channel)); };
    return {at(0), at(1), at(2)};
  }
};

TEST_F(CameraFileTest, TheAutomaticOfABatchMeasuresTheDevelopedPicture) {
  const RunOrder order = photograph({.neutral = TestCamera::lamplight}, [](int x, int) {
    const double level = 0.05 + x / 300.0;
    return Vector3{level, level, level};
  });
  const DoubleRect all = order.frame.scanRect();
  const PreviewPictures loaded = loadPreview(order, fitPreview(all, false, {}, 96, 96), {}, progress_);
  const PreviewPictures shown = PreviewRenderer().render(loaded, order, {}, {}, progress_).pictures;
  const FrameSettings byClick = applyImageAutomatic(order, shown, {});
  const FrameSettings inBatch = detectFramesAutomatically(order, {.imageAutomatic = true}, {}, progress_);
  for (const int channel : {1, 2, 3}) {
    EXPECT_NEAR(inBatch.toneBlocks[channel].shadow, byClick.toneBlocks[channel].shadow, 3);
    EXPECT_NEAR(inBatch.toneBlocks[channel].highlight, byClick.toneBlocks[channel].highlight, 3);
  }
}

TEST_F(CameraFileTest, DarkLinesBesideLightsStayGreyInASmallFile) {
  RunOrder order = photograph({.width = 256}, [](int x, int) {
    const double level = x % 32 < 16 ? 0.9 : 0.05;
    return Vector3{level, level, level};
  });
  order.frame.scaleX = order.frame.scaleY = 25;
  const Pixels pixels = run<std::uint8_t>(order);
  for (int x = 0; x < pixels.width(); ++x) {
    EXPECT_GT(sampleAt(pixels, x, 8, 1), 25) << x;
    EXPECT_NEAR(sampleAt(pixels, x, 8, 0), sampleAt(pixels, x, 8, 1), 8) << x;
  }
}

TEST_F(CameraFileTest, ThePreviewFollowsTheSettingsAndAgreesWithTheFile) {
  RunOrder order = photograph({}, stripes);
  const DeviceDescription& device = order.image.device;
  const PreviewPictures loaded =
      loadPreview(order, fitPreview({0, 0, device.width, device.height}, false, {}, 48, 48), {}, progress_);
  PreviewRenderer renderer;
  const auto show = [&] {
    const Bitmap shown = *renderer.render(loaded, order, {}, {}, progress_).pictures.corrected;
    for (const int x : {8, 24, 40}) {
      EXPECT_NEAR(shown.color(x, 10).red, delivered(order, 2 * x).red, 2);
      EXPECT_NEAR(shown.color(x, 10).blue, delivered(order, 2 * x).blue, 2);
    }
    return shown.color(8, 10);
  };
  const RgbColor first = show();
  EXPECT_EQ(first.red, first.blue);
  EXPECT_NEAR(first.green, 123, 2) << "gamma 2.2 and the base curve";
  EXPECT_EQ(profileToEmbed(order), standardProfile(StandardProfile::adobeRgb).readWholeProfile());

  RawDevelopmentSettings& settings = order.image.raw.development;
  settings.exposure = 1;
  EXPECT_GT(show().green, first.green + 30);
  CblCameraModel model(order.image.raw.camera, settings);
  model.setTemperature(10000, 1);
  settings = model.settings();
  EXPECT_GT(show().red, show().blue + 15);
  model.setTemperature(6500, 1.3);
  settings = model.settings();
  order.frame.rawColorNoiseReduction = 50;
  EXPECT_LT(show().green, show().blue - 15);
}

TEST_F(CameraFileTest, AProfileNamedAfterTheCameraTakesThePlaceOfTheBaseCurve) {
  const RgbColor plain = delivered(photograph({}, stripes), 48);
  const std::string path = getColorDirectory() + "TestwerkEins.icc";
  ASSERT_TRUE(writeFile(path, standardProfile(StandardProfile::wideGamut).readWholeProfile()));
  RunOrder order = photograph({}, stripes);
  std::filesystem::remove(path);
  EXPECT_NEAR(delivered(order, 16).green, 90, 2);
  EXPECT_GT(double(delivered(order, 48).red) / delivered(order, 48).green, 1.1 * plain.red / plain.green);

  order.frame.bitDepth = 16;
  order.frame.rawOutput = 1;
  EXPECT_TRUE(profileToEmbed(order).empty()) << "it doesn't describe the sensor's colours";
}

TEST_F(CameraFileTest, ThePipetteMakesAPlaceGreyAndIgnoresWhatIsClipped) {
  RunOrder order = photograph({}, stripes);
  const auto areaFrom = [](double x, double width) { return DoubleRect{x / 300, 0.05, width / 300, 0.05}; };
  EXPECT_FALSE(pickRawGrey(order.image, areaFrom(72, 16)));
  order.image.raw.development = *pickRawGrey(order.image, areaFrom(40, 16));
  const RgbColor picked = delivered(order, 48);
  EXPECT_EQ(picked, (RgbColor{picked.green, picked.green, picked.green}));
}

TEST_F(CameraFileTest, NoiseGoesWithoutSeamsBetweenTheBlocks) {
  // The grain repeats, so a seam would show between rows that lie alike.
  constexpr int period = 40;
  const Image<std::uint8_t> grain = noise<std::uint8_t>(64, period);
  RunOrder order = photograph({.width = 64, .height = 300}, [&](int x, int y) {
    const double level = 0.1 + sampleAt(grain, x, y % period) * 0.00004;
    return Vector3{level, level, level};
  });
  const auto roughness = [&](auto measure) {
    const Pixels pixels = run<std::uint8_t>(order, 37);
    int sum = 0;
    for (int y = period; y < 220; ++y) {
      EXPECT_TRUE(std::ranges::equal(pixels.view().row(y), pixels.view().row(y + period))) << y;
      for (int x = 8; x < 56; ++x) sum += std::abs(measure(pixels, x, y) - measure(pixels, x + 2, y));
    }
    return sum;
  };
  const auto green = [](const Pixels& pixels, int x, int y) { return sampleAt(pixels, x, y, 1); };
  const auto cast = [&](const Pixels& pixels, int x, int y) {
    return sampleAt(pixels, x, y) - green(pixels, x, y);
  };
  const int specks = roughness(cast);
  order.frame.rawColorNoiseReduction = 100;
  EXPECT_LT(roughness(cast), specks / 2);
  const int graininess = roughness(green);
  order.frame.rawLuminanceSmoothing = 100;
  EXPECT_LT(roughness(green), graininess * 2 / 3);
}

TEST_F(CameraFileTest, OtherPicturesGetExposureAndBalanceFromTheFrame) {
  RunOrder order = orderFor(paint<std::uint8_t>(40, 40, 3, [](int, int, int) { return 100; }));
  order.frame.imageExposure = 50;
  EXPECT_EQ(delivered(order, 5), (RgbColor{130, 130, 130}));
  order.frame.imageWhiteBalance = 50;
  EXPECT_GT(delivered(order, 5).red, 140);
  EXPECT_LT(delivered(order, 5).blue, 120);
  order.frame.colorMode = FrameColorMode::oneChannel;
  EXPECT_NEAR(sampleAt(run<std::uint8_t>(order), 5, 5), 130, 1);
}

}  // namespace
