#include "pipeline/scan_line_processor.h"

#include <gmock/gmock.h>
#include <oneapi/tbb/global_control.h>

#include <random>

#include "colormanagement/standard_profiles.h"
#include "settings/frame_defaults.h"
#include "tonal/tone_tables.h"

namespace {

using Words = std::vector<std::uint16_t>;
using Bytes = std::vector<std::uint8_t>;

constexpr int width = 331, rows = 40;

/// Every channel has tones of its own.
FrameSettings frameWithTones(FrameColorMode colorMode) {
  FrameSettings frame;
  setDefaultFrameSettings(frame, {}, {}, true);
  frame.colorMode = colorMode;
  frame.bitDepth = 16;
  for (std::size_t i = 0; i < frame.toneBlocks.size(); ++i)
    frame.toneBlocks[i].shadow = std::int16_t(10 + 20 * i);
  return frame;
}

/// Linear samples, as several exposures give them.
ColorConversionSettings linearSource() {
  ColorConversionSettings settings;
  settings.sourceGamma = 1;
  return settings;
}

ColorConversionSettings withTransform() {
  ColorConversionSettings settings = linearSource();
  settings.transform.emplace(standardProfile(StandardProfile::adobeRgb),
                             standardProfile(StandardProfile::sRgb), RenderingIntent::relativeColorimetric);
  return settings;
}

Words randomPicture(int channels) {
  std::mt19937 random(5);
  Words picture(std::size_t(width) * rows * std::size_t(channels));
  for (std::uint16_t& sample : picture) sample = std::uint16_t(random());
  return picture;
}

struct Result {
  Words words;
  Bytes bytes;
  bool operator==(const Result&) const = default;
};

Result process(const CblScanLineProcessor& processor, const Words& picture, int channels,
               int bandRows = rows) {
  Result result{Words(picture.size()), Bytes(picture.size())};
  const ImageView source(picture.data(), rows, width, channels);
  const ImageView words(result.words.data(), rows, width, channels);
  const ImageView bytes(result.bytes.data(), rows, width, channels);
  for (int y = 0; y < rows; y += bandRows) {
    const int count = std::min(bandRows, rows - y);
    processor.processRows16(source.band(y, count), words.band(y, count));
    processor.processRows8(source.band(y, count), bytes.band(y, count));
  }
  return result;
}

TEST(ScanLineProcessor, GivesEachChannelItsTones) {
  for (const auto& [mode, channels] :
       {std::pair(FrameColorMode::oneChannel, 1), std::pair(FrameColorMode::color, 3)}) {
    const FrameSettings frame = frameWithTones(mode);
    const Words picture = randomPicture(channels);
    const Result result = process({frame, linearSource()}, picture, channels);
    for (int i = 0; i < channels; ++i) {
      const int channel = channels == 1 ? 0 : i + 1;
      const Words tones16 = buildToneCurve16(channel, frame, ToneConditions());
      const Bytes tones8 = buildToneCurve8(channel, frame, ToneConditions());
      for (std::size_t x = std::size_t(i) * width; x < std::size_t(i + 1) * width; ++x) {
        ASSERT_EQ(result.words[x], tones16[picture[x]]) << "channel " << channel;
        ASSERT_EQ(result.bytes[x], tones8[picture[x]]) << "channel " << channel;
      }
    }
  }
}

TEST(ScanLineProcessor, ConvertsColorsBetweenGammaAndTones) {
  const FrameSettings frame = frameWithTones(FrameColorMode::color);
  const ColorConversionSettings settings = withTransform();
  const Words picture = randomPicture(3);
  const Result result = process({frame, settings}, picture, 3);

  Words expected = picture;
  const Words gamma = buildGammaTable(65536, 65536, settings.activeGamma);
  for (std::uint16_t& sample : expected) sample = gamma[sample];
  settings.transform->convert(ImageView(expected.data(), rows, width, 3), SampleLayout::linePlanar);
  ToneConditions encoded;
  encoded.gamma = ToneGamma(1);
  const std::array tones{buildToneCurve16(1, frame, encoded), buildToneCurve16(2, frame, encoded),
                         buildToneCurve16(3, frame, encoded)};
  for (std::size_t i = 0; i < expected.size(); ++i) {
    const std::uint16_t level = tones[i / width % 3][expected[i]];
    ASSERT_NEAR(result.words[i], level, 16) << i;
    ASSERT_NEAR(result.bytes[i], level / 257.0, 1) << i;
  }
}

TEST(ScanLineProcessor, KeepsTheSamplesOfARawFrame) {
  FrameSettings frame = frameWithTones(FrameColorMode::color);
  frame.rawOutput = 1;
  const Words picture = randomPicture(3);
  const Result result = process({frame, withTransform()}, picture, 3);
  EXPECT_EQ(result.words, picture);
  for (std::size_t i = 0; i < picture.size(); ++i) ASSERT_NEAR(result.bytes[i], picture[i] / 257.0, 0.5);

  frame.bitDepth = 8;
  EXPECT_NE(process({frame, withTransform()}, picture, 3), result) << "only 16 bits can stay raw";
}

TEST(ScanLineProcessor, GivesTheSameInBandsOfAnyHeight) {
  const CblScanLineProcessor processor(frameWithTones(FrameColorMode::color), withTransform());
  const Words picture = randomPicture(3);
  const Result whole = process(processor, picture, 3);
  EXPECT_EQ(process(processor, picture, 3, 1), whole);
  EXPECT_EQ(process(processor, picture, 3, 7), whole);
  const tbb::global_control oneThread(tbb::global_control::max_allowed_parallelism, 1);
  EXPECT_EQ(process(processor, picture, 3), whole);
}

}  // namespace
