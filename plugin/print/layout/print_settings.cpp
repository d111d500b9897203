#include "print/layout/print_settings.h"

#include <algorithm>
#include <array>

#include "platform/record_text.h"
#include "print/page/stored_text.h"

namespace {

constexpr RecordType settingsRecordType = "PDPr";

/// The record as it is stored.
struct StoredPrintSettings {
  SizePreset::Mode sizeMode;
  std::int32_t reserved4;
  double longSide, shortSide, resolution;
  std::int32_t unit, reserved36;
  std::array<std::byte, 276> textFont;
  char printerProfile[260];
  std::int32_t renderingIntent;
  Rect reserved580;
  char documentPath[252];
  std::int32_t reserved848;
  char lastTemplateName[256];
  std::uint8_t rotateToFit, cropToFit, applyTemplateToNewPages, fitToPaper;
  Point minimumMargins, reserved1120;
  PrintSourceMode sourceMode;
  std::int16_t hostListIndex;
  char browserFolder[256];
  char proofProfile[260];
  std::array<std::byte, 6> reserved1650;
};
static_assert(sizeof(StoredPrintSettings) == 1656 && offsetof(StoredPrintSettings, renderingIntent) == 576 &&
              offsetof(StoredPrintSettings, minimumMargins) == 1112 &&
              offsetof(StoredPrintSettings, proofProfile) == 1390);

template <class Value>
void takeWithin(Value& setting, std::type_identity_t<Value> stored, std::type_identity_t<Value> lowest,
                std::type_identity_t<Value> highest) {
  if (stored >= lowest && stored <= highest) setting = stored;
}

SizePreset sizePresetOf(const StoredPrintSettings& stored) {
  using Mode = SizePreset::Mode;
  SizePreset size;
  takeWithin(size.mode, stored.sizeMode, Mode::longSide, Mode::exactSize);
  takeWithin(size.mode, stored.sizeMode, Mode::originalSize, Mode::fixedResolution);
  takeWithin(size.longSide, stored.longSide, SizePreset::smallestValue, SizePreset::largestValue);
  takeWithin(size.shortSide, stored.shortSide, SizePreset::smallestValue, SizePreset::largestValue);
  takeWithin(size.resolution, stored.resolution, SizePreset::smallestValue, SizePreset::largestValue);
  return size;
}

void pathToField(const std::string& path, std::span<char> field) {
  if (!wholeTextToField(path, field)) textToField("", field);
}

}  // namespace

PrintDialogSettings loadPrintDialogSettings(const TaggedRecordFile& appStore, EblMeasureUnit defaultUnit) {
  StoredPrintSettings stored{};
  if (!appStore.readRecord(settingsRecordType, firstUserRecordId, stored)) return {.unit = defaultUnit};
  ByteReader font(stored.textFont);
  PrintDialogSettings settings{
      .size = sizePresetOf(stored),
      .unit = std::clamp(EblMeasureUnit(stored.unit), EblMeasureUnit::centimeter, EblMeasureUnit::inch),
      .textFont = textFontOf(readFontBlock(font)),
      .printerProfile = textFromField(stored.printerProfile),
      .documentPath = textFromField(stored.documentPath),
      .lastTemplateName = textFromField(stored.lastTemplateName),
      .rotateToFit = stored.rotateToFit != 0,
      .cropToFit = stored.cropToFit != 0,
      .applyTemplateToNewPages = stored.applyTemplateToNewPages != 0,
      .fitToPaper = stored.fitToPaper != 0,
      .hostListIndex = std::max<int>(stored.hostListIndex, 1),
      .browserFolder = textFromField(stored.browserFolder),
      .proofProfile = textFromField(stored.proofProfile)};
  constexpr int widestMargin = 9999;
  takeWithin(settings.renderingIntent, stored.renderingIntent, 0, 3);
  takeWithin(settings.minimumMargins.x, stored.minimumMargins.x, 0, widestMargin);
  takeWithin(settings.minimumMargins.y, stored.minimumMargins.y, 0, widestMargin);
  takeWithin(settings.sourceMode, stored.sourceMode, PrintSourceMode::folder, PrintSourceMode::templates);
  return settings;
}

bool savePrintDialogSettings(TaggedRecordFile& appStore, const PrintDialogSettings& settings) {
  StoredPrintSettings stored{};
  stored.sizeMode = settings.size.mode;
  stored.longSide = settings.size.longSide;
  stored.shortSide = settings.size.shortSide;
  stored.resolution = settings.size.resolution;
  stored.unit = static_cast<std::int32_t>(settings.unit);
  stored.reserved36 = 2;
  ByteWriter font;
  writeFontBlock(font, storedFontOf(settings.textFont));
  ByteReader(font.written()).record(stored.textFont);
  stored.renderingIntent = settings.renderingIntent;
  stored.rotateToFit = settings.rotateToFit;
  stored.cropToFit = settings.cropToFit;
  stored.applyTemplateToNewPages = settings.applyTemplateToNewPages;
  stored.fitToPaper = settings.fitToPaper;
  stored.minimumMargins = settings.minimumMargins;
  stored.sourceMode = settings.sourceMode;
  stored.hostListIndex = toShort(settings.hostListIndex);
  pathToField(settings.printerProfile, stored.printerProfile);
  pathToField(settings.documentPath, stored.documentPath);
  pathToField(settings.lastTemplateName, stored.lastTemplateName);
  pathToField(settings.browserFolder, stored.browserFolder);
  pathToField(settings.proofProfile, stored.proofProfile);
  return appStore.writeRecord(settingsRecordType, firstUserRecordId, stored, "");
}
