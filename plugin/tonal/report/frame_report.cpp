/*
 * Writes the report on one frame as labelled lines of text. writeFrameReport creates one
 * ReportLines object and hands it to the section writers, whose call order is the order of the
 * lines; its text is returned at the end. Labels and most words are numbers in the string table.
 * Values that exist for each channel pass through `columns`, which gives tables of red, green,
 * blue and master the same order throughout.
 */
#include <algorithm>
#include <span>

#include "platform/string_table.h"
#include "platform/text.h"
#include "tonal/report/report_lines.h"
#include "tonal/report/statistics_report.h"

namespace {

// clang-format off
enum Label {
  // The names without a number count on from the one before, so a name put in between moves all
  // later labels to other texts. `bitDepth` is 1531, and `maskName` starts again at 1533.
  frameTitle = 1520, version, screenRuling, qualityFactor, resolution, scanLeft, scanTop, scanWidth, scanHeight,
  scaleX, scaleY, bitDepth,
  maskName = 1533, frameName, outputFormat, strength, threshold, sharpenUpTo, lightEdge, darkEdge, matrix,
  softShadows, sharpening, descreening, inputScreen, flipX, flipY, turn, invert, keepPixelCount,
  selectiveCorrection, curveVersion, curvePoints, compression, inputRange, outputRange, shadows, midtones,
  highlights, contrast, brightness, logarithmicMidtones, fixpointSource, fixpointTarget, globalCorrection,
  globalPoints, oversharpen,
};
enum Word { red = 3000, green, blue, master = 3016, lineArt = 16100, grey, rgb, cmyk, lab };
// clang-format on

using Block = ChannelCurveBlock;

std::string padded(int number, int width = ReportLines::valueWidth) {
  return ReportLines::padded(std::to_string(number), width);
}

// Three-digit levels fill eight characters, which keeps the columns below each other.
std::string pair(int first, int second) {
  return padded(first, 4) + "/" + padded(second, 3);
}

/// The cells of red, green, blue and the master.
std::string columns(const auto& cellOf) {
  // Block 0 is the master, yet it is printed last.
  return cellOf(1) + cellOf(2) + cellOf(3) + cellOf(0);
}

void writeSize(ReportLines& report, const FrameSettings& frame) {
  report.number(screenRuling, frame.screenRuling);
  report.real(qualityFactor, frame.qualityFactor);
  report.number(resolution, frame.resolution);
  report.real(scanLeft, frame.scanLeft);
  report.real(scanTop, frame.scanTop);
  report.real(scanWidth, frame.scanWidth);
  report.real(scanHeight, frame.scanHeight);
  report.real(scaleX, frame.scaleX);
  report.real(scaleY, frame.scaleY);
  // The same two labels appear a second time, now with the size after scaling. The scales are
  // percentages: a width of 10 at 50 gives 5.
  report.real(scanWidth, frame.scaleX * frame.scanWidth / 100);
  report.real(scanHeight, frame.scaleY * frame.scanHeight / 100);
}

Word formatOf(const FrameSettings& frame, const PreferencesRecord& preferences, const ReportFacts& facts) {
  // The frame's own mode decides first; the output preference matters only in a colour frame,
  // where Lab goes before the choice between RGB and CMYK.
  if (frame.colorMode != FrameColorMode::color) return isLineArt(frame) ? lineArt : grey;
  if (preferences.CMS_Internal_to_Output == OutputColor::lab) return lab;
  return facts.outputIsRgb ? rgb : cmyk;
}

void writeSharpening(ReportLines& report, const FrameSettings& frame) {
  using enum EblFilterMode;
  constexpr std::array sharpeningModes = {
      unsharpMask,      descreenAndUnsharpMask, tolxAndUnsharpMask, autoSharpen,      autoSharpenLess,
      autoSharpenLess2, autoSharpenLess3,       autoSharpenMore,    autoSharpenMore2, autoSharpenMore3};
  // Any other filter mode gets a single line that says no, and none of the unsharp mask values,
  // which would have no effect on it.
  if (std::ranges::count(sharpeningModes, frame.filterMode) == 0) return report.flag(sharpening, false);
  report.number(strength, frame.usmStrength);
  report.number(threshold, frame.usmThreshold);
  report.number(oversharpen, frame.usmOversharpen);
  report.number(sharpenUpTo, frame.usmSharpenUpTo);
  report.number(lightEdge, frame.usmLightEdge);
  report.number(darkEdge, frame.usmDarkEdge);
  constexpr std::array sizes = {"3x3", "5x5", "7x7"};
  // The class is an index into `sizes`; a number beyond the three known ones is shown as question
  // marks instead of being read.
  report.text(matrix, frame.usmRadiusClass < sizes.size() ? sizes[frame.usmRadiusClass] : "???");
  report.flag(softShadows, frame.usmSoftShadows);
}

void writeDescreening(ReportLines& report, const FrameSettings& frame) {
  // The combined mode counts here and in writeSharpening, so such a frame has both sections
  // filled.
  if (frame.filterMode != EblFilterMode::descreen &&
      frame.filterMode != EblFilterMode::descreenAndUnsharpMask)
    return report.flag(descreening, false);
  report.plain(descreening, ReportLines::padded(ReportLines::yesOrNo(true)) + " (" + stringText(inputScreen) +
                                ": " + std::to_string(frame.inputScreen) + ")");
}

void writeOrientation(ReportLines& report, const FrameSettings& frame) {
  report.flag(flipX, frame.flipX);
  report.flag(flipY, frame.flipY);
  // One quarter turn is 90 degrees, so 3 is shown as yes with 270°.
  report.plain(turn, ReportLines::padded(ReportLines::yesOrNo(frame.quarterTurns != 0)) + " (" +
                         std::to_string(90 * frame.quarterTurns) + "°)");
}

/// The values are stored column by column.
void writeGrid(ReportLines& report, std::span<const std::int16_t> values) {
  constexpr std::size_t rows = 6, behindColon = 3;
  // The grid is handed over as one value. Its first row follows the label, and each later row
  // brings its own line end and enough blanks to stand under the first.
  std::string text(behindColon, ' ');
  for (std::size_t row = 0; row < rows; ++row) {
    if (row > 0)
      text.append(ReportLines::lineEnd)
          .append(ReportLines::indent + ReportLines::labelWidth + 2 + behindColon, ' ');
    // Six values make a column, so a row takes every sixth one: row 0 reads the indices 0, 6, 12
    // and so on, row 1 reads 1, 7, 13.
    for (std::size_t index = row; index < values.size(); index += rows)
      text += " " + padded(values[index], 4);
  }
  report.plain(selectiveCorrection, text);
}

void writeSelectiveCorrection(ReportLines& report, const FrameSettings& frame) {
  // Kind 3 gets dashes in place of numbers. A kind that matches none of the three tests leaves no
  // line at all.
  constexpr SelectiveKind withoutGrid{3};
  if (frame.selectiveKind == withoutGrid) report.text(selectiveCorrection, "---");
  if (frame.selectiveKind == SelectiveKind::sixSectors) writeGrid(report, frame.cm6Gains);
  if (frame.selectiveKind == SelectiveKind::twelveSectors) writeGrid(report, frame.cm12Values);
}

void writePoints(ReportLines& report, Label heading, const FrameSettings& frame, const auto& outputsOf) {
  // In the order of the blocks, master first. `columns` rearranges the headings just as it does
  // the numbers below them.
  constexpr std::array names = {master, red, green, blue};
  report.plain(heading,
               columns([&](int channel) { return ReportLines::padded(stringText(names[channel])); }));
  // `point` counts along with the percentages, which only label the lines: the seven of them stand
  // for the indices 0 to 6 of the level arrays.
  for (int point = 0; const int percent : {0, 12, 25, 50, 75, 87, 100}) {
    const auto inScale = [&](int top) {
      return columns([&](int channel) {
        // A `top` of 255 leaves the levels as they are, and 100 turns them into percent with the
        // fraction cut off: 128 becomes 12800 / 255 = 50.
        return pair(frame.toneBlocks[channel].inputLevels[point] * top / 255,
                    outputsOf(channel)[point] * top / 255);
      });
    };
    // Each line has the four pairs twice, first as levels and then, in brackets, as percent.
    report.plain(std::to_string(percent) + " % (X/Y)", inScale(255) + "  (" + inScale(100) + "  )");
    ++point;
  }
}

void writeCurveReport(ReportLines& report, const FrameSettings& frame) {
  const auto& blocks = frame.toneBlocks;
  // The version of the master block stands for all four.
  report.number(curveVersion, blocks[0].version);
  writePoints(report, curvePoints, frame, [&](int channel) { return blocks[channel].outputLevels; });
  // Pointers to members choose the fields, so one lambda serves each pair of limits and another,
  // below, each single value.
  const auto range = [&](Label label, auto first, auto second) {
    report.plain(label,
                 columns([&](int channel) { return pair(blocks[channel].*first, blocks[channel].*second); }));
  };
  range(compression, &Block::compressionMin, &Block::compressionMax);
  // Here the upper limit comes first, unlike in the two other ranges.
  range(inputRange, &Block::highlight, &Block::shadow);
  range(outputRange, &Block::outputMin, &Block::outputMax);
  const auto slider = [&](Label label, auto field) {
    report.plain(label, columns([&](int channel) { return padded(blocks[channel].*field); }));
  };
  slider(shadows, &Block::shadows);
  slider(midtones, &Block::midtones);
  slider(highlights, &Block::highlights);
  slider(contrast, &Block::contrast);
  slider(brightness, &Block::brightness);
  report.plain(logarithmicMidtones, columns([&](int channel) {
                 return ReportLines::padded(ReportLines::yesOrNo(blocks[channel].midtoneMode != 0));
               }));
}

void writeFixpoints(ReportLines& report, const FrameSettings& frame, const ToneConditions& conditions) {
  std::array<std::vector<std::uint8_t>, 4> tables;
  // The tables are built once, before the loop over the points. They leave out the fixpoints,
  // whose targets are stored as levels in front of these curves.
  for (int channel = 0; auto& table : tables)
    table = buildGradationTableNoFixpoints(channel++, frame, conditions);
  for (std::size_t k = 0; k < frame.fixpointPositions.size(); ++k) {
    const auto levels = [&](int channel) { return frame.toneBlocks[channel].fixpointLevels[k]; };
    report.plain(fixpointSource, columns([&](int channel) { return padded(levels(channel).input); }));
    // The source is printed as stored, but the target goes through its channel's table: a stored
    // 110 that the table raises to 120 is shown as 120. The clamp keeps the index between 0 and
    // 255.
    report.plain(fixpointTarget, columns([&](int channel) {
                   return padded(tables[channel][std::clamp<int>(levels(channel).output, 0, 255)]);
                 }));
  }
}

std::string fieldText(std::span<const char> field) {
  // The text ends at the first zero, or at the end of the field if it is filled completely, so a
  // full field needs no terminator.
  return textFromBytes({field.begin(), std::ranges::find(field, '\0')});
}

}  // namespace

