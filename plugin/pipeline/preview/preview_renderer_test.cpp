/*
 * Tests the renderer by changing the frames, order, view or loaded pictures between calls to one
 * and the same `PreviewRenderer`. Results are checked by single pixels, against a fresh renderer
 * that has nothing kept, and by comparing pointers where a bitmap must not have been made again.
 * The preview is half as large as the test image, so image position 60 is preview position 30.
 */
#include "film/factory_films.h"
#include "film/film_catalogue.h"
#include "pipeline/preview/test_preview.h"

namespace {

class Renderer : public PreviewTest {
 protected:
  RenderedPreview render() { return renderer.render(loaded, order, frames, view, progress); }
  // Copies `order.frame` as it is now, so a selective correction must be added to the order before
  // the frame. The first frame added is the current one.
  FrameSettings& addFrame(const DoubleRect& rect, int brightness) {
    FrameSettings& frame = frames.emplace_back(order.frame);
    frame.setUprightRect(rect);
    for (ChannelCurveBlock& block : frame.toneBlocks) block.brightness = toShort(brightness);
    return frame;
  }

  PreviewPictures loaded = load();
  FrameList frames;
  PreviewView view;
  PreviewRenderer renderer;
};

// (30, 30) lies in both frames and must show the first, brighter one; (50, 50) lies only in the
// second, and (50, 10) in neither.
TEST_F(Renderer, CurrentFrameLiesOnTopAndTheRestIsShaded) {
  view.shade = PreviewShade::darker;
  addFrame({0, 0, 0.8, 0.8}, 30);
  addFrame({0.4, 0.4, 0.8, 0.8}, -30);
  const RenderedPreview preview = render();
  const auto change = [&](int x, int y) {
    return preview.screen->color(x, y).green - preview.pictures.uncorrected->color(x, y).green;
  };
  EXPECT_GT(change(30, 30), 10);
  EXPECT_LT(change(50, 50), -10);
  EXPECT_EQ(preview.screen->color(50, 50), preview.pictures.corrected->color(50, 50));

  const RgbColor outside = preview.pictures.uncorrected->color(50, 10);
  EXPECT_EQ(preview.pictures.corrected->color(50, 10), outside);
  // Darker halves the distance to black and lighter the distance to white, in whole numbers: 101
  // becomes 50 or 178.
  EXPECT_EQ(preview.screen->color(50, 10).red, outside.red / 2);
  view.shade = PreviewShade::lighter;
  EXPECT_EQ(render().screen->color(50, 10).red, (outside.red + 255) / 2);
}

TEST_F(Renderer, WhatIsKeptNeverShowsAndOldPicturesStay) {
  addFrame({0, 0, 3, 3}, 20);
  addFrame({2, 0, 2, 2}, -20);
  // The changes add up, so their order counts: each must still show on the screen after those
  // before it.
  const std::vector<std::function<void()>> changes{
      [&] { frames.front().toneBlocks[1].shadow = 30; },
      [&] { frames.back().imageSaturation = 40; },
      [&] {
        turnFrame(frames.front(), {1, 1, 1, 1}, 0.3);
      },
      [&] { frames.reverse(); },
      [&] { frames.back().colorMode = FrameColorMode::oneChannel; },
      [&] {
        // The weights show only through a grey frame, which the step before provides.
        order.records.greyConversion = {.mode = GreyMode::weights, .weights = {1, 0, 0}};
      },
      [&] {
        addSelectiveCorrection(order, Rect{200, 0, 300, 100});
        // The frames were copied from the order earlier and don't get its new layers by
        // themselves.
        frames.front().colorLayers = order.frame.colorLayers;
      },
      [&] {
        order.records.masks["mask"].region = Rect{300, 100, 400, 200};
      },
      [&] { order.settings.gammas.print = 1.8; },
      [&] { order.image.profile = standardProfile(StandardProfile::wideGamut); },
      [&] { view.monitor = standardProfile(StandardProfile::sRgb); },
      [&] { loaded.geometry.orientation = orientationEntry(1, 0, 1); },
      [&] {
        loaded = load({2, 0, 2.4, 1.6});
      },
      [&] { frames.pop_front(); },
  };
  RenderedPreview before = render();
  for (std::size_t i = 0; i < changes.size(); ++i) {
    // A deep copy, to notice if a later render paints over the bitmap that `before` still holds.
    const Bitmap old = *before.screen;
    changes[i]();
    const RenderedPreview after = render();
    const RenderedPreview fresh = PreviewRenderer().render(loaded, order, frames, view, progress);
    EXPECT_TRUE(*after.screen == *fresh.screen) << i;
    EXPECT_TRUE(*after.pictures.uncorrected == *fresh.pictures.uncorrected) << i;
    // Guards the test itself: a change without effect would make the comparison with the fresh
    // renderer worthless.
    EXPECT_FALSE(*after.screen == old) << i;
    EXPECT_TRUE(*before.screen == old) << i;
    before = after;
  }
}

TEST_F(Renderer, InADragTheFrameOfANegativeFollowsAtOnceAndItsSurroundingsAtTheEnd) {
  order.image.mode.negative = true;
  // A reference into the records, so that the curves can change later while the frame stays the
  // same.
  FilmCurveSet& curves = order.records.films[filmChoiceOf(addFrame({0, 0, 2, 2}, 0))];
  curves = factoryFilms().front().curves;
  const RenderedPreview before = render();

  view.isInDrag = true;
  curves = {makeLinearFilmCurve(3)};
  const RenderedPreview dragged = render();
  // The fresh renderer is told of the drag too, but has no earlier picture to wait with, and so
  // shows the final state.
  const RenderedPreview fresh = PreviewRenderer().render(loaded, order, frames, view, progress);
  EXPECT_EQ(dragged.pictures.uncorrected, before.pictures.uncorrected);
  EXPECT_NE(dragged.screen->color(50, 50), before.screen->color(50, 50));
  EXPECT_EQ(dragged.screen->color(50, 50), fresh.screen->color(50, 50));

  // The wait left the remembered films alone, so this call finds them different and makes up for
  // the uncorrected picture.
  view.isInDrag = false;
  EXPECT_TRUE(*render().screen == *fresh.screen);
}

TEST_F(Renderer, KeepsWhatHasNotChangedAndSurvivesACancel) {
  addFrame(everything, 0);
  const RenderedPreview first = render();
  view.channels = PreviewView::red;
  // The same bitmap, not just an equal one: channels concern only the screen.
  EXPECT_EQ(render().pictures.corrected, first.pictures.corrected);

  frames.front().imageSaturation = -50;
  Progress cancelled;
  cancelled.cancel();
  EXPECT_THROW(renderer.render(loaded, order, frames, view, cancelled), WorkCancelled);
  // The cancelled call must not have noted the new saturation as done, or this one would return
  // the old picture.
  const RenderedPreview second = render();
  EXPECT_EQ(second.pictures.uncorrected, first.pictures.uncorrected);
  EXPECT_FALSE(*second.pictures.corrected == *first.pictures.corrected);
}

TEST_F(Renderer, MonitorProfileAndChannelViews) {
  const RgbColor working = render().screen->color(30, 30);
  view.channels = PreviewView::green;
  EXPECT_EQ(render().screen->color(30, 30), (RgbColor{working.green, working.green, working.green}));
  view.channels = PreviewView::red | PreviewView::blue;
  EXPECT_EQ(render().screen->color(30, 30), (RgbColor{working.red, 0, working.blue}));
  EXPECT_EQ(render().screen->pixel(30, 30)[3], 255);

  // Replaces the whole view, so all channels are shown again.
  view = {.monitor = standardProfile(StandardProfile::sRgb)};  // that of the file
  const RenderedPreview preview = render();
  // Into the working space and on to a monitor with the file's own profile, the colours come back
  // to their start, but for rounding. The next check makes sure that they were different in
  // between.
  EXPECT_NEAR(preview.screen->color(30, 30).red, patchesAndWaves(60, 60)[0] * 255, 2);
  EXPECT_GT(std::abs(preview.screen->color(30, 30).red - working.red), 5);
  EXPECT_TRUE(preview.toScreen(*preview.pictures.corrected) == *preview.screen);

  // These bytes are no profile, so the colours must go to the screen unchanged.
  view.monitor = CblIcmProfile(std::vector<std::byte>(200));
  EXPECT_EQ(render().screen->color(30, 30), working);
}

TEST_F(Renderer, ReadsColorsWhereTheUserPoints) {
  addSelectiveCorrection(order, Rect{40, 40, 80, 80});
  addFrame(everything, 20);
  loaded.geometry.orientation = orientationEntry(0, 0, 1);
  const RenderedPreview preview = render();
  // The mask covers 20 to 40 on the preview, so the first pixel lies inside it and the second
  // outside. The turned picture is 160 wide and shows pixel (x, y) at (159 - y, x).
  for (const Point pixel : {Point{30, 30}, Point{50, 30}}) {
    const auto colors = preview.readColor({159 - pixel.y, pixel.x}, 2).value();
    EXPECT_EQ(colors.before, preview.pictures.uncorrected->color(pixel.x, pixel.y));
    EXPECT_EQ(colors.after, preview.pictures.corrected->color(pixel.x, pixel.y));
  }
  frames.front().adaptiveContrastOn = 1, frames.front().adaptiveContrastAmount = 100;
  frames.front().adaptiveContrastLights = 90;
  const RenderedPreview lifted = render();
  EXPECT_NE(lifted.pictures.corrected->color(30, 30), preview.pictures.corrected->color(30, 30));
  // (129, 30) on the screen is pixel (30, 30), as 159 - 30 = 129.
  EXPECT_EQ(lifted.readColor({129, 30}, 0)->after, lifted.pictures.corrected->color(30, 30));

  frames.front().adaptiveContrastOn = 0;
  frames.front().cloneStrokesActive = 1, frames.front().cloneRecordId = 128;
  order.records.cloneStrokes[128] = {.frame = everything,
                                     .unitsPerInch = resolution,
                                     .strokes = {{80, 80, {.shape = 9}, false, {{{160, 80}, {0, 40}}}}}};
  const RenderedPreview cloned = render();
  EXPECT_NE(cloned.pictures.corrected->color(90, 50), preview.pictures.corrected->color(90, 50));
  EXPECT_EQ(cloned.readColor({109, 90}, 0)->after, cloned.pictures.corrected->color(90, 50));
  // The turned picture ends at x = 159, so 160 is the first position outside.
  EXPECT_FALSE(preview.readColor({160, 10}, 2));
  EXPECT_FALSE(RenderedPreview().readColor({0, 0}, 0));
}

TEST_F(Renderer, QuickViews) {
  open([](int x, int y) {
    const double level = x < 8                         ? 0
                         : x / 20 == 5 && y / 20 == 3  ? 0.1
                         : x / 20 == 10 && y / 20 == 3 ? 0.9
                                                       : 0.5;
    return Color{level, level, level};
  });
  // The fixture loaded its pictures before `open` replaced the image, so they must be loaded
  // again.
  loaded = load();
  loaded.geometry.orientation = orientationEntry(1, 0, 0);
  addSelectiveCorrection(order, Rect{0, 0, 240, 320});
  addFrame(everything, 0);
  const RenderedPreview plain = render();

  view.quickView = QuickView::darkest;  // the black edge lies in the frame's border
  RenderedPreview preview = render();
  Point marker = preview.extremePoint.value().position;
  // The dark patch covers 100 to 119 across and 60 to 79 down in the image, which is 50 to 59 and
  // 30 to 39 on the preview. Mirrored in a width of 240, it covers 180 to 189.
  EXPECT_TRUE(pointInRect({180, 30, 190, 40}, marker));
  EXPECT_EQ(preview.screen->color(marker.x, marker.y), (RgbColor{255, 255, 255}));
  // The marks must go to a copy and leave the kept picture alone.
  EXPECT_EQ(preview.pictures.corrected, plain.pictures.corrected);

  view.quickView = QuickView::brightest;
  preview = render();
  marker = preview.extremePoint.value().position;
  EXPECT_TRUE(pointInRect({130, 30, 140, 40}, marker));
  EXPECT_EQ(preview.screen->color(marker.x, marker.y), RgbColor());

  view.quickView = QuickView::mask;
  preview = render();
  // The mask ends at 120 on the preview. Mirrored, 130 is pixel 109 inside it, and 110 is pixel
  // 129 outside.
  EXPECT_EQ(preview.screen->color(130, 100), plain.screen->color(130, 100));
  EXPECT_LT(preview.screen->color(110, 100).red, plain.screen->color(110, 100).red);
}

}  // namespace
