#include "pipeline/preview/live_preview.h"

#include "pipeline/preview/test_preview.h"

namespace {

class Live : public PreviewTest {};

TEST_F(Live, SlowDragsShowFewerPixelsOfTheSamePictureUntilTheyEnd) {
  addSelectiveCorrection(order, Rect{0, 0, 240, 320});
  PreviewPictures loaded = load(everything, 239);
  loaded.geometry.orientation = orientationEntry(1, 0, 1);
  PreviewView view{.monitor = standardProfile(StandardProfile::sRgb)};
  LivePreview slow(std::chrono::microseconds(0)), quick(std::chrono::hours(1));
  const auto show = [&](LivePreview& preview, int brightness) {
    FrameSettings frame = order.frame;
    frame.setUprightRect({0, 0, 4.8, 1.6});
    for (ChannelCurveBlock& block : frame.toneBlocks) block.brightness = toShort(brightness);
    return preview.render(loaded, order, {frame}, view, progress);
  };
  view.isInDrag = true;
  for (int step = 0; step < 5; ++step) show(slow, step), show(quick, step);
  const RenderedPreview coarse = show(slow, 30), sharp = show(quick, 30);
  EXPECT_FALSE(*coarse.screen == *sharp.screen);
  ASSERT_EQ(coarse.screen->bounds(), sharp.screen->bounds());
  ASSERT_EQ(coarse.pictures.corrected->bounds(), sharp.pictures.corrected->bounds());

  // In the middle of each patch, on either side of the mask's edge.
  for (int x = 10; x < 159; x += 20) {
    for (int y = 10; y < 239; y += 20) {
      const RgbColor shown = coarse.screen->color(x, y), wanted = sharp.screen->color(x, y);
      EXPECT_NEAR(shown.red, wanted.red, 6) << x << ' ' << y;
      EXPECT_NEAR(shown.green, wanted.green, 6) << x << ' ' << y;
      const auto read = coarse.readColor({x, y}, 1), expected = sharp.readColor({x, y}, 1);
      ASSERT_TRUE(read && expected);
      EXPECT_EQ(read->before, expected->before) << x << ' ' << y;
      EXPECT_EQ(read->after, expected->after) << x << ' ' << y;
    }
  }
  view.isInDrag = false;
  EXPECT_TRUE(*show(slow, 30).screen == *sharp.screen);
}

}  // namespace
