// What you see is what you get: the delivered picture, reduced to the preview's size, agrees with the
// preview. Every correction has a row in the table below.

#include <map>

#include "colorcorrection/global_correction.h"
#include "colormanagement/transforms/color_transform.h"
#include "film/factory_films.h"
#include "film/film_catalogue.h"
#include "film/negative_conversion.h"
#include "pipeline/image_run.h"
#include "pipeline/preview/test_preview.h"
#include "pipeline/source/read_area.h"
#include "pipeline/steps/film_step.h"

namespace {

// A row of the table: a change to a fresh order, and the part of the file that the preview loads
// for it.
struct Correction {
  // Becomes part of the test's name, for which googletest wants letters, digits or underscores and
  // no name twice. It is also the key into the limits of APhotographAgrees.
  const char* name;
  std::function<void(RunOrder& order)> apply;
  // In inches of the file. A smaller rectangle zooms the preview in; only ColorsAgree uses it, as
  // APhotographAgrees loads the whole picture.
  DoubleRect shown{0, 0, 4.8, 3.2};
};

// Compares by place, not by pixel index. A pixel of the delivered picture is traced back to inches
// in the file by placeInFile, and colorOnScreen looks up those inches in the preview. The two
// pictures may thus differ in size, orientation and angle.
class WhatYouSee : public PreviewTest, public testing::WithParamInterface<Correction> {
 public:
  // Public because the instantiation of the suite calls it from outside the class.
  static std::vector<Correction> corrections();

 protected:
  // Reaches from 0.6 to 2.6 inches downwards and so holds patches, which end at 1.6 inches, as
  // well as waves. It also lies inside the zoomed rectangle of the table, which spans 0.6 to 4.2
  // by 0.4 to 2.8 inches.
  static constexpr DoubleRect frameRect{0.8, 0.6, 2.8, 2.0};

  WhatYouSee() { order.frame.setUprightRect(frameRect); }

  /// Where a place of the delivered picture (0 to 1, as the user sees it) lies in the file, in inches.
  DoublePoint placeInFile(DoublePoint delivered) const {
    const FrameSettings& frame = order.frame;
    // Undoes the delivery backwards: first the flips, then the quarter turns, and the angle last.
    // Another order would give wrong places as soon as a flip meets a turn.
    DoublePoint place{(delivered.x - 0.5) * (frame.flipX ? -1 : 1),
                      (delivered.y - 0.5) * (frame.flipY ? -1 : 1)};
    // With one turn, the middle of the delivered right edge, 0.5, 0 from the centre, becomes 0,
    // -0.5: the middle of the frame's top edge in the file.
    for (int turn = 0; turn < frame.quarterTurns; ++turn) place = {place.y, -place.x};
    const DoublePoint centre = quadCenter(quadFromRect(frameRect));
    // The size is applied before the rotation, since width and height are those of the unturned
    // frame.
    return rotatePointAbout(centre + DoublePoint{place.x * frameRect.width, place.y * frameRect.height},
                            -frame.rotationAngle, centre);
  }

  static Point pixelOnScreen(DoublePoint inches, const PreviewGeometry& geometry) {
    // Pixels per inch of the preview: 240 pixels over 4.8 inches make 50.
    const double scale = rectWidth(geometry.area) / geometry.shown.width;
    const int x = int((inches.x - geometry.shown.x) * scale), y = int((inches.y - geometry.shown.y) * scale);
    // The pixel is turned as a rectangle of one by one. A mere corner point would, after a flip,
    // name the neighbouring pixel.
    const Rect pixel = orientRect({x, y, x + 1, y + 1}, geometry.area, geometry.orientation);
    return {pixel.left, pixel.top};
  }

