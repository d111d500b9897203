#include "imagefiles/output/save_rules.h"

#include <algorithm>

#include "imagefiles/pdf/pdf_writer.h"
#include "platform/string_table.h"

namespace {

std::optional<Text> unless(bool isAllowed, Text refusal) {
  return isAllowed ? std::nullopt : std::optional<Text>(refusal);
}

PixelColor deliveredColor(const FrameSettings& frame, OutputColor output, bool isOutputRgb) {
  if (isLineArt(frame)) return PixelColor::lineArt;
  if (frame.colorMode != FrameColorMode::color) return PixelColor::grey;
  if (frame.rawOutput && frame.bitDepth == 16) return PixelColor::rgb;
  if (output == OutputColor::lab) return PixelColor::lab;
  return isOutputRgb ? PixelColor::rgb : PixelColor::cmyk;
}

}  // namespace

std::optional<Text> checkOutputType(EblSaveType type, PixelColor color, int sampleBits) {
  const bool isGreyOrRgb = color == PixelColor::grey || color == PixelColor::rgb;
  const bool has8Bits = sampleBits == 8 && color != PixelColor::lineArt;
  switch (type) {
    case EblSaveType::tiff:
    case EblSaveType::raw:
    case EblSaveType::rawWithHeader:
      return std::nullopt;
    case EblSaveType::dcs:
      return unless(color == PixelColor::cmyk && has8Bits, Text::dcsIsForCmyk);
    case EblSaveType::epsf:
      return unless(has8Bits, Text::epsfIsFor8Bits);
    case EblSaveType::jpeg:
      if (color == PixelColor::lineArt) return Text::noLineArtInJpeg;
      return unless(isGreyOrRgb || (color == PixelColor::cmyk && has8Bits), Text::noSuchColorsInJpeg);
    case EblSaveType::jpeg2000:
      return unless(isGreyOrRgb, Text::jpeg2000IsForGreyAndRgb);
    case EblSaveType::pdf:
      if (!isPdfExportAvailable()) return Text::noPdfLibrary;
      return unless(isGreyOrRgb && has8Bits, Text::pdfIsFor8BitRgb);
  }
  return Text::unknownFileType;
}

std::optional<Text> checkOutputTypeForFrame(EblSaveType type, const FrameSettings& frame, OutputColor output,
                                            bool isOutputRgb) {
  if (frame.keepInfrared && type != EblSaveType::tiff) return Text::infraredIsForTiff;
  return checkOutputType(type, deliveredColor(frame, output, isOutputRgb), frame.bitDepth);
}

std::vector<EblSaveType> availableSaveTypes() {
  std::vector types = offeredSaveTypes();
  if (!isPdfExportAvailable()) std::erase(types, EblSaveType::pdf);
  return types;
}

std::vector<EblSaveType> allowedSaveTypes(const FrameList& frames, bool isBatch, OutputColor output,
                                          bool isOutputRgb) {
  std::vector<EblSaveType> types = availableSaveTypes();
  for (const FrameSettings& frame : frames) {
    std::erase_if(types, [&](EblSaveType type) {
      return checkOutputTypeForFrame(type, frame, output, isOutputRgb).has_value();
    });
    if (!isBatch) break;
  }
  return types;
}
