/*
 * Builds the text that stands before the picture data in composite EPS files, DCS plates and DCS
 * masters, as strings and without touching a file. Comments on size, title and colours come first,
 * then the image description with resources and profile as hex comment lines, and PostScript
 * procedures where a picture or a plate follows. A DCS master puts the references to its plates
 * between the comments and these blocks. File names pass through `commentText` before they enter a
 * comment.
 */
#include "imagefiles/eps/eps_headers.h"

#include <algorithm>

#include "imagefiles/eps/postscript.h"
#include "imagefiles/output/output_tags.h"
#include "platform/text.h"

namespace {

constexpr std::string_view allInks = " Cyan Magenta Yellow Black";
constexpr std::string_view endOfComments =
    "%%EndComments\n%%BeginProlog\n%%EndProlog\n%%BeginSetup\n%%EndSetup\n";

// 42 with length 5 and filler '0' gives 00042. A number with more digits than `length` is kept
// whole, so the width is fixed only while the numbers fit.
std::string padded(std::int64_t number, std::size_t length, char filler) {
  const std::string digits = std::to_string(number);
  return std::string(length - std::min(length, digits.size()), filler) + digits;
}

std::string firstComments(const RowFormat& format, const std::string& title) {
  // PostScript measures in points, 72 to the inch: 2400 pixels at 300 per inch are 576 points.
  const double width = format.width * 72.0 / format.xResolution,
               height = format.height * 72.0 / format.yResolution;
  // At least one point, so that a tiny picture doesn't round to an empty box: 2 pixels at 300 per
  // inch are 0.48 points and become 1.
  const auto whole = [](double length) { return formatFixedPoint(std::max(length, 1.0), 0); };
  std::string text = "%!PS-Adobe-3.0 EPSF-3.0\n";
  text += "%%Creator: " + softwareName() + "\n";
  text += "%%Title: " + title + "\n";
  text += "%%CreationDate: " + formatLocalTime("%d.%m.%Y  %H:%M") + "\n";
  text += "%%BoundingBox: 0 0 " + whole(width) + " " + whole(height) + "\n";
  text += "%%HiResBoundingBox: 0.0000 0.0000 " + formatFixedPoint(width, 4) + " " +
          formatFixedPoint(height, 4) + "\n";
  return text + "%%SuppressDotGainCompensation\n";
}

/// Tells image editors how to read the data without running the program.
std::string imageDataLine(const RowFormat& format, PixelColor color, int extraPlanes) {
  constexpr int labMode = 2;
  // The mode equals the number of channels except for Lab, which would otherwise pass for RGB with
  // its three channels.
  const int mode = color == PixelColor::lab ? labMode : RowFormat{.color = color}.channels();
  const std::string columns = std::to_string(format.width);
  return "%ImageData: " + columns + " " + std::to_string(format.height) + " 8 " + std::to_string(mode) + " " +
         std::to_string(extraPlanes) + " " + columns + " 1 \"beginimage\"";
}

std::string hexLines(std::span<const std::byte> bytes) {
  constexpr std::size_t bytesInLine = 32;
  constexpr std::string_view digits = "0123456789ABCDEF";
  std::string text;
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    const auto value = std::to_integer<std::size_t>(bytes[i]);
    // Every line starts as a comment, so that an interpreter skips the data. 33 bytes give one
    // line of 64 digits and one of 2; no bytes give no text at all.
    if (i % bytesInLine == 0) text += "% ";
    text += {digits[value / 16], digits[value % 16]};
    if ((i + 1) % bytesInLine == 0 || i + 1 == bytes.size()) text += "\r\n";
  }
  return text;
}

/// What stands behind the comments of a main file.
std::string pictureBlocks(const EpsDescription& description) {
  std::string text(endOfComments);
  text += imageDataLine(description.format, description.format.color, 1) + "\r\n";
  // The number counts the bytes of the resources, not their hex digits.
  text += "%BeginPhotoshop: " + padded(std::ssize(description.imageResources), 8, ' ') + "\r\n" +
          hexLines(description.imageResources) + "%EndPhotoshop\r\n\r\n";
  if (!description.profile.empty()) {
    text += "%%BeginICCProfile: (Photoshop Profile) -1 Hex\r\n" + hexLines(description.profile) +
            "%%EndICCProfile\r\n";
  }
  return text + "\r\n";
}