  /// Interpolates between the four nearest pixels.
  static RgbColor colorOnScreen(DoublePoint inches, const RenderedPreview& preview) {
    const PreviewGeometry& geometry = preview.pictures.geometry;
    const double side = geometry.shown.width / rectWidth(geometry.area);
    // The weight of the nearer or farther pixel along one axis. At 2.75 pixels from the edge the
    // fraction is 0.25: pixel 3 gets 0.25, and pixel 2, whose centre is at 2.5, gets 0.75.
    const auto share = [side](double distance, double direction) {
      const double fraction = std::fmod(distance / side + 0.5, 1);
      return direction > 0 ? fraction : 1 - fraction;
    };
    // Starts at a half so that the truncating casts at the end round to the nearest value.
    Color sum{0.5, 0.5, 0.5};
    // Steps half a pixel to each side, shifted by a ten-thousandth. The weights below carry the
    // same shift, so that a place exactly on a pixel's centre falls on the same side in both;
    // otherwise rounding could give the full weight to the wrong neighbour.
    for (const DoublePoint corner : quadFromRect({-0.4999, -0.4999, 1, 1})) {
      const Point pixel = pixelOnScreen(inches + side * corner, geometry);
      const double weight = share(inches.x - geometry.shown.x + side / 10000, corner.x) *
                            share(inches.y - geometry.shown.y + side / 10000, corner.y);
      for (int i = 0; i < 3; ++i) sum[i] += weight * preview.screen->pixel(pixel.x, pixel.y)[i];
    }
    return {std::uint8_t(sum[0]), std::uint8_t(sum[1]), std::uint8_t(sum[2])};
  }

  /// 16-bit or 8-bit, colour or grey: as 8-bit colours.
  Bitmap deliver(double reduction) {
    Rows rows = prepareImageRun(order, progress);
    const RowFormat full = rows->format();
    // Reduces the finished rows, so the corrections have worked on full resolution, unlike those
    // of the preview.
    rows = resampleRows(std::move(rows),
                        {int(std::lround(full.width * reduction)), int(std::lround(full.height * reduction))},
                        true, true);
    Bitmap bitmap(rows->format().width, rows->format().height, 24);
    forEachBand(*rows, [&]<class Sample>(ImageView<Sample> band, int firstRow) {
      // i counts bytes of the bitmap: i / 3 is the pixel and i % 3 the colour. Grey rows have one
      // channel, so the further % band.channels takes channel 0 three times. A 16-bit sample of
      // 32896 becomes 32896 * 255 / 65535 = 128.
      for (int y = 0; y < band.rows; ++y)
        for (int i = 0; i < 3 * band.width; ++i)
          bitmap.row(firstRow + y)[i] = std::uint8_t(std::lround(band.plane(y, i % 3 % band.channels)[i / 3] *
                                                                 255.0 / std::numeric_limits<Sample>::max()));
    });
    return bitmap;
  }

  // Only the inner 20 of a patch's 40 pixels count, 10 to 29 in each direction. That leaves a
  // margin of ten file pixels, so that neither the reduction nor the interpolation brings in the
  // next patch.
  static bool isInsidePatch(DoublePoint inches) {
    const auto isInner = [](int pixel) {
      return pixel % patchSide >= 10 && pixel % patchSide < patchSide - 10;
    };
    const int x = int(inches.x * resolution), y = int(inches.y * resolution);
    return y < patchRows * patchSide && isInner(x) && isInner(y);
  }

