#include <algorithm>
#include <span>

#include "platform/string_table.h"
#include "platform/text.h"
#include "session/report/report_lines.h"
#include "session/report/settings_report.h"
#include "settings/preferences.h"

namespace {

using Block = ChannelCurveBlock;

std::string padded(int number, int width = ReportLines::valueWidth) {
  return ReportLines::padded(std::to_string(number), width);
}

std::string pair(int first, int second) {
  return padded(first, 4) + "/" + padded(second, 3);
}

/// The cells of red, green, blue and the master.
std::string columns(const auto& cellOf) {
  return cellOf(1) + cellOf(2) + cellOf(3) + cellOf(0);
}

void writeSize(ReportLines& report, const FrameSettings& frame) {
  report.number(Text::reportScreen, frame.screenRuling);
  report.real(Text::reportQualityFactor, frame.qualityFactor);
  report.number(Text::reportResolution, frame.resolution);
  report.real(Text::reportOffsetX, frame.scanLeft);
  report.real(Text::reportOffsetY, frame.scanTop);
  report.real(Text::reportWidth, frame.scanWidth);
  report.real(Text::reportHeight, frame.scanHeight);
  report.real(Text::reportScaleX, frame.scaleX);
  report.real(Text::reportScaleY, frame.scaleY);
  report.real(Text::reportWidth, frame.scaleX * frame.scanWidth / 100);
  report.real(Text::reportHeight, frame.scaleY * frame.scanHeight / 100);
}

Text formatOf(const FrameSettings& frame, const PreferencesRecord& preferences, const ReportFacts& facts) {
  if (frame.colorMode != FrameColorMode::color) return isLineArt(frame) ? Text::modeLineArt : Text::modeGrey;
  if (preferences.CMS_Internal_to_Output == OutputColor::lab) return Text::modeLab;
  return facts.outputIsRgb ? Text::modeRgb : Text::modeCmyk;
}

void writeSharpening(ReportLines& report, const FrameSettings& frame) {
  using enum EblFilterMode;
  constexpr std::array sharpeningModes = {
      unsharpMask,      descreenAndUnsharpMask, tolxAndUnsharpMask, autoSharpen,      autoSharpenLess,
      autoSharpenLess2, autoSharpenLess3,       autoSharpenMore,    autoSharpenMore2, autoSharpenMore3};
  if (std::ranges::count(sharpeningModes, frame.filterMode) == 0)
    return report.flag(Text::reportUsmSharpen, false);
  report.number(Text::reportUsmStrength, frame.usmStrength);
  report.number(Text::reportUsmThreshold, frame.usmThreshold);
  report.number(Text::reportUsmOversharpen, frame.usmOversharpen);
  report.number(Text::reportUsmLimit, frame.usmSharpenUpTo);
  report.number(Text::reportUsmLightEdge, frame.usmLightEdge);
  report.number(Text::reportUsmDarkEdge, frame.usmDarkEdge);
  constexpr std::array sizes = {"3x3", "5x5", "7x7"};
  report.text(Text::reportUsmMatrix,
              frame.usmRadiusClass < sizes.size() ? sizes[frame.usmRadiusClass] : "???");
  report.flag(Text::reportUsmSoftShadows, frame.usmSoftShadows);
}

void writeDescreening(ReportLines& report, const FrameSettings& frame) {
  if (frame.filterMode != EblFilterMode::descreen &&
      frame.filterMode != EblFilterMode::descreenAndUnsharpMask)
    return report.flag(Text::reportDescreening, false);
  report.plain(Text::reportDescreening, ReportLines::padded(ReportLines::yesOrNo(true)) + " (" +
                                            stringText(Text::reportInputScreen) + ": " +
                                            std::to_string(frame.inputScreen) + ")");
}

void writeOrientation(ReportLines& report, const FrameSettings& frame) {
  report.flag(Text::reportMirrorHorizontally, frame.flipX);
  report.flag(Text::reportMirrorVertically, frame.flipY);
  report.plain(Text::reportRotation, ReportLines::padded(ReportLines::yesOrNo(frame.quarterTurns != 0)) +
                                         " (" + std::to_string(90 * frame.quarterTurns) + "°)");
}

/// The values are stored column by column.
void writeGrid(ReportLines& report, std::span<const std::int16_t> values) {
  constexpr std::size_t rows = 6, behindColon = 3;
  std::string text(behindColon, ' ');
  for (std::size_t row = 0; row < rows; ++row) {
    if (row > 0)
      text.append(ReportLines::lineEnd)
          .append(ReportLines::indent + ReportLines::labelWidth + 2 + behindColon, ' ');
    for (std::size_t index = row; index < values.size(); index += rows)
      text += " " + padded(values[index], 4);
  }
  report.plain(Text::reportSelectiveCorrection, text);
}

void writeSelectiveCorrection(ReportLines& report, const FrameSettings& frame) {
  constexpr SelectiveKind withoutGrid{3};
  if (frame.selectiveKind == withoutGrid) report.text(Text::reportSelectiveCorrection, "---");
  if (frame.selectiveKind == SelectiveKind::sixSectors) writeGrid(report, frame.cm6Gains);
  if (frame.selectiveKind == SelectiveKind::twelveSectors) writeGrid(report, frame.cm12Values);
}

void writePoints(ReportLines& report, Text heading, const FrameSettings& frame, const auto& outputsOf) {
  constexpr std::array names = {Text::greyLetters, Text::redLetter, Text::greenLetter, Text::blueLetter};
  report.plain(heading,
               columns([&](int channel) { return ReportLines::padded(stringText(names[channel])); }));
  for (int point = 0; const int percent : {0, 12, 25, 50, 75, 87, 100}) {
    const auto inScale = [&](int top) {
      return columns([&](int channel) {
        return pair(frame.toneBlocks[channel].inputLevels[point] * top / 255,
                    outputsOf(channel)[point] * top / 255);
      });
    };
    report.plain(std::to_string(percent) + " % (X/Y)", inScale(255) + "  (" + inScale(100) + "  )");
    ++point;
  }
}

void writeCurveReport(ReportLines& report, const FrameSettings& frame) {
  const auto& blocks = frame.toneBlocks;
  report.number(Text::reportCurveVersion, blocks[0].version);
  writePoints(report, Text::reportCurvePoints, frame,
              [&](int channel) { return blocks[channel].outputLevels; });
  const auto range = [&](Text label, auto first, auto second) {
    report.plain(label,
                 columns([&](int channel) { return pair(blocks[channel].*first, blocks[channel].*second); }));
  };
  range(Text::reportRangeCompression, &Block::compressionMin, &Block::compressionMax);
  range(Text::reportHighlightShadow, &Block::highlight, &Block::shadow);
  range(Text::reportMinMax, &Block::outputMin, &Block::outputMax);
  const auto slider = [&](Text label, auto field) {
    report.plain(label, columns([&](int channel) { return padded(blocks[channel].*field); }));
  };
  slider(Text::reportShadows, &Block::shadows);
  slider(Text::reportMidtones, &Block::midtones);
  slider(Text::reportHighlights, &Block::highlights);
  slider(Text::reportContrast, &Block::contrast);
  slider(Text::reportBrightness, &Block::brightness);
  report.plain(Text::reportLogarithmicMidtones, columns([&](int channel) {
                 return ReportLines::padded(ReportLines::yesOrNo(blocks[channel].midtoneMode != 0));
               }));
}

void writeFixpoints(ReportLines& report, const FrameSettings& frame, const ToneConditions& conditions) {
  std::array<std::vector<std::uint8_t>, 4> tables;
  for (int channel = 0; auto& table : tables)
    table = buildGradationTableNoFixpoints(channel++, frame, conditions);
  for (std::size_t k = 0; k < frame.fixpointPositions.size(); ++k) {
    const auto levels = [&](int channel) { return frame.toneBlocks[channel].fixpointLevels[k]; };
    report.plain(Text::reportGreyBalanceSource,
                 columns([&](int channel) { return padded(levels(channel).input); }));
    report.plain(Text::reportGreyBalanceTarget, columns([&](int channel) {
                   return padded(tables[channel][std::clamp<int>(levels(channel).output, 0, 255)]);
                 }));
  }
}

std::string fieldText(std::span<const char> field) {
  return textFromBytes({field.begin(), std::ranges::find(field, '\0')});
}

}  // namespace

