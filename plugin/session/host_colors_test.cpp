#include "session/host_colors.h"

#include <gtest/gtest.h>

namespace {

/// Answers with the green value as hue, in 256 steps round, or as every ink.
std::int16_t halfGreen(ColorServicesInfo* request) {
  const auto value = std::int16_t((request->colorComponents[1] + 1) / 2);
  for (std::int16_t& part : request->colorComponents) part = value;
  request->gamutInfoValid = 1;
  return 0;
}

TEST(HostColors, FollowTheHostWhereItAnswers) {
  const HostFacts host{.colorServices = halfGreen};
  EXPECT_EQ(hostHueScale(host, {0, 127, 0}), (HslReading{90, 25, 25}));
  EXPECT_EQ(hostRgbToCmyk(host, {0, 19, 0}).inks[3], 245);
  EXPECT_TRUE(hostRgbToCmyk(host, {}).isOutOfGamut);

  const HostFacts hueless{.colorServices = [](ColorServicesInfo*) -> std::int16_t { return 0; }};
  EXPECT_EQ(hostHueScale(hueless, {0, 0, 255}), (HslReading{240, 100, 50}));
  EXPECT_EQ(hostCmykToRgb({}, hostRgbToCmyk({}, {1, 2, 3}).inks), (RgbColor{1, 2, 3}));
}

TEST(HostColors, ChromaAndHue) {
  EXPECT_EQ(labToChromaHue(0, 0), (ChromaHue{0, 0}));
  EXPECT_EQ(labToChromaHue(0, -20), (ChromaHue{20, 270}));
  EXPECT_EQ(labToChromaHue(-20, 0), (ChromaHue{20, 180}));
  EXPECT_EQ(labToChromaHue(30, -40), (ChromaHue{50, 306}));
}

}  // namespace
