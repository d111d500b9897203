#include "session/stored_preferences.h"

#include "colormanagement/profiles/standard_profiles.h"
#include "document/image_profile.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/files/temporary_file.h"
#include "session/preferences_check.h"
#include "session/settings_documents.h"
#include "settings/documents/preferences_document.h"
#include "settings/stores/store_files.h"

namespace {

constexpr RecordType saveTargetsType = "NSFL", activePointsType = "GAcP", gearType = "CBGe";
constexpr std::int32_t toolRecordId = 256;

/// Where pictures go. The launcher and the image editors each have their own record.
struct SaveTargets {
  std::uint8_t batch, toFile;
};

std::int32_t saveTargetsId(const HostFacts& host) {
  return host.isStandaloneHost() ? 128 : 129;
}

PreferencesRecord defaultsFor(const HostFacts& host) {
  PreferencesRecord defaults =
      defaultPreferences({.hostIsLauncher = host.isStandaloneHost(),
                          .hostShowsColors = host.showsColors,
                          .internalProfile = standardProfilePath(StandardProfile::adobeRgb),
                          .temporaryFolder = systemTemporaryFolder(),
                          .albumFolder = getSpecialFolder()});
  // Every viewer takes a picture without a profile for sRGB. Taken for the working space, it would be garish.
  rememberProfileAnswer(
      defaults, {ProfileAssignment::Kind::other, CblIcmProfile(standardProfilePath(StandardProfile::sRgb))});
  return defaults;
}

void keepUnusableChoices(PreferencesRecord& preferences, LoadedPreferences& loaded) {
  const auto keep = [&](auto... choices) {
    const bool isChanged = ((preferences.*choices != loaded.usable.*choices) || ...);
    if (isChanged) ((loaded.stored.*choices = loaded.usable.*choices = preferences.*choices), ...);
    ((preferences.*choices = loaded.stored.*choices), ...);
  };
  using P = PreferencesRecord;
  keep(&P::General_Scratch_Disk);
  keep(&P::CMS_Profile_Internal);
  keep(&P::CMS_Input_to_Internal, &P::CMS_Profile_Scan_R);
  keep(&P::CMS_Individual_Profile);
  keep(&P::CMS_Internal_to_Monitor);
  // With another profile or separation, the stored kind of output would be one that nobody has chosen.
  keep(&P::CMS_Internal_to_Output, &P::CMS_Profile_Printer, &P::CMS_Plug_Play_CMYK);
}

}  // namespace

std::string appStorePath() {
  return joinPath(getPrefsFolder(), appPreferenceFileName());
}

std::string preferencesDocumentPath() {
  return buildXmlPrefPath(appStorePath(), "DFLT");
}

PreferencesRecord factoryPreferences(const HostFacts& host) {
  const PreferencesRecord defaults = defaultsFor(host);
  PreferencesRecord preferences = defaults;
  checkPreferences(preferences, defaults, host);
  return preferences;
}

LoadedPreferences loadPreferences(const TaggedRecordFile& appStore, const HostFacts& host) {
  const PreferencesRecord defaults = defaultsFor(host);
  PreferencesRecord preferences = defaults;
  XmlDocument document;
  const std::string path = preferencesDocumentPath();
  // The session that has the store will soon write over it.
  if (document.loadFile(path) == XmlResult::damaged && appStore.isOpen()) (void)keepDamagedDocument(path);
  getPreferences(document, preferences);

  SaveTargets targets{defaults.SaveFile_Batch, defaults.SaveFile_To_File};
  appStore.readRecord(saveTargetsType, saveTargetsId(host), targets);
  preferences.SaveFile_Batch = targets.batch != 0;
  preferences.SaveFile_To_File = targets.toFile != 0;
  LoadedPreferences loaded{preferences, preferences};
  checkPreferences(loaded.usable, defaults, host);
  return loaded;
}

bool savePreferences(TaggedRecordFile& appStore, SettingsDocuments& documents, const HostFacts& host,
                     PreferencesRecord preferences, LoadedPreferences& loaded) {
  keepUnusableChoices(preferences, loaded);
  const SaveTargets targets{preferences.SaveFile_Batch, preferences.SaveFile_To_File};
  if (!appStore.writeRecord(saveTargetsType, saveTargetsId(host), targets, "")) return false;
  if (!preferences.SaveFile_To_Album) {
    preferences.SaveFile_Batch_Saved = preferences.SaveFile_Batch;
    preferences.SaveFile_ToFile_Saved = preferences.SaveFile_To_File;
  }
  return documents.preferences.save(putPreferences(preferences).text());
}

void noteAlbumsFolder(SettingsDocuments& documents, const PreferencesRecord& preferences) {
  const std::string albums = joinPath(preferences.Special_Album_Folder, "Brightlane/Albums/");
  if (documents.albumNote.text() != albums && isDirectory(albums)) (void)documents.albumNote.save(albums);
}

ToolSwitches loadToolSwitches(const TaggedRecordFile& appStore) {
  ToolSwitches switches;
  appStore.readRecord(activePointsType, toolRecordId, switches.activePoints);
  appStore.readRecord(gearType, toolRecordId, switches.colorBalanceGear);
  return switches;
}

bool saveToolSwitches(TaggedRecordFile& appStore, const ToolSwitches& switches) {
  return appStore.writeRecord(activePointsType, toolRecordId, switches.activePoints, "ActivePoints") &&
         appStore.writeRecord(gearType, toolRecordId, switches.colorBalanceGear, "ColBalGear");
}
