/*
 * Holds the fixed list of picture fields and answers questions about single ones. The fields of
 * four directories stand in tables of tag and label, which `copyExifFieldTable` joins into one
 * list. A field of the main directory has its own tag in `directory` and 0 in `tag`; the others
 * have there the tag that leads to their directory, and their own number in `tag`. The summary
 * check relies on this, while the short labels are found by label alone.
 */
#include "imagefiles/tags/exif_field_table.h"

#include <algorithm>
#include <span>

#include "imagefiles/tags/tag_numbers.h"
#include "platform/string_table.h"

namespace {

// The directory isn't in the row, since a whole table shares it; it is added when the list is
// built.
struct ExifRow {
  std::uint16_t tag;
  Text label;
};

// The order of the rows is the order of the fields in the list, so it needn't follow the numbers:
// 0x10D stands behind 0x132. These 16 rows get the places 0 to 15.
constexpr ExifRow mainDirectoryRows[] = {
    {0x100, Text::exifImageWidth},   {0x101, Text::exifImageHeight},    {0x102, Text::exifBitsPerSample},
    {0x103, Text::exifCompression},  {0x106, Text::exifPhotometric},    {0x10E, Text::exifImageDescription},
    {0x10F, Text::exifManufacturer}, {0x110, Text::exifModel},          {0x115, Text::exifSamplesPerPixel},
    {0x11A, Text::exifXResolution},  {0x11B, Text::exifYResolution},    {0x128, Text::exifResolutionUnit},
    {0x131, Text::exifSoftware},     {0x132, Text::exifFileChangeDate}, {0x10D, Text::exifDocumentName},
    {0x13B, Text::exifArtist},
};

// These 43 rows get the places 16 to 58. As stored choices count the fields, a row put in or taken
// out here would shift the meaning of all places behind it.
constexpr ExifRow exifDirectoryRows[] = {
    {0x829A, Text::exifExposureTime},
    {0x829D, Text::exifFNumber},
    {0x8822, Text::exifExposureProgram},
    {0x8824, Text::exifSpectralSensitivity},
    {0x8827, Text::exifIsoSpeed},
    {0x8828, Text::exifOecf},
    {0x9000, Text::exifVersion},
    {0x9003, Text::exifDateOriginal},
    {0x9004, Text::exifDateDigitized},
    {0x9101, Text::exifComponents},
    {0x9102, Text::exifCompressedBits},
    {0x9201, Text::exifShutterSpeedValue},
    {0x9202, Text::exifApertureValue},
    {0x9203, Text::exifBrightnessValue},
    {0x9204, Text::exifExposureBias},
    {0x9205, Text::exifMaxAperture},
    {0x9206, Text::exifSubjectDistance},
    {0x9207, Text::exifMeteringMode},
    {0x9208, Text::exifLightSource},
    {0x9209, Text::exifFlash},
    {0x920A, Text::exifFocalLength},
    {0x927C, Text::exifMakerNote},
    {0x9286, Text::exifUserComment},
    {0x9290, Text::exifSubSecTime},
    {0x9291, Text::exifSubSecTimeOriginal},
    {0x9292, Text::exifSubSecTimeDigitized},
    {0xA000, Text::exifFlashPixVersion},
    {0xA001, Text::exifColorSpace},
    {0xA002, Text::exifPixelWidth},
    {0xA003, Text::exifPixelHeight},
    {0xA004, Text::exifSoundFile},
    {0xA005, Text::exifInteroperability},
    {0xA20B, Text::exifFlashEnergy},
    {0xA20C, Text::exifSpatialFrequency},
    {0xA20E, Text::exifFocalPlaneXResolution},
    {0xA20F, Text::exifFocalPlaneYResolution},
    {0xA210, Text::exifFocalPlaneUnit},
    {0xA214, Text::exifSubjectLocation},
    {0xA215, Text::exifExposureIndex},
    {0xA217, Text::exifSensingMethod},
    {0xA300, Text::exifFileSource},
    {0xA301, Text::exifSceneType},
    {0xA302, Text::exifCfaPattern},
};

// GPS numbers start again at 0, so a number says nothing without its directory: 0x1 is the
// latitude reference here and gamma in the table below. The rows get the places 59 to 85.
constexpr ExifRow gpsDirectoryRows[] = {
    {0x0, Text::gpsVersion},
    {0x1, Text::gpsLatitudeRef},
    {0x2, Text::gpsLatitude},
    {0x3, Text::gpsLongitudeRef},
    {0x4, Text::gpsLongitude},
    {0x5, Text::gpsAltitudeRef},
    {0x6, Text::gpsAltitude},
    {0x7, Text::gpsTimeStamp},
    {0x8, Text::gpsSatellites},
    {0x9, Text::gpsStatus},
    {0xA, Text::gpsMeasureMode},
    {0xB, Text::gpsPrecision},
    {0xC, Text::gpsSpeedRef},
    {0xD, Text::gpsSpeed},
    {0xE, Text::gpsTrackRef},
    {0xF, Text::gpsTrack},
    {0x10, Text::gpsImageDirectionRef},
    {0x11, Text::gpsImageDirection},
    {0x12, Text::gpsMapDatum},
    {0x13, Text::gpsDestLatitudeRef},
    {0x14, Text::gpsDestLatitude},
    {0x15, Text::gpsDestLongitudeRef},
    {0x16, Text::gpsDestLongitude},
    {0x17, Text::gpsDestBearingRef},
    {0x18, Text::gpsDestBearing},
    {0x19, Text::gpsDestDistanceRef},
    {0x1A, Text::gpsDestDistance},
};

// Place 86 belongs to the entry for the directory itself, so these rows get 87 to 107. Some
// numbers occur in the main directory too: 0x100 is the image width there, but the two fields
// differ in `directory`.
constexpr ExifRow printImRows[] = {
    {0xFFFF, Text::pimVersion},        {0x1, Text::pimGamma},
    {0x2, Text::pimRgbClipping},       {0x3, Text::pimColorSpace},
    {0x7, Text::pimShadowPoint},       {0x8, Text::pimHighlightPoint},
    {0x9, Text::pimContrast},          {0xA, Text::pimBrightness},
    {0xB, Text::pimColorBalance},      {0xC, Text::pimSaturation},
    {0xD, Text::pimSharpness},         {0xE, Text::pimColorCorrection},
    {0x100, Text::pimApfLevel},        {0x101, Text::pimApfMode},
    {0x102, Text::pimApfContrast},     {0x103, Text::pimApfBrightness},
    {0x104, Text::pimApfColorBalance}, {0x105, Text::pimApfSaturation},
    {0x106, Text::pimApfSharpness},    {0x107, Text::pimApfColorCorrection},
    {0x110, Text::pimNoiseReduction},
};

// Pairs a label with its short form. A label that isn't on the left has no short form and stays as
// it is.
constexpr std::pair<Text, Text> shortExifLabels[] = {
    {Text::exifImageDescription, Text::exifShortDescription},
    {Text::exifExposureProgram, Text::exifShortProgram},
    {Text::exifIsoSpeed, Text::exifShortIso},
    {Text::exifDateOriginal, Text::exifShortDateOriginal},
    {Text::exifDateDigitized, Text::exifShortDateDigitized},
    {Text::exifShutterSpeedValue, Text::exifShortShutterSpeed},
    {Text::exifApertureValue, Text::exifShortAperture},
    {Text::exifBrightnessValue, Text::exifShortBrightness},
    {Text::exifManufacturer, Text::exifShortManufacturer},
    {Text::exifFileChangeDate, Text::exifShortDate},
};

// These are compared with `directory`, where main fields have their number, and the EXIF ones
// below with `tag`. The order doesn't matter, as they are only searched.
constexpr std::uint16_t mainSummaryTags[] = {0x100, 0x101, 0x10E, 0x10F, 0x110, 0x131, 0x132, 0x10D, 0x13B};
constexpr std::uint16_t exifSummaryTags[] = {0x829A, 0x829D, 0x8822, 0x8827, 0x9000, 0x9201, 0x9202,
                                             0x9203, 0x9208, 0x9209, 0x920A, 0xA217, 0xA300, 0xA301};

}  // namespace

