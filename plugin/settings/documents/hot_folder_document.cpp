/*
 * Turns the list of hot folders into an XML tree and back. The same field lists run in both
 * directions, with XmlFields deciding whether a value is written or read. The number of folders is
 * stored beside the entries, and getHotFolders uses it to cut the list after reading.
 */
#include "settings/documents/hot_folder_document.h"

#include <algorithm>

#include "settings/documents/xml_fields.h"

namespace {

void listHotFolder(XmlFields fields, HotFolderRecord& record) {
  if (fields.isReading()) {
    // What the document doesn't say is off: nobody has asked for this folder to be watched.
    record.isActive = record.preferOriginal = false;
    // Set before the fields are read, so an entry without outputFormat gets 0 whatever the record
    // starts with.
    record.fileFormat = 0;
  }
  fields.value("name", record.name);
  fields.value("isActive", record.isActive);
  fields.value("input", record.inputFolder);
  fields.value("output", record.outputFolder);
  fields.value("archive", record.archiveFolder);
  fields.value("error", record.errorFolder);
  fields.value("SettingID", record.settingsId);
  fields.value("OptionID", record.optionsId);
  fields.value("applyImageAuto", record.applyImageAutomatic);
  fields.value("cropToScanFrame", record.cropToFrame);
  fields.value("imageSizeMode", record.sizeMode);
  fields.value("outputFormat", record.fileFormat);
  fields.value("jpegOptions_versionNo", record.jpegOptions.version);
  fields.value("jpegOptions_quality", record.jpegOptions.quality);
  fields.value("jpegOptions_baseLine", record.jpegOptions.baseline);
  fields.value("jpegOptions_optimizeCoding", record.jpegOptions.optimised);
  fields.value("jpegOptions_progressive", record.jpegOptions.progressive);
  fields.value("jpeg2000Options_versionNo", record.jpeg2000Options.version);
  fields.value("jpeg2000Options_lossless", record.jpeg2000Options.lossless);
  fields.value("jpeg2000Options_lcBase", record.jpeg2000Options.lossyMode);
  fields.value("jpeg2000Options_quality", record.jpeg2000Options.quality);
  fields.value("jpeg2000Options_ratio", record.jpeg2000Options.ratio);
  fields.value("jpeg2000Options_fileSize", record.jpeg2000Options.fileSizeKB);
  fields.value("preferOriginalAsOutputFormat", record.preferOriginal);
}

void listHotFolders(XmlFields fields, std::int32_t& count, std::vector<HotFolderRecord>& hotFolders) {
  fields.value("HotFolder_count", count);
  fields.list("HotFolder_Entry", hotFolders, listHotFolder);
}

}  // namespace

// Takes the list by value, because the shared field lists want references they could also read
// into.
XmlDocument putHotFolders(std::vector<HotFolderRecord> hotFolders) {
  XmlDocument document;
  document.root.name = "PallantorPreferences";
  auto count = static_cast<std::int32_t>(hotFolders.size());
  listHotFolders(XmlFields::writingTo(document.root), count, hotFolders);
  return document;
}

std::vector<HotFolderRecord> getHotFolders(const XmlDocument& document) {
  constexpr std::int32_t most = 100;
  std::vector<HotFolderRecord> hotFolders;
  if (document.root.name != "PallantorPreferences") return hotFolders;
  // A document without HotFolder_count leaves this at 0 and so gives no folders, even if it has
  // entries.
  std::int32_t count = 0;
  listHotFolders(XmlFields::readingFrom(document.root), count, hotFolders);
  // Must come before the cast below, which would turn a negative count into a huge size. With
  // three entries, a count of 2 leaves two, -1 leaves none, and 500 becomes 100 and leaves all
  // three.
  count = std::clamp(count, 0, most);
  if (std::ssize(hotFolders) > count) hotFolders.resize(static_cast<std::size_t>(count));
  return hotFolders;
}
