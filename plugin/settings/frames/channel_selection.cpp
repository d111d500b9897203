#include "settings/frames/channel_selection.h"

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