  // The distance of two colours in Lab, with both read as Adobe RGB.
  static double deltaE(RgbColor a, RgbColor b) {
    // Built at the first call and kept, as this runs for each pixel.
    static const ColorTransform toLab(standardProfile(StandardProfile::adobeRgb),
                                      standardProfile(StandardProfile::lab),
                                      RenderingIntent::relativeColorimetric);
    std::array<std::uint16_t, 6> both{a.red, a.green, a.blue, b.red, b.green, b.blue};
    // Spreads 8 bits over 16 exactly: 255 * 257 = 65535.
    for (std::uint16_t& sample : both) sample = std::uint16_t(sample * 257);
    toLab.convert(ImageView(both.data(), 1, 2, 3), SampleLayout::interleaved);
    // In this 16-bit Lab encoding 65280 is a lightness of 100, hence 652.8 per unit, and a and b
    // take 256 per unit. The samples are promoted to int before the subtraction, so a negative
    // difference doesn't wrap.
    return std::hypot((both[0] - both[3]) / 652.8, (both[1] - both[4]) / 256.0, (both[2] - both[5]) / 256.0);
  }
};

void bendCurves(RunOrder& order) {
  auto& blocks = order.frame.toneBlocks;
  blocks[0].contrast = 20;
  blocks[1].shadow = 20;
  blocks[2].midtones = 5;
  blocks[3].highlight = 220;
}

/// Its expansion is set by hand.
void makePlainNegative(RunOrder& order) {
  order.image.mode.negative = true;
  order.frame.filmConversionFlag = 1;
}

// Puts the film's curves straight into the records, as the stores aren't read here. The key comes
// from the frame, so a different filmProfileId must be set before this call, as the row
// monochromeFilm does.
void makeNegative(RunOrder& order) {
  makePlainNegative(order);
  order.image.device.isHighBit = false;
  order.records.films[filmChoiceOf(order.frame)] = factoryFilms().front().curves;
  order.frame.filmExposure = 0.45f;
  order.frame.filmChannelGains = {1.05f, 1, 0.9f};
}

/// The test measures the film on the preview, as the window does.
void makeAutomaticNegative(RunOrder& order) {
  makeNegative(order);
  // Replaces the 1 that makePlainNegative has set, so it has to come after makeNegative.
  order.frame.filmConversionFlag = 0;
  order.frame.filmMode = 1;
}

void makeGrey(RunOrder& order) {
  bendCurves(order);
  order.frame.colorMode = FrameColorMode::oneChannel;
}

std::vector<Correction> WhatYouSee::corrections() {
  // In file pixels. The left, right and upper edges lie on borders between patches, at 3, 7 and 2
  // times 40, so no patch is cut by the mask; the lower edge runs through the waves.
  const auto masked = [](RunOrder& order) { addSelectiveCorrection(order, Rect{120, 80, 280, 240}); };
  return {
      {"none", [](RunOrder&) {}},
      {"curves", bendCurves},
      {"sixteenBits",
       [](RunOrder& order) { bendCurves(order), addSelectiveCorrection(order), order.frame.bitDepth = 16; }},
      {"unprocessed",
       [](RunOrder& order) { bendCurves(order), order.frame.bitDepth = 16, order.frame.rawOutput = 1; }},
      {"unprocessedGrey",
       [](RunOrder& order) { makeGrey(order), order.frame.bitDepth = 16, order.frame.rawOutput = 1; }},
      {"gamma", [](RunOrder& order) { order.settings.gammas.print = 1.6; }},
      {"negative", makePlainNegative},
      {"film", makeNegative},
      {"automaticFilm", makeAutomaticNegative},
      {"automaticFilmZoomed", makeAutomaticNegative, {0.6, 0.4, 3.6, 2.4}},
      {"filmWithCrushedBlue",
       [](RunOrder& order) {
         makeNegative(order),
             order.frame.filmParameters = {{{0.1f, 0.9f}, {0.2f, 0.9f}, {0.1f, 0.8f}, {0, 0.7f}}};
       }},
      {"filmOfSixteenBits",
       [](RunOrder& order) { makeNegative(order), order.image.device.isHighBit = true; }},
      {"monochromeFilm",
       [](RunOrder& order) { order.frame.filmProfileId = monochromeFilmId, makeNegative(order); }},
      {"saturation", [](RunOrder& order) { order.frame.imageSaturation = 25; }},
      {"colorShift", [](RunOrder& order) { order.frame.sixColorShift = {10, -10, 5, 20, 0, -15}; }},
      {"selective", [](RunOrder& order) { addSelectiveCorrection(order); }},
      {"mask", masked},
      {"maskZoomed", masked, {0.6, 0.4, 3.6, 2.4}},
      {"maskTurned",
       [=](RunOrder& order) { masked(order), order.frame.quarterTurns = 1, order.frame.flipX = 1; }},
      {"maskAtAnAngle", [=](RunOrder& order) { masked(order), turnFrame(order.frame, frameRect, 0.2); }},
      {"softMask", [=](RunOrder& order) { masked(order), order.settings.picture.softMaskWidth = 0.2; }},
      {"twelveSectorsInASoftMaskTurnedAndScaled",
       [=](RunOrder& order) {
         masked(order);
         ColorLayer& layer = order.frame.colorLayers.layers[0];
         layer.kind = SelectiveKind::twelveSectors;
         // Twelve sectors of six values; the fourth of each is set, indices 3 to 69.
         for (std::size_t sector = 0; sector < 12; ++sector) layer.twelveSectorValues[6 * sector + 3] = 30;
         order.settings.picture.softMaskWidth = 0.2;
         order.frame.quarterTurns = 3;
         // 150 pixels an inch from a file of 100, so the frame's 2.8 inches become 420 pixels and
         // the run has to enlarge.
         order.frame.resolution = 3 * resolution / 2;
       },
       {0.6, 0.4, 3.6, 2.4}},
      {"globalCast",
       [](RunOrder& order) {
         applyCastSliders(order.frame, {{25, 0, -30}});
       }},
      {"greyByWeights",
       [](RunOrder& order) {
         makeGrey(order);
         order.records.greyConversion = {.mode = GreyMode::weights, .weights = {0.8, 0.1, 0.1}};
       }},
      {"greyBySectors",
       [](RunOrder& order) { makeGrey(order), stepGreyBrightness(order.records.greyConversion, 2, 60); }},
      {"redEyes",
       [](RunOrder& order) {
         textToField("eyes", order.frame.redEyeMaskName);
         order.frame.redEyeStrength = 100;
         // The name must equal that in the frame. The area lies wholly in the patches, which end
         // at row 160.
         order.records.redEyeMasks["eyes"] = {{0, 0, fileWidth, fileHeight}, Rect{120, 40, 400, 160}};
       },
       {0.6, 0.4, 3.6, 2.4}},
      {"adaptiveContrast",
       [](RunOrder& order) { order.frame.adaptiveContrastOn = 1, order.frame.adaptiveContrastLights = 60; }},
      {"clonedFromBeyondTheZoom",
       [](RunOrder& order) {
         order.frame.cloneStrokesActive = 1;
         order.frame.cloneRecordId = 128;
         // Units are pixels of the file, as unitsPerInch is its resolution. The zoom starts at 60,
         // 40: the first place, 160, 80, lies within it, and the second, 0, 40, to its left.
         const ClonePoint dab{{4 * patchSide, 2 * patchSide}, {0, patchSide}};
         // Stored under the id that the frame names.
         order.records.cloneStrokes[128] = {
             .frame = {0, 0, order.image.device.width, order.image.device.height},
             .unitsPerInch = resolution,
             .strokes = {{2 * patchSide, 2 * patchSide, {.shape = 9}, false, {dab}}}};
       },
       {0.6, 0.4, 3.6, 2.4}},
      {"grey", makeGrey},
      {"greyOfRed", [](RunOrder& order) { makeGrey(order), order.settings.picture.greyFilter = 1; }},
      {"lineArt", [](RunOrder& order) { makeGrey(order), order.frame.bitDepth = 1; }},
  };
}

TEST_P(WhatYouSee, ColorsAgree) {
  GetParam().apply(order);
  // Measuring changes the frame, so the picture is loaded again for the rendering below. The run
  // gets the measured frame too, and both sides expand the film alike.
  if (hasAutomaticExpansion(order.frame)) order.frame = measureFilm(order, load(GetParam().shown));
  // Numbers can be compared when the monitor has the file's profile.
  const PreviewView view{.monitor = describeDelivery(order).profile};
  const RenderedPreview preview =
      PreviewRenderer().render(load(GetParam().shown), order, {order.frame}, view, progress);
  const PreviewGeometry& geometry = preview.pictures.geometry;
  // The preview's pixels per inch over the file's: 50 / 100 = 0.5, so a frame of 280 x 200 pixels
  // is compared at 140 x 100.
  const Bitmap delivered = deliver(rectWidth(geometry.area) / geometry.shown.width / resolution);

  int largestInPatches = 0, patchPixels = 0, wavePixels = 0;
  double deltaEs = 0;
  // Leaves out two pixels at each border, where colorOnScreen could interpolate with pixels
  // outside the frame.
  for (int y = 2; y < delivered.height() - 2; ++y) {
    for (int x = 2; x < delivered.width() - 2; ++x) {
      // The half moves from a pixel's corner to its centre. Without it all places would be off by
      // half a pixel.
      const DoublePoint inches = placeInFile({(x + 0.5) / delivered.width(), (y + 0.5) / delivered.height()});
      const RgbColor got = delivered.color(x, y), seen = colorOnScreen(inches, preview);
      if (isInsidePatch(inches)) {
        ++patchPixels;
        // Patches are judged by their worst pixel, as flat colours leave no excuse of position;
        // the waves by their mean.
        largestInPatches = std::max({largestInPatches, std::abs(got.red - seen.red),
                                     std::abs(got.green - seen.green), std::abs(got.blue - seen.blue)});
      } else if (inches.y * resolution > patchRows * patchSide + 6) {
        // Starts more than six file pixels below the patches, so their lower edge doesn't blur
        // into the waves. Pixels near the borders of patches count in neither group.
        ++wavePixels;
        deltaEs += deltaE(got, seen);
      }
    }
  }
  // Guards the division below, and keeps the comparison from passing because hardly a pixel was
  // compared.
  ASSERT_GT(std::min(patchPixels, wavePixels), 1000);
  // On the way from the working space to that profile the rounding of dark samples grows.
  EXPECT_LE(largestInPatches, isUnprocessed(order.frame) ? 4 : 2);
  // Reducing line art makes its edges grey, which they never are on the preview.
  EXPECT_LT(deltaEs / wavePixels, isLineArt(order.frame) ? 2 : 1);
}

/// Like a photograph: detail at every scale, things with hard edges, and grain. The preview corrects after it
/// has reduced, the run before, and only such a picture can tell the two apart.
std::array<double, 3> photograph(int x, int y) {
  // Repeatable noise from -0.5 to 0.5: the unsigned product wraps at 32 bits, and its upper eight
  // bits are the value.
  const auto grain = [](unsigned seed) { return (seed * seed * 2654435761U >> 24) / 255.0 - 0.5; };
  double light = 0.02 * grain(unsigned(x * 7919 + y * 104729));
  // Eight waves, with sizes from 3 to about 123 pixels. The amplitude grows with the root of the
  // size, from about 0.02 to 0.13.
  for (double size = 3; size < 200; size *= 1.7) {
    light += 0.012 * std::sqrt(size) * std::sin(x / size + 2 * std::sin(y / size / 1.3)) *
             std::cos(y / size + size);
  }
  // The sine product lies within -1 to 1, so the value runs from 0.1 to 5.9 and is cut to 0 to 5.
  // The cut makes the hard edges. Thing 4 has the colour 0.3 + 3 * 0.1 = 0.6, 0.3 + 1 * 0.15 =
  // 0.45 and 0.25 + 0 = 0.25.
  const int thing = int(3 + 2.9 * std::sin(x / 37.0 + y / 91.0) * std::sin(y / 29.0 - x / 83.0));
  std::array<double, 3> color{0.3 + thing * 2 % 5 * 0.1, 0.3 + thing % 3 * 0.15, 0.25 + thing * 3 % 4 * 0.12};
  for (double& part : color) part = std::clamp(part + light, 0.0, 1.0);
  return color;
}

TEST_F(WhatYouSee, APhotographAgrees) {
  open(photograph);
  // Copied after open, so that it holds the new picture.
  const RunOrder plain = order;
  // This picture has far more edges between strong colours than a real one. A pixel of the preview on such an
  // edge is a mixture, which corrections that go by the hue treat as a third colour.
  const std::map<std::string, double> limits{{"curves", 1},           {"saturation", 1}, {"globalCast", 1},
                                             {"adaptiveContrast", 1}, {"grey", 1},       {"selective", 1.8},
                                             {"mask", 1.8},           {"film", 1.8},     {"redEyes", 1.8}};
  for (const Correction& correction : corrections()) {
    if (!limits.contains(correction.name)) continue;
    // Starts again from the plain order each time; otherwise the corrections would add up.
    correction.apply(order = plain);
    const RenderedPreview preview = PreviewRenderer().render(load(), order, {order.frame}, {}, progress);
    const Bitmap delivered = deliver(0.5);
    double deltaEs = 0;
    for (int y = 0; y < delivered.height(); ++y) {
      for (int x = 0; x < delivered.width(); ++x) {
        const DoublePoint place{(x + 0.5) / delivered.width(), (y + 0.5) / delivered.height()};
        deltaEs += deltaE(delivered.color(x, y), colorOnScreen(placeInFile(place), preview));
      }
    }
    EXPECT_LT(deltaEs / delivered.width() / delivered.height(), limits.at(correction.name))
        << correction.name;
  }
}

INSTANTIATE_TEST_SUITE_P(Corrections, WhatYouSee, testing::ValuesIn(WhatYouSee::corrections()),
                         [](const auto& row) { return row.param.name; });

/// Red and green of the file tell where a pixel lies, so each delivered one can be looked for on the screen.
TEST_F(WhatYouSee, EdgesAgreeInEveryOrientationAndAtAnAngle) {
  // Pixel centres as shares of the width and height. Blue is full everywhere, which isInFrame
  // relies on.
  open([](int x, int y) { return Color{(x + 0.5) / fileWidth, (y + 0.5) / fileHeight, 1}; });
  order.frame.bitDepth = 16;
  // Together with 16 bits this leaves the samples unprocessed, so red and green remain
  // coordinates.
  order.frame.rawOutput = 1;
  for (int variant = 0; variant < 32; ++variant) {
    SCOPED_TRACE(variant);
    // The variant's digits choose the case: 13 gives 13 % 4 = 1 quarter turn, 13 / 4 % 2 = 1 a
    // flip, and 13 / 8 = 1 the angle 0.25. From 24 on the angle is 0.25 again, but with a vertical
    // scale of 70.
    order.frame.quarterTurns = toShort(variant % 4);
    order.frame.flipX = variant / 4 % 2;
    turnFrame(order.frame, frameRect, std::array{0.0, 0.25, -0.1, 0.25}[variant / 8]);
    order.frame.scaleY = variant < 24 ? 100 : 70;
    const RenderedPreview preview =
        PreviewRenderer().render(load(), order, {order.frame}, {.shade = PreviewShade::darker}, progress);
    const auto delivered = readAllRows<std::uint16_t>(*prepareImageRun(order, progress));
    const auto sourceOf = [&](DoublePoint place) {
      // Runs to size - 1, so that place 1 reads the last sample and not one past it.
      const int x = int(place.x * (delivered.width() - 1)), y = int(place.y * (delivered.rows() - 1));
      // Turns a sample back into inches: red 32768 is about half of 4.8, or 2.4.
      return DoublePoint{delivered.view().plane(y, 0)[x] / 65535.0 * everything.width,
                         delivered.view().plane(y, 1)[x] / 65535.0 * everything.height};
    };
    const auto isInFrame = [&](DoublePoint inches) {
      const Point pixel = pixelOnScreen(inches, preview.pictures.geometry);
      // The shade darkens what lies outside the frame, so a high blue means inside.
      return preview.screen->color(pixel.x, pixel.y).blue > 200;
    };

    constexpr double previewPixel = 2.0 / resolution;
    const DoublePoint middle = sourceOf({0.5, 0.5});
    for (const DoublePoint edge : {DoublePoint{0, 0.5}, {1, 0.5}, {0.5, 0}, {0.5, 1}}) {
      const DoublePoint source = sourceOf(edge);
      EXPECT_LT(vectorLength2(source - placeInFile(edge)), previewPixel);
      // A pixel of tolerance, and half of one as the screen is looked at in whole pixels.
      const DoublePoint outwards = 1.5 * previewPixel / vectorLength2(source - middle) * (source - middle);
      EXPECT_TRUE(isInFrame(source - outwards));
      EXPECT_FALSE(isInFrame(source + outwards));
    }
  }
}

}  // namespace
