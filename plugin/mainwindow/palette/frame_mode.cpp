#include "mainwindow/palette/frame_mode.h"

#include <algorithm>

#include "mainwindow/palette/frame_size.h"
#include "pipeline/run_order.h"
#include "platform/string_table.h"
#include "sharpen/filter_settings.h"

namespace {

/// These texts begin with blanks that leave room for the depth.
std::string withDepth(const std::string& depth, Text id) {
  const std::string text = stringText(id);
  return depth + " " + text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

void setQualityFactor(FrameSettings& frame, double factor) {
  frame.qualityFactor = factor;
  frame.resolution = std::int16_t(std::clamp(frame.screenRuling * factor, 1.0, double(INT16_MAX)));
}

}  // namespace

FrameMode frameModeOf(const FrameSettings& frame) {
  using enum FrameMode;
  const bool isColor = isColorFrame(frame);
  if (isLineArt(frame)) return lineArt;
  if (isUnprocessed(frame)) return isColor ? rawColor : rawGrey;
  if (frame.bitDepth == 16) return isColor ? deepColor : deepGrey;
  return isColor ? color : grey;
}

std::string frameModeName(FrameMode mode, const DeviceDescription& device) {
  switch (mode) {
    case FrameMode::color:
      return withDepth(device.isHighBit ? "48->24" : "24", Text::bitsColor);
    case FrameMode::grey:
      return withDepth(device.isHighBit ? "16->8" : "8", Text::bitsGrey);
    case FrameMode::lineArt:
      return withDepth("1", Text::bitsLineArt);
    case FrameMode::deepColor:
      return stringText(Text::deepColor48);
    case FrameMode::deepGrey:
      return stringText(Text::deepGrey16);
    case FrameMode::rawColor:
      return stringText(Text::rawColor48);
    case FrameMode::rawGrey:
      break;
  }
  return stringText(Text::rawGrey16);
}

void applyScanMode(FrameSettings& frame, FrameMode mode, const DeviceDescription& device,
                   double qualityFactor) {
  using enum FrameMode;
  if (isLineArt(frame) != (mode == lineArt)) setQualityFactor(frame, mode == lineArt ? 1 : qualityFactor);
  frame.keepInfrared = 0;

  const bool isColor = mode == color || mode == deepColor || mode == rawColor;
  frame.colorMode = isColor ? FrameColorMode::color : FrameColorMode::oneChannel;
  frame.bitDepth = mode == lineArt ? 1 : mode >= deepColor ? 16 : 8;
  frame.rawOutput = isRawMode(mode);
  if (mode == lineArt || isRawMode(mode)) pickFilterMode(frame, EblFilterMode::none);
  if (mode == lineArt) {
    frame.setUprightRect(intersectRectDouble(frame.frameRect, {0, 0, device.width, device.height}));
    frame.toolButtonState = 0;
  }

  FrameSize size(frame, device);
  size.clampResolution();
  frame = size.frame();
}

std::string sideEffectOfMode(const FrameSettings& before, const FrameSettings& after) {
  if (isLineArt(after)) {
    const bool dropsAny =
        before.rotationAngle != after.rotationAngle || before.filterMode != after.filterMode;
    return dropsAny
               ? "Strich kennt weder Winkel noch Filter: Der Rahmen steht jetzt gerade und hat keinen Filter."
               : "";
  }
  const auto isAsForGrey = [&](const ChannelCurveBlock& block) { return block == after.toneBlocks.front(); };
  if (isColorFrame(before) == isColorFrame(after) || isLineArt(before) || isUnprocessed(after) ||
      std::ranges::all_of(after.toneBlocks, isAsForGrey))
    return {};
  return "Grau hat eigene Tonwerte: Lichter, Tiefen und Gradation gelten für Grau und Farbe getrennt.";
}