std::string mainComments(const EpsDescription& description) {
  return firstComments(description.format, commentText(description.fileName)) + "%%DocumentProcessColors: " +
         std::string(description.format.color == PixelColor::cmyk ? allInks : "") + "\n";
}

std::string masterComments(const EpsDescription& description) {
  return mainComments(description) + "%%DocumentCustomColors: \n%%DocumentData: Binary\n";
}

// Ends in a bare carriage return; the callers add one line feed after the last line of the group.
std::string plateFileLine(std::size_t plate, const std::string& place) {
  return "%%PlateFile: (" + std::string(plateNames[plate]) + ") EPS " + place + "\r";
}

/// Its length doesn't depend on the numbers.
std::string platePositions(std::int64_t position, const std::array<std::int64_t, 4>& sizes) {
  std::string lines;
  // With position 6000 and sizes 100, 200, 300 and 400 the plates stand at 6000, 6100, 6300 and
  // 6600.
  for (std::size_t plate = 0; plate < sizes.size(); position += sizes[plate++])
    lines += plateFileLine(plate, "#" + padded(position, 11, '0') + " " + padded(sizes[plate], 12, '0'));
  return lines + "\n";
}

}  // namespace

std::string commentText(std::string name) {
  // The test takes unsigned characters, since bytes from 0x80 up could be negative as plain char
  // and would count as control characters. scan(1).eps becomes scan_1_.eps, with the length
  // unchanged.
  const auto isUnsafe = [](unsigned char c) { return c < ' ' || c == 0x7F || c == '(' || c == ')'; };
  std::ranges::replace_if(name, isUnsafe, '_');
  return name;
}

std::string buildEpsfHeader(const EpsDescription& description) {
  return mainComments(description) + pictureBlocks(description) + compositeProcedures(description.format);
}

std::string buildPlateHeader(const RowFormat& format, const std::string& fileName, std::string_view plate) {
  // Only the file name is cleaned; the brackets around the plate's name are meant to stay.
  const std::string title = commentText(fileName) + (plate.empty() ? "" : " (" + std::string(plate) + ")");
  return firstComments(format, title).append(endOfComments) + imageDataLine(format, PixelColor::grey, 0) +
         "\n" + plateProcedures(format);
}

std::string buildSingleFileDcsMaster(const EpsDescription& description, std::int64_t position,
                                     const std::array<std::int64_t, 4>& plateSizes) {
  const std::string before = masterComments(description);
  const std::string behind = pictureBlocks(description) + "/dcsNoMasterIgnore pop\n";
  // The plates begin behind the master, but the master's length includes the lines that name their
  // positions. Lines built for position 0 are as long as the final ones, so they serve to measure.
  // A master of 5000 bytes at position 1000 puts the first plate at 6000.
  const std::int64_t length =
      std::ssize(before) + std::ssize(platePositions(0, plateSizes)) + std::ssize(behind);
  return before + platePositions(position + length, plateSizes) + behind;
}

std::string buildMultiFileDcsMaster(const EpsDescription& description,
                                    const std::array<std::string, 4>& plateFileNames) {
  std::string plateFiles, olderForm;
  // Each plate is named in two forms, first all the PlateFile lines and then the older comments
  // with the ink in the keyword. The names must come in the order of `plateNames`.
  for (std::size_t plate = 0; plate < plateNames.size(); ++plate) {
    const std::string name = commentText(plateFileNames[plate]);
    plateFiles += plateFileLine(plate, "Local " + name);
    olderForm += "%%" + std::string(plateNames[plate]) + "Plate: " + name + "\r";
  }
  return masterComments(description) + plateFiles + olderForm + "\n" + pictureBlocks(description);
}