std::vector<ExifField> copyExifFieldTable() {
  std::vector<ExifField> fields;
  // `pointer` is the tag under which the main directory refers to these rows, and goes into each
  // of their fields.
  const auto addDirectory = [&](std::uint16_t pointer, std::span<const ExifRow> rows) {
    for (const ExifRow& row : rows) fields.push_back({pointer, row.tag, row.label});
  };
  // The manufacturer thus becomes {0x10F, 0}, while the exposure time becomes {Tag::exifPointer,
  // 0x829A}.
  for (const ExifRow& row : mainDirectoryRows) fields.push_back({row.tag, 0, row.label});
  addDirectory(Tag::exifPointer, exifDirectoryRows);
  addDirectory(Tag::gpsPointer, gpsDirectoryRows);
  // No file fills this field, but stored choices of fields count it.
  fields.push_back({Tag::printImageMatching});
  addDirectory(Tag::printImageMatching, printImRows);
  return fields;
}

bool isInExifSummary(const ExifField& field) {
  // EXIF fields share one directory, so only `tag` tells them apart. For the others `directory`
  // decides: 0x10F is in the summary, 0x11A isn't, and GPS fields aren't either, because their
  // pointer isn't in the list.
  if (field.directory == Tag::exifPointer) return std::ranges::count(exifSummaryTags, field.tag) != 0;
  return std::ranges::count(mainSummaryTags, field.directory) != 0;
}

ExifField withShortLabel(ExifField field) {
  // The loop goes on after a match, which changes nothing as long as no short label also stands on
  // the left of a later pair; there it would be replaced again.
  for (const auto& [label, shortLabel] : shortExifLabels) {
    if (field.label == label) field.label = shortLabel;
  }
  return field;
}