std::string writeFrameReport(const FrameSettings& frame, int number, const PreferencesRecord& preferences,
                             const ReportFacts& facts, const ToneConditions& conditions) {
  ReportLines report;
  report.line();
  report.title(stringText(Text::reportFrame) + " (" + std::to_string(number) + ")");
  report.number(Text::reportVersion, frame.version);
  writeSize(report, frame);
  report.number(Text::reportBitDepth, frame.bitDepth);
  report.plain(Text::reportMaskName, fieldText(frame.maskName));
  report.plain(Text::reportFrameName, frame.hasName ? fieldText(frame.name) : "");
  report.text(Text::reportOutputFormat, stringText(formatOf(frame, preferences, facts)));
  writeSharpening(report, frame);
  writeDescreening(report, frame);
  writeOrientation(report, frame);
  report.flag(Text::reportInvert, frame.invert);
  report.flag(Text::reportConstantPixels, frame.keepPixelCount);
  writeSelectiveCorrection(report, frame);
  writeCurveReport(report, frame);
  report.line();
  writeFixpoints(report, frame, conditions);
  report.plain(Text::reportGlobalCorrection, "");
  writePoints(report, Text::reportGlobalPoints, frame,
              [&](int channel) { return frame.curveBaseOutputs[channel]; });
  return report.text();
}
