/*
 * Tests descreening and its parts on pictures that are drawn here: screens of known frequency and
 * angle, strokes that stand for text, noise and plain areas. Most checks run a picture through
 * detected or descreened and measure what comes out. Others compare the chosen reading resolution
 * with a table and the kernels with their mathematical properties.
 */
#include "sharpen/descreen/descreening.h"

#include <gtest/gtest.h>
#include <oneapi/tbb/task_arena.h>

#include <random>

#include "settings/frames/frame_defaults.h"
#include "sharpen/descreen/descreen_kernel.h"
#include "sharpen/descreen/screen_detector.h"
#include "sharpen/descreen/test_screen.h"

namespace {

using Byte = std::uint8_t;
using Word = std::uint16_t;

template <class Sample>
Rows rowsOf(const Image<Sample>& image) {
  return rowsOfImage(image.view(), image.channels() == 3 ? PixelColor::rgb : PixelColor::grey);
}

template <class Sample>
std::optional<double> detected(const Image<Sample>& image) {
  Progress progress;
  return detectScreen(rowsOf(image), 600, {}, progress);
}

// Reads the result in bands of bandRows, the last one shorter, so that a test can vary how the
// rows are requested.
template <class Sample>
Image<Sample> descreened(const Image<Sample>& image, const DescreenSettings& settings, int bandRows = 100) {
  Progress progress;
  const Rows rows = descreenPicture(rowsOf(image), settings, {}, progress);
  Image<Sample> result(image.rows(), image.width(), image.channels());
  while (rows->rowsLeft() > 0)
    rows->read(result.view().band(rows->nextRow(), std::min(bandRows, rows->rowsLeft())));
  return result;
}

// One flag picks the path: false leads to the even filter, true to the adaptive one with text
// kept.
DescreenSettings automatic(bool keepsText) {
  DescreenSettings settings;
  settings.detects = true;
  settings.keepsEdges = settings.keepsText = keepsText;
  return settings;
}

template <class Sample>
void expectFoundAndRemoved(double linesPerInch, double degrees, int channels) {
  SCOPED_TRACE(testing::Message() << linesPerInch << " lpi, " << degrees << " degrees, " << channels);
  // The period in pixels at 600 pixels per inch: 60 lines give 10.
  const TestScreen screen{600 / linesPerInch, degrees};
  const auto print =
      drawLevels<Sample>(210, 200, channels, [&](int x, int y, int) { return screen.at(x, y); });
  // A screen that isn't found counts as 0 and fails here too. For 133 lines the result may be off
  // by 6.65.
  EXPECT_NEAR(detected(print).value_or(0), linesPerInch, 0.05 * linesPerInch);
  for (const bool keepsText : {false, true}) {
    const double left = screen.amplitudeIn(descreened(print, automatic(keepsText)));
    // At -30 decibels, less than about a thirtieth of the screen's amplitude is left.
    EXPECT_LT(20 * std::log10(left / screen.amplitudeIn(print)), -30) << "text kept: " << keepsText;
  }
}

TEST(Descreening, FindsAndRemovesScreensOfAnyUsualFrequencyAndAngle) {
  for (const auto& [linesPerInch, degrees] :
       {std::pair{60, 0}, {60, 45}, {72, 15}, {85, 45}, {100, 0}, {133, 75}, {150, 90}, {175, 30}, {200, 45}})
    expectFoundAndRemoved<Word>(linesPerInch, degrees, 1);
  for (const auto& [linesPerInch, degrees] : {std::pair{60, 15}, {110, 0}, {200, 0}})
    expectFoundAndRemoved<Byte>(linesPerInch, degrees, 3);
}

/// Strokes of 6 pixels on white paper.
double letters(int x, int y) {
  // Lines repeat every 60 rows, with strokes in 44 of them and 16 left blank. A stroke comes every
  // 31 pixels, and each line is shifted by 7 against the one above.
  return y % 60 < 44 && (x + y / 60 * 7) % 31 < 6 ? 0.05 : 1;
}

TEST(ScreenDetection, FindsAScreenAmongTextButNoneWhereThereIsNone) {
  const TestScreen screen{600.0 / 150, 15, 0.7};
  // The screen fills just the lower right corner, 219 x 219 pixels of 700 x 500.
  const auto page = [&](int x, int y, int) { return x > 480 && y > 280 ? screen.at(x, y) : letters(x, y); };
  EXPECT_NEAR(detected(drawLevels<Byte>(700, 500, 1, page)).value_or(0), 150, 3);

  // A fixed seed makes the noise the same in every run.
  std::mt19937 random(1);
  EXPECT_FALSE(detected(drawLevels<Byte>(300, 300, 3, [](int, int, int) { return 0.4; })));
  EXPECT_FALSE(
      detected(drawLevels<Byte>(300, 300, 1, [&](int, int, int) { return double(random() % 100) / 100; })));
  // A single slanting edge has strong contrast but no period.
  EXPECT_FALSE(
      detected(drawLevels<Byte>(300, 300, 1, [](int x, int y, int) { return x > y / 3 + 60 ? 0.2 : 0.6; })));
  // A real screen, yet at 39 pixels the picture is too narrow for it to be found.
  EXPECT_FALSE(detected(drawLevels<Byte>(39, 300, 1, [&](int x, int y, int) { return screen.at(x, y); })));
}

TEST(Descreening, KeepsTheEdgesOfTextAndWhitePaper) {
  const TestScreen screen{600.0 / 133};
  for (const int channels : {1, 3}) {
    const auto page = drawLevels<Byte>(
        500, 240, channels, [&](int x, int y, int) { return x < 260 ? letters(x, y) : screen.at(x, y); });
    const auto steepestStep = [](const Image<Byte>& image) {
      int steepest = 0;
      // Row 140 crosses the strokes, as 140 % 60 = 20 is below 44, and 60 columns are more than
      // the 31 from one stroke to the next. Just the steps from dark to light count, which are
      // about 242 in the drawing.
      const auto row = image.view().plane(140, 0);
      for (int x = 100; x < 160; ++x) steepest = std::max(steepest, row[x + 1] - row[x]);
      return steepest;
    };
    const auto kept = descreened(page, automatic(true));
    EXPECT_GT(steepestStep(kept), 150);
    EXPECT_LT(steepestStep(descreened(page, automatic(false))), 70);
    const auto paper = drawLevels<Byte>(30, 30, channels, [](int, int, int) { return 1; });
    // Must match exactly: a kernel whose weights didn't add up to 1 would tint blank paper.
    EXPECT_TRUE(descreened(paper, automatic(false)) == paper);
    EXPECT_EQ(std::ranges::max(kept.view().row(140)), 255);
    // These 120 columns lie well inside the screened part, which begins at 260, so the text can't
    // spill into the measurement.
    const auto [darkest, brightest] = std::ranges::minmax(kept.view().plane(120, 0).subspan(330, 120));
    EXPECT_LE(brightest - darkest, 4);
  }
}

TEST(Descreening, GivesTheSameForAllBandsAndThreadsAndTakesTinyPictures) {
  const TestScreen screen{5};
  const auto level = [&](int x, int y, int channel) {
    // Each channel's screen is shifted by a pixel, so that mixing up the channels would show.
    return y < 110 ? letters(x, y) : screen.at(x + channel, y);
  };
  const auto page = drawLevels<Word>(150, 170, 3, level);
  for (const bool keepsText : {false, true}) {
    const DescreenSettings settings = automatic(keepsText);
    // The reference is made by one thread in a single band, as 1000 exceeds the 170 rows.
    const auto alone = tbb::task_arena(1).execute([&] { return descreened(page, settings, 1000); });
    EXPECT_TRUE(descreened(page, settings, 7) == alone);
    // One pixel wide and two high, so nearly all that a filter reads lies beyond the picture.
    const auto dot = drawLevels<Byte>(1, 2, 1, [](int, int, int) { return 0.5; });
    EXPECT_NEAR(descreened(dot, settings).view().row(1)[0], 128, 1);
  }
}

TEST(Descreening, ReadsAtTheResolutionThatTheOutputAndTheFileAllow) {
  struct Case {
    int file, output, expected;
  };
  // In the last case the limit is 1200 whatever the file offers; with a file of 300 and an output
  // of 1200, twice the file's resolution is the first limit.
  for (const Case& one : {Case{300, 300, 300},
                          {2400, 300, 600},
                          {1200, 800, 800},
                          {72, 72, 72},
                          {300, 1200, 300},
                          {2400, 2400, 1200}}) {
    DeviceDescription device;
    device.width = 4, device.height = 3, device.pictureResolution = one.file;
    FrameSettings frame;
    setDefaultFrameSettings(frame, {.imageWidth = 4, .imageHeight = 3}, true);
    frame.resolution = std::int16_t(one.output);
    EXPECT_EQ(DescreenSettings(frame, device).resolution, one.expected);
  }
}

TEST(DescreenKernel, IsTheTransformOfItsTaps) {
  EXPECT_EQ(gaussianKernel(0.1, 24).size(), 25U);
  // At a cutoff of 1 the sine vanishes at every tap but the middle one, so the picture passes
  // unchanged.
  EXPECT_NEAR(windowedSincKernel(1, 17)[8], 1, 1e-12);
  // Summed up along one direction, the square kernel is the one that it was made from.
  const std::vector<double> taps = windowedSincKernel(0.2, 17), square = circularKernel(taps);
  // Adding up the rows leaves the response along one axis, where the cosine matrix is an exact
  // cosine; hence the narrow tolerance.
  for (int column = 0; column < 17; ++column) {
    double sum = 0;
    for (int row = 0; row < 17; ++row) sum += square[row * 17 + column];
    EXPECT_NEAR(sum, taps[column], 1e-12);
  }
}

}  // namespace
