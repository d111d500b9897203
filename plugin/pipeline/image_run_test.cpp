/*
 * Sends small painted pictures down the whole road and compares the samples that come out with
 * values worked out by hand or by a simpler calculation. A test typically starts from a neutral
 * order and changes the settings it looks at, often several times on the same order, so its later
 * lines depend on the earlier ones. Delivery, embedded profile and thrown errors are checked
 * beside the pixels. The last test calls `readPasses` directly, on single pixels.
 */
#include "pipeline/image_run.h"

#include <cmath>
#include <future>

#include "colormanagement/profiles/profile_writer.h"
#include "pipeline/source/multi_sampling.h"
#include "pipeline/steps/output_space.h"
#include "pipeline/test_orders.h"
#include "platform/record_text.h"

namespace {

using Byte = std::uint8_t;
using Word = std::uint16_t;

// Helpers for pictures whose result can be predicted: frames given in pixels, and areas of one
// colour in which the place of a sample doesn't matter.
class ImageRun : public RoadTest {
 protected:
  // Takes pixels of the test picture and divides them by its resolution, because frames are stored
  // in inches.
  static DoubleRect inches(int x, int y, int width, int height) {
    return {double(x) / resolution, double(y) / resolution, double(width) / resolution,
            double(height) / resolution};
  }
  static Image<Word> plain(int red, int green, int blue) {
    return paint<Word>(40, 30, 3, [=](int, int, int channel) {
      return std::array{red, green, blue}[channel];
    });
  }
  // A selective correction that lowers the red sample of a red area, so that the mask tests can
  // see where it took effect.
  static void shiftReds(FrameSettings& frame) { frame.colorLayers.layers[0].sixSectorValues[3] = 40; }
};

TEST_F(ImageRun, LeavesANeutralFrameAsItIs) {
  EXPECT_EQ(run<Word>(orderFor(noise<Word>(67, 45))), noise<Word>(67, 45));
  EXPECT_EQ(run<Byte>(orderFor(noise<Byte>(67, 45))), noise<Byte>(67, 45));
  RunOrder grey = orderFor(noise<Word>(67, 45, 1));
  grey.frame.colorMode = FrameColorMode::oneChannel;
  // Without a working profile the grey samples aren't converted and there is no profile to embed.
  grey.settings.colors.workingProfile.clear();
  EXPECT_EQ(run<Word>(grey), noise<Word>(67, 45, 1)) << "nothing says what they are";
  EXPECT_TRUE(profileToEmbed(grey).empty());
}

TEST_F(ImageRun, CutsTheFrameOutAndKeepsItInsideThePicture) {
  const auto picture = noise<Byte>(60, 40);
  RunOrder order = orderFor(picture);
  // The picture has 60 x 40 pixels. Columns 29 to 59 remain of the 50 asked for, and rows 0 to 19
  // of those from -5 to 19, hence 31 x 20.
  order.frame.setUprightRect(inches(29, -5, 50, 25));
  EXPECT_EQ(run<Byte>(order),
            paint<Byte>(31, 20, 3, [&](int x, int y, int i) { return sampleAt(picture, 29 + x, y, i); }));
  // Starts just behind the last column, so nothing of the frame is left and the run must fail.
  order.frame.setUprightRect(inches(60, 0, 10, 10));
  EXPECT_THROW(run<Byte>(order), WorkFailed);
}

TEST_F(ImageRun, DeliversEveryMode) {
  // 257 turns an 8-bit level into its 16-bit one, as 255 * 257 = 65535. The blue of 210 therefore
  // comes back exactly at 8 bits.
  RunOrder order = orderFor(plain(60 * 257, 120 * 257, 210 * 257));
  order.settings.colors.workingProfile = standardProfilePath(StandardProfile::adobeRgb);
  order.frame.bitDepth = 8;
  EXPECT_EQ(sampleAt(run<Byte>(order), 5, 5, 2), 210);

  order.frame.colorMode = FrameColorMode::oneChannel;
  // The plain mean: (60 + 120 + 210) / 3 = 130. With the filter set to 1, the red sample alone
  // counts, which is 60.
  EXPECT_EQ(sampleAt(run<Byte>(order), 5, 5), 130);
  order.settings.picture.greyFilter = 1;
  EXPECT_EQ(sampleAt(run<Byte>(order), 5, 5), 60);

  order.settings.picture.greyFilter = 0;
  // The grey of 130 turns black in line art. A little brightness lifts it over the threshold, and
  // the same area turns white.
  order.frame.bitDepth = 1;
  EXPECT_EQ(describeDelivery(order).format.color, PixelColor::lineArt);
  EXPECT_EQ(sampleAt(run<Byte>(order), 5, 5), 0);
  order.frame.toneBlocks[0].brightness = 8;
  EXPECT_EQ(sampleAt(run<Byte>(order), 5, 5), 255);

  order = orderFor(plain(65535, 65535, 65535));
  order.settings.colors.outputColor = OutputColor::lab;
  const auto lab = run<Word>(order);
  EXPECT_NEAR(sampleAt(lab, 5, 5, 0), 65535, 20);
  // A neutral colour lies in the middle of the a* range, as that axis runs to both sides of zero.
  EXPECT_NEAR(sampleAt(lab, 5, 5, 1), 32768, 20);
  EXPECT_FALSE(describeDelivery(order).profile.isValid());
}

TEST_F(ImageRun, ConvertsFromThePicturesProfileAndToThatOfTheOutput) {
  RunOrder order = orderFor(plain(40000, 30000, 20000));
  order.image.profile = standardProfile(StandardProfile::adobeRgb);
  EXPECT_GT(sampleAt(run<Word>(order), 0, 0), 42000) << "the same red takes more of a smaller space";
  EXPECT_EQ(profileToEmbed(order), standardProfile(StandardProfile::sRgb).readWholeProfile());

  order.settings.colors.outputColor = OutputColor::profile;
  order.settings.colors.outputProfile = standardProfilePath(StandardProfile::adobeRgb);
  // The output now has the picture's own profile, so the way there and back must return the red of
  // 40000, apart from rounding.
  EXPECT_NEAR(sampleAt(run<Word>(order), 0, 0), 40000, 40);
  EXPECT_EQ(profileToEmbed(order), order.image.profile.readWholeProfile());

  order.settings.colors.outputProfile = at("gone.icc");
  EXPECT_THROW(run<Word>(order), WorkFailed);
  // Back to plain RGB first, so that the next failure comes from the grey profile on a colour
  // picture and not from the missing file.
  order.settings.colors.outputColor = OutputColor::rgb;
  order.image.profile = standardProfile(StandardProfile::grey);
  EXPECT_THROW(run<Word>(order), WorkFailed);
}

TEST_F(ImageRun, TheScreenShowsTheColoursThatTheFileNames) {
  const RunOrder plain = orderFor(noise<Byte>(8, 8));
  // Two working profiles, three kinds of matching and two kinds of original make 12 cases. In
  // each, the profile used for showing the corrected rows must be the one that describes the file.
  for (const std::string& working : {std::string(), standardProfilePath(StandardProfile::sRgb)}) {
    for (const auto matching :
         {InputMatching::none, InputMatching::profile, InputMatching::embeddedProfile}) {
      for (const bool isFilm : {false, true}) {
        RunOrder order = plain;
        order.settings.colors = {.inputMatching = matching,
                                 .inputProfile = standardProfilePath(StandardProfile::adobeRgb),
                                 .filmProfile = standardProfilePath(StandardProfile::wideGamut),
                                 .workingProfile = working};
        // Opened again in each case, because the settings and the kind of original are handed over
        // when the picture is opened.
        order.image = openSourceImage(plain.image.path, order.settings, {.transparency = isFilm});
        EXPECT_EQ(correctedProfileOf(order).getPath(), outputProfileOf(order).getPath())
            << working << ", " << int(matching) << isFilm;
      }
    }
  }
}

TEST_F(ImageRun, AGreyFileHasTheLightnessThatTheUsersRuleGives) {
  const auto lightnessOf = [](const CblIcmProfile& profile, double level) {
    const ColorTransform toLab(profile, standardProfile(StandardProfile::lab), RenderingIntent::perceptual);
    std::array<Word, 3> color;
    // The level fills all three samples, so a profile for RGB sees a neutral colour and the same
    // helper serves grey and colour profiles.
    color.fill(Word(std::lround(level)));
    toLab.convert(ImageView(color.data(), 1, 1, 3), SampleLayout::interleaved);
    return color[0] / 652.8;
  };
  RunOrder order = orderFor(plain(60000, 20000, 5000));
  // The weights add up to 1, so a neutral colour keeps its level when it is mixed.
  order.records.greyConversion = {.mode = GreyMode::weights, .weights = {0.6, 0.3, 0.1}};
  for (const CblIcmProfile& assigned : {CblIcmProfile(), standardProfile(StandardProfile::adobeRgb)}) {
    order.image.profile = assigned;
    order.frame.colorMode = FrameColorMode::color;
    // The colour run supplies the samples from which the expected grey is mixed, after the input
    // conversion. The rule applies to these and not to the samples of the file.
    const auto color = run<Word>(order);
    const double red = sampleAt(color, 0, 0, 0),
                 mixed = 0.6 * red + 0.3 * sampleAt(color, 0, 0, 1) + 0.1 * sampleAt(color, 0, 0, 2);
    order.frame.colorMode = FrameColorMode::oneChannel;
    for (const std::string& chosen : {std::string(), standardProfilePath(StandardProfile::grey)}) {
      order.settings.colors.greyProfile = chosen;
      for (const std::uint8_t filter : {0, 1}) {
        order.settings.picture.greyFilter = filter;
        const CblIcmProfile embedded(profileToEmbed(order));
        // Compares lightness and not samples: with another grey profile the stored level may
        // differ, but read through the embedded profile it must look the same.
        EXPECT_NEAR(lightnessOf(embedded, sampleAt(run<Word>(order), 0, 0)),
                    lightnessOf(standardProfile(StandardProfile::sRgb), filter ? red : mixed), 0.1);
      }
    }
  }
  order.settings.colors.greyProfile = at("gone.icc");
  EXPECT_THROW(run<Word>(order), WorkFailed);
}

TEST_F(ImageRun, AGreyFileGetsNoCastFromTheProfileOfTheScanner) {
  // 24 values are three for each of 2 x 2 x 2 grid points. The last point gets unequal values, so
  // this profile would tint a neutral picture.
  MeasuredGrid scanner{2, std::vector<double>(24)};
  std::ranges::copy(std::array{0.9, 0.9, 0.5}, scanner.values.end() - 3);
  RunOrder order = orderFor(noise<Word>(40, 30, 1));
  order.image.profile = CblIcmProfile(createProfileFromMeasurements(scanner, {}));
  const auto color = run<Word>(order);
  // The expected picture repeats the first channel in all three, so it matches only if every pixel
  // is neutral.
  EXPECT_EQ(color, paint<Word>(40, 30, 3, [&](int x, int y, int) { return sampleAt(color, x, y); }));
}

TEST_F(ImageRun, KeepsTheSamplesOfAnUnprocessedFrame) {
  RunOrder order = orderFor(noise<Word>(40, 30));
  order.image.profile = standardProfile(StandardProfile::adobeRgb);
  order.image.info.gamma = 1;
  // Tones, sharpening and a profile are set on purpose; with `rawOutput` none of them may touch
  // the samples.
  order.frame.toneBlocks[1].shadow = 40;
  order.frame.filterMode = EblFilterMode::unsharpMask;
  order.frame.rawOutput = 1;
  EXPECT_EQ(run<Word>(order), noise<Word>(40, 30));
  EXPECT_EQ(describeDelivery(order).gamma, 1);
  EXPECT_EQ(profileToEmbed(order), order.image.profile.readWholeProfile());
  order.frame.colorMode = FrameColorMode::oneChannel;
  EXPECT_TRUE(profileToEmbed(order).empty()) << "it isn't one for greys";
  order.frame.colorMode = FrameColorMode::color;

  order.settings.gammas.changesUnprocessed = true;
  // The file is linear, so a sample of a quarter of the range should rise to 0.25 ^ (1 / 2.2),
  // about 0.53 of it.
  const double linear = sampleAt(noise<Word>(40, 30), 3, 4) / 65535.0;
  EXPECT_NEAR(sampleAt(run<Word>(order), 3, 4), 65535 * std::pow(linear, 1 / 2.2), 2);
}

TEST_F(ImageRun, GivesEachChannelItsTonesAndAGreyFrameThoseOfTheMaster) {
  RunOrder order = orderFor(plain(10000, 10000, 10000));
  order.settings.colors.workingProfile.clear();
  // Block 2 acts on channel 1, so the blocks of the channels start at 1. Block 0 is the one that a
  // grey frame uses, as the lines below show.
  order.frame.toneBlocks[2].brightness = 30;
  const auto color = run<Word>(order);
  EXPECT_EQ(sampleAt(color, 0, 0, 0), 10000);
  EXPECT_GT(sampleAt(color, 0, 0, 1), 11000);
  order.frame.colorMode = FrameColorMode::oneChannel;
  EXPECT_EQ(sampleAt(run<Word>(order), 0, 0), 10000);
  order.frame.toneBlocks[0].brightness = 30;
  // The same brightness on the same level must give the same result, whether it comes from the
  // block of a channel or from the master.
  EXPECT_EQ(sampleAt(run<Word>(order), 0, 0), sampleAt(color, 0, 0, 1));
  order.image.mode.negative = true;
  // The dark level of 10000 becomes a bright one, since a negative is inverted.
  EXPECT_GT(sampleAt(run<Word>(order), 0, 0), 40000);
}

TEST_F(ImageRun, PutsMasksWhereTheyWereDrawnAtAnyScale) {
  RunOrder order = orderFor(plain(50000, 10000, 10000));
  order.frame.setUprightRect(inches(10, 10, 30, 20));
  // The frame of 30 x 20 pixels comes out as 60 x 40.
  order.frame.scaleX = order.frame.scaleY = 200;
  // The mask was drawn at 80 x 60 over a picture of 40 x 30, so its corner at 40, 40 is pixel 20,
  // 20 of the picture. That is 10, 10 within the frame and 20, 20 in the output.
  const StoredMask lowerRight{{0, 0, 80, 60}, Region({40, 40, 80, 60})};
  const auto expectOnlyInMask = [&](const RunOrder& masked) {
    // Bands of 7 rows make the edge of the mask fall inside a band, so a wrong first row would
    // move it. The points tested lie two pixels from the edge, on both sides.
    const auto picture = run<Word>(masked, 7);
    EXPECT_EQ(sampleAt(picture, 18, 30), 50000);
    EXPECT_EQ(sampleAt(picture, 30, 18), 50000);
    EXPECT_LT(sampleAt(picture, 22, 22), 48000);
  };
  // A copy, so that the red-eye part below runs without the selective correction and shows its own
  // effect.
  RunOrder selective = order;
  shiftReds(selective.frame);
  std::strcpy(selective.frame.colorLayers.layers[0].maskName, "corner");
  selective.records.masks["corner"] = lowerRight;
  expectOnlyInMask(selective);

  std::strcpy(order.frame.redEyeMaskName, "eye");
  order.records.redEyeMasks["eye"] = lowerRight;
  expectOnlyInMask(order);
}

TEST_F(ImageRun, ADetailHasTheSoftMasksOfItsFrame) {
  RunOrder order = orderFor(plain(50000, 10000, 10000));
  shiftReds(order.frame);
  textToField("corner", order.frame.colorLayers.layers[0].maskName);
  order.records.masks["corner"] = {{0, 0, 40, 30}, Rect{20, 10, 40, 30}};
  order.settings.picture.softMaskWidth = 0.4;
  const auto whole = run<Word>(order);
  // Both points lie inside the mask, which starts at column 20. Near its soft edge the correction
  // is weaker, so more of the red is left at 24 than at 28.
  EXPECT_GT(sampleAt(whole, 24, 25), sampleAt(whole, 28, 25));
  // Begins at pixel 15, 5 and covers 20 x 20 pixels. The edge of the mask runs through it, so a
  // softness reckoned from the detail's size would give other samples.
  order.frame.setScanRect({0.1501, 0.0501, 0.2, 0.2});
  const auto detail = run<Word>(order);
  for (int y = 0; y < 20; ++y)
    for (int x = 0; x < 20; ++x) ASSERT_EQ(sampleAt(detail, x, y), sampleAt(whole, x + 15, y + 5));
}

TEST_F(ImageRun, TurnsAndMirrorsInAllSixteenWays) {
  const auto picture = noise<Byte>(270, 140);
  RunOrder order = orderFor(picture);
  auto turned = picture;
  for (short turns = 0; turns < 4; ++turns) {
    const int width = turned.width(), height = turned.rows();
    // Bit 0 mirrors left to right and bit 1 top to bottom, so four values cover the combinations,
    // and four turns make sixteen.
    for (const int flips : {0, 1, 2, 3}) {
      order.frame.quarterTurns = turns;
      order.frame.flipX = flips & 1;
      order.frame.flipY = flips >> 1;
      // The flips are applied to the picture that is already turned. Swapping the two would mix up
      // the axes after an odd number of turns.
      const auto expected = paint<Byte>(width, height, 3, [&](int x, int y, int i) {
        return sampleAt(turned, flips & 1 ? width - 1 - x : x, flips & 2 ? height - 1 - y : y, i);
      });
      EXPECT_TRUE(run<Byte>(order) == expected) << turns << " turns, flips " << flips;
    }
    // One more quarter turn clockwise: the lower left corner comes to the upper left, and width
    // and height change places.
    turned = paint<Byte>(height, width, 3,
                         [&](int x, int y, int i) { return sampleAt(turned, y, height - 1 - x, i); });
  }
}

TEST_F(ImageRun, StraightensAFrameAtAFreeAngle) {
  // Red and green tell where a pixel came from.
  RunOrder order =
      orderFor(paint<Word>(400, 340, 3, [](int x, int y, int i) { return 100 * (i == 0 ? x : y); }));
  const double angle = 0.3;
  order.frame.frameRect = inches(50, 90, 300, 160);
  order.frame.rotationAngle = float(angle);
  // The upright box around the turned frame has the same centre, 200, 170. It must hold 300 * cos
  // + 160 * sin, about 334 columns, and about 242 rows.
  order.frame.setScanRect(order.frame.rotationBox = inches(32, 48, 336, 244));
  const auto straight = run<Word>(order);
  ASSERT_EQ(straight.width(), 300);
  ASSERT_EQ(straight.rows(), 160);
  for (int y = 0; y < 160; ++y) {
    for (int x = 0; x < 300; ++x) {
      const int dx = x - 150, dy = y - 80;  // the frame's right side lies higher in the picture
      // The centre must show 100 * 200 = 20000 in red. At the right end of that row, dx = 149, it
      // is about 34235, and the green falls from 17000 to about 12597. The tolerance of 15 is 0.15
      // of a pixel.
      ASSERT_NEAR(sampleAt(straight, x, y, 0), 100 * (200 + dx * std::cos(angle) + dy * std::sin(angle)), 15);
      ASSERT_NEAR(sampleAt(straight, x, y, 1), 100 * (170 - dx * std::sin(angle) + dy * std::cos(angle)), 15);
    }
  }
  order.frame.quarterTurns = 1;
  order.frame.flipX = 1;
  // A quarter turn followed by a mirroring just exchanges x and y.
  EXPECT_TRUE(run<Word>(order) ==
              paint<Word>(160, 300, 3, [&](int x, int y, int i) { return sampleAt(straight, y, x, i); }));
}

TEST_F(ImageRun, ScalesUpAndDown) {
  RunOrder order =
      orderFor(paint<Word>(101, 601, 3, [](int x, int y, int i) { return 100 * (i == 0 ? x : y); }));
  for (const float percent : {3.0f, 37.0f, 160.0f}) {
    order.frame.scaleX = order.frame.scaleY = percent;
    const auto scaled = run<Word>(order);
    // The 601 rows become 18, 222 and 962.
    ASSERT_EQ(scaled.rows(), std::lround(6.01 * percent));
    const int x = scaled.width() / 2, y = scaled.rows() / 2;
    EXPECT_NEAR(sampleAt(scaled, x, y, 0), 10000.0 * x / (scaled.width() - 1), 60) << percent;
    // One output row spans 100 / percent rows of the file, each worth 100 in green. The tolerance
    // is thus one output row: about 3333 at 3 percent and 62.5 at 160.
    EXPECT_NEAR(sampleAt(scaled, x, y, 1), 60000.0 * y / (scaled.rows() - 1), 10000 / percent) << percent;
  }
}

TEST_F(ImageRun, GivesTheSameInBandsOfAnyHeightAndBesideAnotherRun) {
  RunOrder order = orderFor(noise<Word>(50, 41));
  // 41 rows become 53, so bands of 13 leave a last one with a single row.
  order.frame.scaleY = 130;
  order.frame.usmRadiusClass = 2;
  order.frame.inputScreen = 30;
  shiftReds(order.frame);
  const auto unfiltered = run<Word>(order);
  using enum EblFilterMode;
  for (const EblFilterMode mode : {unsharpMask, autoSharpen, tolx, descreenAndUnsharpMask}) {
    order.frame.filterMode = mode;
    const auto whole = run<Word>(order, 1000);
    // Makes sure that the filter did something; otherwise equal bands would prove nothing about
    // it.
    EXPECT_FALSE(whole == unfiltered) << int(mode);
    auto beside = std::async(std::launch::async, [&] { return run<Word>(order, 1); });
    EXPECT_TRUE(run<Word>(order, 13) == whole) << int(mode);
    // Waiting here also keeps the order unchanged while the other thread reads it, before the loop
    // sets the next mode.
    EXPECT_TRUE(beside.get() == whole) << int(mode);
  }
}

TEST_F(ImageRun, ShowsThePictureGrowing) {
  RunOrder order = orderFor(noise<Byte>(80, 40));
  order.frame.quarterTurns = 1;
  Bitmap shown;
  // The returned rows are dropped unread. The turn needs the whole picture and pulls it through
  // within the call, which is what shows it.
  prepareImageRun(order, progress_, {[&](const Bitmap& picture) { shown = picture; }});
  // The picture of 80 x 40 is turned once, so it must already stand upright while it arrives.
  EXPECT_GT(shown.height(), shown.width());
}

TEST_F(ImageRun, CombinesPassesWhereTheSourceOffersThem) {
  FrameSettings frame;
  frame.bitDepth = 16;
  frame.multiSamplingLevel = frame.multiExposure = 1;
  DeviceDescription device;
  const auto combined = [&](std::vector<Word> passes) {
    std::size_t next = 0;
    const Rows rows = readPasses(frame, device, [&] {
      // Each pass takes the next value from the list, and `at` throws if more passes are read than
      // the test provides.
      return rowsOfImage(ImageView<const Word>(&passes.at(next++), 1, 1, 1), PixelColor::grey);
    });
    return sampleAt(readAllRows<Word>(*rows), 0, 0);
  };
  EXPECT_EQ(combined({100}), 100);
  device.multiSamplingPasses = {3};
  // Three equal passes are averaged: (100 + 110 + 150) / 3 = 120.
  EXPECT_EQ(combined({100, 110, 150}), 120);
  device.exposures = 4;
  // The longest exposure decides while it isn't saturated: 4000 / 4 = 1000. The shorter ones would
  // give 990 to 997.
  EXPECT_EQ(combined({990, 1990, 2990, 4000}), 1000);
  // The third and fourth are saturated, so the second counts: 50000 / 2 = 25000.
  EXPECT_EQ(combined({25100, 50000, 65535, 65535}), 25000);
  device.exposures = 2;
  EXPECT_EQ(combined({40000, 65535}), 40000);
  // 60778 / 2 = 30389 is close to saturation and gets half the weight. The other half is 30000,
  // which makes 30194.5, cut to 30194.
  EXPECT_EQ(combined({30000, 60778}), 30194) << "half way into the fade";
}

}  // namespace
