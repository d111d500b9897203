#include <gtest/gtest.h>

#include "calibration/calibration_run.h"
#include "calibration/test_target.h"
#include "cameraraw/test_dng.h"
#include "colormanagement/profiles/profile_list.h"
#include "colormanagement/transforms/color_transform.h"
#include "imaging/numbers/vector3.h"
#include "pipeline/preview/frame_automatic.h"
#include "pipeline/preview/load_preview.h"
#include "pipeline/preview/preview_renderer.h"
#include "pipeline/source/profile_input.h"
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
  const std::string path = getColorDirectory() + "TestwerkEins.icc";
  ASSERT_TRUE(writeFile(path, standardProfile(StandardProfile::wideGamut).readWholeProfile()));
  RunOrder order = photograph({}, stripes);
  std::filesystem::remove(path);
  EXPECT_NEAR(delivered(order, 16).green, 90, 2);

  order.frame.bitDepth = 16;
  order.frame.rawOutput = 1;
  EXPECT_TRUE(profileToEmbed(order).empty()) << "it doesn't describe the sensor's colours";
}

/// An IT8 target on a picture of 720 x 480 pixels, 300 to an inch.
class CalibratedDeviceTest : public CameraFileTest {
 protected:
  Vector3 xyzAt(int x, int y) const {
    return it8SheetColor(reference_,
                         {(x / 300.0 - target_.x) / target_.width, (y / 300.0 - target_.y) / target_.height});
  }

  std::vector<std::byte> calibrate(const RunOrder& order) {
    const auto fitted = runIt8Calibration(readProfileInput(order, {0, 0, 9, 9}, progress_),
                                          quadFromRect(target_), reference_, {});
    EXPECT_TRUE(fitted);
    return fitted ? createProfileFromMeasurements(fitted->grid, fitted->options) : std::vector<std::byte>();
  }

  /// The mean distance of the delivered patches from their true colours.
  double errorIn(StandardProfile space, RunOrder order) {
    order.settings.colors.workingProfile = standardProfilePath(space);
    order.workingSpace = setupWorkingSpace(standardProfile(space));
    order.frame.bitDepth = 16;
    Image<std::uint16_t> pixels = run<std::uint16_t>(order);
    ColorTransform(standardProfile(space), standardProfile(StandardProfile::lab),
                   RenderingIntent::relativeColorimetric)
        .convert(pixels.view(), SampleLayout::linePlanar);
    double sum = 0;
    const auto windows = targetWindows(TargetKind::it8);
    for (const auto& [row, column, place] : windows) {
      const int x = int(300 * (target_.x + (place.x + place.width / 2) * target_.width)),
                y = int(300 * (target_.y + (place.y + place.height / 2) * target_.height));
      const Vector3 lab{sampleAt(pixels, x, y, 0) / 652.8, sampleAt(pixels, x, y, 1) / 256.0 - 128,
                        sampleAt(pixels, x, y, 2) / 256.0 - 128};
      sum += vec3Distance(lab, reference_.patches[row][column].lab);
    }
    return sum / double(windows.size());
  }

  const It8ReferenceData reference_ = drawnReference();
  const DoubleRect target_{0.2, 0.2, 2, 1.2};
};

TEST_F(CalibratedDeviceTest, ACameraHasTrueColoursInEveryWorkingSpace) {
  const Matrix3 fromXyz =
      *invertMatrix3(readProfilePrimaries(standardProfile(StandardProfile::sRgb))->toXyz());
  const auto photographTarget = [&] {
    return photograph({.width = 720, .height = 480},
                      [&](int x, int y) { return 0.007 * multiplyMatrix3Vector(fromXyz, xyzAt(x, y)); });
  };
  RunOrder order = photographTarget();
  order.image.raw.camera.hasValidCameraProfile = false;
  const std::string path = getColorDirectory() + "TestwerkEins.icc";
  ASSERT_TRUE(writeFile(path, calibrate(order)));
  order = photographTarget();
  std::filesystem::remove(path);
  for (const StandardProfile space : {StandardProfile::adobeRgb, StandardProfile::wideGamut})
    EXPECT_LT(errorIn(space, order), 1.5) << int(space);
}

TEST_F(CalibratedDeviceTest, AScannerHasTrueColoursAlsoWhenTheOptionsNameAnotherGamma) {
  for (const auto& [gamma, inOptions] : {std::pair(2.2, 2.2), {1, 1}, {1, 2.2}}) {
    const auto scan = paint<std::uint16_t>(720, 480, 3, [&](int x, int y, int channel) {
      return 65535 * std::pow(scannerAnswer(xyzAt(x, y))[std::size_t(channel)], 2.2 / gamma);
    });
    RunOrder order = orderFor(scan, "scan.tif", 300);
    order.image.info.gamma = 0;  // No scanner tells it.
    order.settings.gammas.deepSamples = inOptions;
    order.image.profile = CblIcmProfile(calibrate(order));
    EXPECT_LT(errorIn(StandardProfile::adobeRgb, order), 1.5) << gamma << " as " << inOptions;
  }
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