std::string writeFrameReport(const FrameSettings& frame, int number, const PreferencesRecord& preferences,
                             const ReportFacts& facts, const ToneConditions& conditions) {
  ReportLines report;
  report.line();
  report.title(stringText(frameTitle) + " (" + std::to_string(number) + ")");
  report.number(version, frame.version);
  writeSize(report, frame);
  report.number(bitDepth, frame.bitDepth);
  report.plain(maskName, fieldText(frame.maskName));
  // The name field is read only if the frame says that it has a name; otherwise the line stays
  // empty.
  report.plain(frameName, frame.hasName ? fieldText(frame.name) : "");
  report.text(outputFormat, stringText(formatOf(frame, preferences, facts)));
  writeSharpening(report, frame);
  writeDescreening(report, frame);
  writeOrientation(report, frame);
  report.flag(invert, frame.invert);
  report.flag(keepPixelCount, frame.keepPixelCount);
  writeSelectiveCorrection(report, frame);
  writeCurveReport(report, frame);
  report.line();
  writeFixpoints(report, frame, conditions);
  report.plain(globalCorrection, "");
  // The same inputs as in the curve points above, but paired with the base outputs that the frame
  // keeps outside its tone blocks.
  writePoints(report, globalPoints, frame, [&](int channel) { return frame.curveBaseOutputs[channel]; });
  return report.text();
}
