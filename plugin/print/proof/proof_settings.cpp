/*
 * Loads and saves the proof settings as one record of fixed size, and lists the wedges and
 * reference profiles to choose from. Loading checks names and intents one by one and keeps the
 * default for what it refuses. Whether a name still exists is not checked there; `withListedNames`
 * does that against the proofing folder, and `referenceProfilePath` then turns a listed profile
 * name into a file.
 */
#include "print/proof/proof_settings.h"

#include <algorithm>

#include "colormanagement/profiles/color_profile.h"
#include "colormanagement/separation/separation_list.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/record_text.h"
#include "platform/text.h"

namespace {

constexpr RecordType proofRecordType = "TQPr";

struct ProofRecord {
  char wedgeName[256] = {};
  char referenceName[256] = {};
  RenderingIntent adaptation = {}, printerIntent = {}, proofIntent = {};
  std::uint8_t isActive = 0, writesCmykFiles = 0;
  char outputFolder[longestProofFolder + 1] = {};
  std::uint8_t padding[2] = {};
};
// The record is stored byte for byte, so its layout must not move. Two names of 256 bytes, three
// intents of 4 and two flags put the folder at 526; its 260 bytes and the padding end at 788.
static_assert(sizeof(ProofRecord) == 788 && offsetof(ProofRecord, outputFolder) == 526);

// The prefix must be given in capitals, because the name is capitalised before the comparison.
// Sorting goes by bytes, so capitals come before small letters.
std::vector<std::string> listProofFiles(const std::string& folder, std::string_view prefix,
                                        std::initializer_list<std::string_view> extensions) {
  std::vector<std::string> names;
  walkFolderTree(folder, 1, [&](const std::filesystem::directory_entry& entry) {
    const std::string name = entry.path().filename();
    const auto fits = [&](std::string_view extension) { return hasExtension(name, extension); };
    if (upperCaseText(name).starts_with(prefix) && std::ranges::any_of(extensions, fits) &&
        !isDirectory(entry.path()))
      names.push_back(name);
    return true;
  });
  std::ranges::sort(names);
  return names;
}

}  // namespace

ProofSettings loadProofSettings(const TaggedRecordFile& appStore) {
  ProofSettings settings;
  ProofRecord record;
  if (!appStore.readRecord(proofRecordType, firstUserRecordId, record)) {
    // A desktop path too long for the record is not taken. The folder then stays empty and no CMYK
    // files are written by default.
    if (const std::string desktop = getDesktopFolder(); desktop.size() <= longestProofFolder)
      settings.outputFolder = desktop;
    settings.writesCmykFiles = !settings.outputFolder.empty();
    return settings;
  }
  // The names are later joined to a folder's path, so only plain file names are taken from the
  // record.
  if (const std::string name = textFromField(record.wedgeName); isPlainFileName(name))
    settings.wedgeName = name;
  if (const std::string name = textFromField(record.referenceName); isPlainFileName(name))
    settings.referenceName = name;
  // Only relative colorimetric is accepted here; any other stored value leaves perceptual.
  if (record.adaptation == RenderingIntent::relativeColorimetric) settings.adaptation = record.adaptation;
  if (record.printerIntent <= RenderingIntent::absoluteColorimetric)
    settings.printerIntent = record.printerIntent;
  // The record holds an intent where the settings hold a flag. Anything but absolute means that
  // the paper isn't simulated.
  settings.simulatesPaper = record.proofIntent == RenderingIntent::absoluteColorimetric;
  settings.isActive = record.isActive != 0;
  settings.writesCmykFiles = record.writesCmykFiles != 0;
  settings.outputFolder = textFromField(record.outputFolder);
  return settings;
}

// The record is written only after all three texts have gone into their fields. If one is refused,
// the result is false and the stored record stays as it was.
bool saveProofSettings(TaggedRecordFile& appStore, const ProofSettings& settings) {
  ProofRecord record{.adaptation = settings.adaptation,
                     .printerIntent = settings.printerIntent,
                     .proofIntent = settings.proofIntent(),
                     .isActive = settings.isActive,
                     .writesCmykFiles = settings.writesCmykFiles};
  return wholeTextToField(settings.wedgeName, record.wedgeName) &&
         wholeTextToField(settings.referenceName, record.referenceName) &&
         wholeTextToField(settings.outputFolder, record.outputFolder) &&
         appStore.writeRecord(proofRecordType, firstUserRecordId, record, {});
}

std::vector<std::string> listMediaWedges(const std::string& folder) {
  std::vector<std::string> names = listProofFiles(folder, "MK", {"tif"});
  // The drawn wedge makes sure that this list is never empty. It stands last, so a wedge file is
  // preferred when `withListedNames` takes the first name.
  names.push_back(drawnWedgeName);
  return names;
}

std::vector<std::string> listReferenceProfiles(const std::string& folder) {
  std::vector<std::string> names = listProofFiles(folder, "ISO", {"icc", "icm"});
  // The free profile is listed by its description, which `referenceProfilePath` compares again to
  // find its file.
  if (const std::string free = CblIcmProfile(freeCmykProfilePath()).getDescription(); isPlainFileName(free))
    names.push_back(free);
  return names;
}

// A file in the folder wins over the free profile of the same name. For an unknown name the result
// is the path in the folder, although no file is there.
std::string referenceProfilePath(const std::string& name, const std::string& folder) {
  const std::string path = joinPath(folder, name), free = freeCmykProfilePath();
  return !fileExists(path) && name == CblIcmProfile(free).getDescription() ? free : path;
}

ProofSettings withListedNames(ProofSettings settings, const std::string& folder) {
  const auto validate = [](std::string& name, const std::vector<std::string>& listed) {
    // With an empty list, possible only for the profiles, the name stays. The default wedge name
    // has no "tif" ending and so is never listed; without wedge files it gives way to the drawn
    // wedge.
    if (!listed.empty() && std::ranges::count(listed, name) == 0) name = listed.front();
  };
  validate(settings.wedgeName, listMediaWedges(folder));
  validate(settings.referenceName, listReferenceProfiles(folder));
  return settings;
}
