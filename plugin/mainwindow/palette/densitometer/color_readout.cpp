/*
 * Turns colours of the working space into the whole numbers that a readout shows. A reading first
 * goes through asDelivered, which makes it grey where the frame or the chosen space asks for that,
 * and then through read, which picks the conversion. The grey levels, the Lab tables and the
 * separation are costly, so they are made on first use and kept in the reader. A failure to make
 * the grey levels or the separation is kept too, and the numbers then come from a simpler source.
 */
#include "mainwindow/palette/densitometer/color_readout.h"

#include <algorithm>
#include <cmath>

#include "colormanagement/transforms/color_transform_set.h"
#include "imaging/sample_depth.h"
#include "platform/outcome.h"
#include "platform/string_table.h"
#include "session/host_colors.h"

namespace {

// Rounds down, so that only 255 gives 100: 254 * 100 / 255 is 99.
int percentOf(int level) {
  return level * 100 / 255;
}

ColorReadout readHostInks(const HostFacts& host, RgbColor color) {
  const HostInks reading = hostRgbToCmyk(host, color);
  ColorReadout readout;
  int sum = 0;
  // The sum adds the percentages already rounded down, so it agrees with the numbers shown beside
  // it.
  for (const int ink : reading.inks) sum += readout.values.emplace_back(percentOf(ink));
  readout.values.push_back(sum);
  if (reading.isOutOfGamut) readout.printedInstead = hostCmykToRgb(host, reading.inks);
  return readout;
}

}  // namespace

std::string readoutSpaceName(ReadoutSpace space) {
  return stringText(textAfter(Text::spaceRgb, int(space)));
}

std::vector<std::string> readoutLabels(ReadoutSpace space) {
  // The order must be that of ReadoutSpace, whose value is the index, and the number of labels
  // must equal the number of values that read returns for the space.
  const std::vector<std::string> labels[] = {{"R", "G", "B"}, {"C", "M", "Y", "K", "Σ"}, {"L", "a", "b"},
                                             {"C", "M", "Y"}, {"H", "S", "L"},           {"K"},
                                             {"L", "C", "H"}};
  return labels[int(space)];
}

ColorReader::ColorReader(const ColorSettings& colors, const WorkingSpace& space, const HostFacts& host)
    : colors_(colors), space_(space), host_(host) {}

ColorReading ColorReader::asDelivered(const ColorReading& reading, const FrameSettings& frame,
                                      ReadoutSpace space) {
  // A colour frame keeps its colours unless grey is asked for. Another frame is shown as grey, and
  // in the grey space also as the level its file will hold.
  const ColorReading grey{asGrey(reading.before), asGrey(reading.after)};
  if (isColorFrame(frame)) return space == ReadoutSpace::grey ? grey : reading;
  if (space != ReadoutSpace::grey) return grey;
  return {levelInFile(grey.before), levelInFile(grey.after)};
}

/// What a neutral colour of the working space is in a grey file.
RgbColor ColorReader::levelInFile(RgbColor neutral) {
  if (!greyLevels_) {
    // Filled with an empty list before the attempt, so that a failure isn't tried again with each
    // colour; the neutral colour then passes unchanged.
    greyLevels_.emplace();
    // Whoever delivers with a profile that can't be used is told so there.
    (void)attempt([this] { greyLevels_ = greyLevelsOf(CblIcmProfile(colors_.workingProfile), colors_); });
  }
  if (greyLevels_->empty()) return neutral;
  // Times 257 spreads 8 bits over 16: 128 becomes 32896 and 255 becomes 65535, so the table needs
  // 65536 entries.
  const auto level = toDepth<std::uint8_t>((*greyLevels_)[std::size_t(neutral.red * 257)]);
  return {level, level, level};
}

ColorReadout ColorReader::read(RgbColor color, ReadoutSpace space) {
  switch (space) {
    case ReadoutSpace::cmyk:
      return readInks(color);
    case ReadoutSpace::lab:
      return {readLab(color)};
    case ReadoutSpace::cmy:
      return {{percentOf(255 - color.red), percentOf(255 - color.green), percentOf(255 - color.blue)}};
    case ReadoutSpace::hsl: {
      const auto [hue, saturation, lightness] = hostHueScale(host_, color);
      return {{hue, saturation, lightness}};
    }
    case ReadoutSpace::grey:
      // Counts ink rather than light, and rounds to the nearest: level 128 gives 127 / 2.55 =
      // 49.8, shown as 50, and black gives 100.
      return {{int(std::lround((255 - asGrey(color).red) / 2.55))}};
    case ReadoutSpace::lch: {
      const std::vector<int> lab = readLab(color);
      const auto [chroma, hue] = labToChromaHue(lab[1], lab[2]);
      return {{lab[0], chroma, hue}};
    }
    case ReadoutSpace::rgb:
      break;
  }
  return {{color.red, color.green, color.blue}};
}

std::vector<int> ColorReader::readLab(RgbColor color) {
  if (!lab_) lab_ = std::make_unique<LabTables>(space_);
  std::vector<int> values;
  for (const double value : lab_->rgbToLab({color.red / 255.0, color.green / 255.0, color.blue / 255.0})) {
    values.push_back(int(std::lround(value)));
  }
  return values;
}

/// Another program that gets our RGB will separate it itself, so its numbers are those that count.
ColorReadout ColorReader::readInks(RgbColor color) {
  // The outer optional tells whether loading was tried, the inner pointer whether there is a
  // separation. With neither a CMYK output nor a standalone host, and with colour services at
  // hand, the pointer stays null and the host's numbers are used.
  if (!separation_) {
    separation_.emplace();
    if (isOutputCmyk(colors_) || host_.isStandaloneHost() || !host_.colorServices) {
      // Whoever delivers or proofs with a separation that is missing is told so there.
      (void)attempt([this] { *separation_ = loadSeparation(colors_, space_); });
    }
  }
  if (!*separation_) return readHostInks(host_, color);
  const InkReading inks = (*separation_)->readInks({color.red, color.green, color.blue});
  ColorReadout readout{{inks.percent.begin(), inks.percent.end()}};
  readout.values.push_back(inks.sum());
  if (!inks.isPrintable) readout.printedInstead = RgbColor{inks.printed[0], inks.printed[1], inks.printed[2]};
  return readout;
}
