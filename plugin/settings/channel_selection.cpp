#include "settings/channel_selection.h"

std::uint8_t selectEditChannels(std::uint8_t selection, const ChannelClick& click, FrameSettings& frame) {
  constexpr std::uint8_t master = 1, allColors = 14;
  const auto clicked = static_cast<std::uint8_t>(1 << click.channel);
  const auto colors = static_cast<std::uint8_t>(selection & allColors);
  if (frame.colorMode != FrameColorMode::color) return selection;
  if (click.channel == 0) return selection | allColors;

  if (click.copiesToOthers && (selection & clicked)) {
    const ChannelCurveBlock source = frame.toneBlocks[static_cast<std::size_t>(click.channel)];
    for (std::size_t channel = 1; channel < frame.toneBlocks.size(); ++channel) {
      if (selection & 1 << channel) frame.toneBlocks[channel] = source;
    }
    return selection;
  }
  if (click.togglesOne) return colors == clicked ? selection : selection ^ clicked;
  return (selection & master) | (click.isSecond ? allColors : clicked);
}

RgbColor channelColor(int channel, bool rgbModel) {
  constexpr RgbColor lights[] = {{238, 0, 0}, {0, 187, 0}, {0, 0, 187}};
  constexpr RgbColor inks[] = {{0, 153, 204}, {204, 0, 102}, {255, 204, 51}};
  if (channel < 1 || channel > 3) return {};
  return (rgbModel ? lights : inks)[channel - 1];
}

RgbColor curveChannelColor(std::uint8_t selection, const FrameSettings& frame, bool rgbModel) {
  if (frame.colorMode != FrameColorMode::color) return {};
  constexpr int threeChannels = 0b1110;
  for (int channel = 1; channel <= 3; ++channel) {
    if ((selection & threeChannels) == 1 << channel) return channelColor(channel, rgbModel);
    // Two colours mix to the opposite of the third.
    if ((~selection & threeChannels) == 1 << channel) return channelColor(channel, !rgbModel);
  }
  return {};
}
