#include "pipeline/preview/frame_automatic.h"

#include <filesystem>

#include "colormanagement/profiles/test_profiles.h"
#include "film/factory_films.h"
#include "pipeline/preview/test_preview.h"

namespace {

class FrameAutomatic : public PreviewTest {
 protected:
  /// A large dull print and a small one on a white lid.
  static Color twoPrints(int x, int y) {
    if (pointInRect({340, 40, 440, 120}, {x, y})) return {0.1, 0.1, 0.1};
    const double level = pointInRect({40, 60, 300, 260}, {x, y}) ? 0.3 + x / 1000.0 : 1;
    return {level, level, level};
  }
};

TEST_F(FrameAutomatic, TheDriverTakesTheLargestPictureAndMeasuresOnlyThat) {
  open(twoPrints);
  const FrameSettings frame = detectFramesAutomatically(order, {true, true}, {}, progress);
  EXPECT_NEAR(frame.scanLeft, 0.4, 0.01);
  EXPECT_NEAR(frame.scanHeight, 2, 0.01);
  EXPECT_NEAR(frame.toneBlocks[2].highlight, 150, 6);
  EXPECT_EQ(detectFramesAutomatically(order, {.findFrame = true}, {}, progress).toneBlocks,
            order.frame.toneBlocks);

  order.frame = detectFramesAutomatically(order, {.imageAutomatic = true}, {}, progress);
  EXPECT_GT(order.frame.toneBlocks[2].highlight, 200) << "measured with the lid";
  const auto onThePrint = [&] { return detectFramesAutomatically(order, {.findFrame = true}, {}, progress); };
  EXPECT_EQ(onThePrint().toneBlocks, frame.toneBlocks) << "found again";
  order.frame.toneBlocks[2].midtones = 7;
  EXPECT_EQ(onThePrint().toneBlocks, order.frame.toneBlocks) << "the user's";

  order.frame.setUprightRect({3.2, 1.6, 1.5, 1.5});
  EXPECT_EQ(detectFramesAutomatically(order, {.findFrame = true}, {}, progress), order.frame);
}

TEST_F(FrameAutomatic, TheDriverReadsNothingWithoutAStep) {
  std::filesystem::remove(order.image.path);
  EXPECT_EQ(detectFramesAutomatically(order, {}, {}, progress), order.frame);
  EXPECT_THROW(detectFramesAutomatically(order, {.imageAutomatic = true}, {}, progress), WorkFailed);
}

TEST_F(FrameAutomatic, AGreyFrameIsMeasuredInTheChannelThatItIsMadeOf) {
  open([](int x, int) { return Color{0.1 + 0.8 * x / fileWidth, 0.9, 0.8}; });
  order.image.profile = CblIcmProfile(standardProfilePath(StandardProfile::sRgb));
  order.frame.colorMode = FrameColorMode::oneChannel;
  order.settings.picture.greyFilter = 1;
  order.settings.automatic.marginPercent = 0;
  order.frame = applyImageAutomatic(order, renderHiddenPreview(order, progress), {});
  const auto shown = renderHiddenPreview(order, progress).corrected;
  EXPECT_LT(shown->color(0, 0).green, 16);
  EXPECT_GT(shown->color(shown->width() - 1, 0).green, 245);
}

TEST_F(FrameAutomatic, AProfileHidesNoLightSideOfAPrintFromTheSearch) {
  open([](int x, int y) {
    const double level = y < 40 ? 0.3 : x < fileWidth / 2 ? 0.9 : 0.97;
    return Color{level, level, level};
  });
  // To a scanner's profile all is white from the target's white on.
  std::array<cmsUInt16Number, 256> curve;
  for (std::size_t i = 0; i < curve.size(); ++i)
    curve[i] = cmsUInt16Number(65535 * std::pow(std::min(double(i) / 224, 1.0), 2.2));
  order.image.profile = rgbProfile(cmsBuildTabulatedToneCurve16(nullptr, curve.size(), curve.data()));
  const PreviewPictures shown = PreviewRenderer().render(load(), order, {order.frame}, {}, progress).pictures;
  EXPECT_EQ(shown.uncorrected->color(60, 80).green, shown.uncorrected->color(180, 80).green);
  const auto searched = searchedPreviewOf(order, shown).pictures.uncorrected;
  EXPECT_LT(searched->color(60, 80).green + 8, searched->color(180, 80).green);
  order.settings.colors.workingProfile = standardProfilePath(StandardProfile::sRgb);
  EXPECT_EQ(*searchedPreviewOf(order, shown).pictures.uncorrected, *searched) << "in every working space";
}

TEST_F(FrameAutomatic, SmallLightsCountInTheLargePreviewAndANegativeIsMeasuredAsAPositive) {
  open([](int x, int y) { return x % 8 == 0 && y % 8 == 0 ? Color{0.9, 0.9, 0.9} : Color{0.4, 0.4, 0.4}; });
  order.settings.largePreviewFactor = 4;
  const PreviewPictures pictures = load(everything, fileWidth / 4);
  const auto green = [&] { return applyImageAutomatic(order, pictures, {}).toneBlocks[2]; };
  EXPECT_LT(green().highlight, 170);
  order.settings.automatic.measuresLargePreview = true;
  EXPECT_GT(green().highlight, 210);
  order.image.mode = {.transparency = true, .negative = true};
  EXPECT_GT(green().midtones, 0);
}

TEST_F(FrameAutomatic, ItKnowsABlackAndWhiteFilmInYellowLight) {
  open([](int x, int) { return Color{0.2 + 0.001 * x, 0.2 + 0.001 * x, 0.02}; });
  order.image.mode = {.transparency = true, .negative = true};
  EXPECT_EQ(applyImageAutomatic(order, load(), {}).filmProfileId, monochromeFilmId);
}

}  // namespace
