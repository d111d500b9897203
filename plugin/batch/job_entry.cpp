#include "batch/job_entry.h"

#include <array>
#include <atomic>
#include <bit>
#include <cstring>

#include "colormanagement/separation/separation.h"
#include "platform/record_text.h"

namespace {

template <class Preferences>
auto& inputProfileOf(Preferences& preferences, const ScanMode& mode) {
  return mode.transparency ? preferences.CMS_Profile_Scan_T : preferences.CMS_Profile_Scan_R;
}

}  // namespace

bool EntryColors::isOutputRgb() const {
  if (outputConversionMode == OutputColor::profile) return keepRgbOutput;
  return outputConversionMode != OutputColor::cmyk && outputConversionMode != OutputColor::colorBlind;
}

EntryId newEntryId() {
  static std::atomic<EntryId> last = 0;
  return ++last;
}

std::string JobEntry::title() const {
  return frame.hasName ? textFromField(frame.name) : std::string();
}

void JobEntry::keepRecords(EntryRecords kept) {
  records = std::make_shared<const RecordsFile>(std::move(kept));
  previewCacheCopy = records->name;
}

std::string sourcePathOf(const JobEntry& entry, const std::string& openPicture) {
  if (entry.hasFilePath()) return entry.filePath;
  if (entry.kind == JobEntryKind::openPicture) return openPicture;
  const auto characters = std::bit_cast<std::array<char, sizeof entry.sourceNumber>>(entry.sourceNumber);
  return {characters.data(), strnlen(characters.data(), characters.size())};
}

EntryColors entryColorsOf(const PreferencesRecord& preferences, const ScanMode& mode) {
  return {.deviceIdentity = preferences.CMS_Input_to_Internal,
          .inputProfileName = inputProfileOf(preferences, mode),
          .calibrationName = preferences.CMS_Individual_Profile,
          .workingProfileName = preferences.CMS_Profile_Internal,
          .outputConversionMode = preferences.CMS_Internal_to_Output,
          .keepRgbOutput = !isOutputCmyk(preferences),
          .outputProfileName = preferences.CMS_Profile_Printer,
          .separationFileName = preferences.CMS_Plug_Play_CMYK};
}

PreferencesRecord preferencesFor(const JobEntry& entry, PreferencesRecord preferences) {
  const EntryColors& colors = entry.colors;
  preferences.CMS_Input_to_Internal = colors.deviceIdentity;
  inputProfileOf(preferences, entry.mode) = colors.inputProfileName;
  preferences.CMS_Individual_Profile = colors.calibrationName;
  preferences.CMS_Profile_Internal = colors.workingProfileName;
  preferences.CMS_Internal_to_Output = colors.outputConversionMode;
  preferences.CMS_Profile_Printer = colors.outputProfileName;
  preferences.CMS_Plug_Play_CMYK = colors.separationFileName;
  preferences.Internal_Negative = entry.mode.negative;
  preferences.Auto_With_ADF = entry.imageAutomaticFirst;
  preferences.AutoFrame_With_ADF = entry.findFramesFirst;
  if (entry.records) setPictureOptions(preferences, entry.records->options);
  return preferences;
}
