#include "imagefiles/output/save_rules.h"

#include <algorithm>

#include "imagefiles/pdf/pdf_writer.h"

namespace {

enum Refusal {
  noLineArtInJpeg = 1631,
  dcsIsForCmyk = 1632,
  epsfIsFor8Bits = 1633,
  jpeg2000IsForGreyAndRgb = 1635,
  pdfIsFor8BitRgb = 1646,
  noSuchColorsInJpeg = 71005,
  noPdfLibrary = 71006,
  infraredIsForTiff = 71007,
  unknownType = 71008,
};

std::optional<int> unless(bool isAllowed, Refusal refusal) {
  return isAllowed ? std::nullopt : std::optional<int>(refusal);
}

PixelColor deliveredColor(const FrameSettings& frame, const PreferencesRecord& preferences,
                          bool isOutputRgb) {
  if (isLineArt(frame)) return PixelColor::lineArt;
  if (frame.colorMode != FrameColorMode::color) return PixelColor::grey;
  if (frame.rawOutput && frame.bitDepth == 16) return PixelColor::rgb;
  if (preferences.CMS_Internal_to_Output == OutputColor::lab) return PixelColor::lab;
  return isOutputRgb ? PixelColor::rgb : PixelColor::cmyk;
}

}  // namespace

std::optional<int> checkOutputType(EblSaveType type, PixelColor color, int sampleBits) {
  const bool isGreyOrRgb = color == PixelColor::grey || color == PixelColor::rgb;
  const bool has8Bits = sampleBits == 8 && color != PixelColor::lineArt;
  switch (type) {
    case EblSaveType::tiff:
      return std::nullopt;
    case EblSaveType::dcs:
      return unless(color == PixelColor::cmyk && has8Bits, dcsIsForCmyk);
    case EblSaveType::epsf:
      return unless(has8Bits, epsfIsFor8Bits);
    case EblSaveType::jpeg:
      if (color == PixelColor::lineArt) return noLineArtInJpeg;
      return unless(isGreyOrRgb || (color == PixelColor::cmyk && has8Bits), noSuchColorsInJpeg);
    case EblSaveType::jpeg2000:
      return unless(isGreyOrRgb, jpeg2000IsForGreyAndRgb);
    case EblSaveType::pdf:
      if (!isPdfExportAvailable()) return noPdfLibrary;
      return unless(isGreyOrRgb && has8Bits, pdfIsFor8BitRgb);
  }
  return unknownType;
}

std::optional<int> checkOutputTypeForFrame(EblSaveType type, const FrameSettings& frame,
                                           const PreferencesRecord& preferences, bool isOutputRgb) {
  if (frame.keepInfrared && type != EblSaveType::tiff) return infraredIsForTiff;
  return checkOutputType(type, deliveredColor(frame, preferences, isOutputRgb), frame.bitDepth);
}

std::vector<EblSaveType> availableSaveTypes() {
  using enum EblSaveType;
  std::vector types = {tiff, jpeg, pdf, jpeg2000, dcs, epsf};
  if (!isPdfExportAvailable()) std::erase(types, pdf);
  return types;
}

std::vector<EblSaveType> allowedSaveTypes(const FrameList& frames, const PreferencesRecord& preferences,
                                          bool isOutputRgb) {
  std::vector<EblSaveType> types = availableSaveTypes();
  for (const FrameSettings& frame : frames) {
    std::erase_if(types, [&](EblSaveType type) {
      return checkOutputTypeForFrame(type, frame, preferences, isOutputRgb).has_value();
    });
    if (!preferences.SaveFile_Batch) break;
  }
  return types;
}
