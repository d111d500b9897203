#include "captions/captions.h"

#include <algorithm>

#include "captions/file_iptc.h"
#include "document/frame_iptc.h"
#include "platform/files/files.h"
#include "platform/tasks.h"
#include "session/stored_preferences.h"
#include "settings/frames/frame_check.h"
#include "settings/frames/frame_list.h"

namespace {

enum class CaptionPlace { untried, file, fileHadIt, takesNoData, refused };

CaptionPlace writeCaption(const CaptionChange& change) {
  if (fileExists(change.path) && readFileIptc(change.path) == change.after) return CaptionPlace::fileHadIt;
  return writeIptcIntoFile(change.after, change.path) ? CaptionPlace::file : CaptionPlace::takesNoData;
}

struct CaptionResult {
  CaptionPlace place = CaptionPlace::untried;
  std::string reason = {};
};

/// A few files are written at once, so that one is copied while another waits for the disk.
std::vector<CaptionResult> writeIntoFiles(std::span<const CaptionChange> changes, Progress& progress) {
  constexpr int filesAtOnce = 4;
  std::vector<CaptionResult> results(changes.size());
  const auto write = [&](std::size_t index) {
    if (progress.cancelled()) return;
    const Outcome outcome = attempt([&] { results[index].place = writeCaption(changes[index]); });
    if (outcome.hasFailed()) results[index] = {CaptionPlace::refused, outcome.reason};
  };
  if (changes.size() == 1) return write(0), results;
  int done = 0;
  const int count = int(changes.size());
  TaskGroup tasks({.atOnce = filesAtOnce});
  for (std::size_t index = 0; index < changes.size(); ++index) {
    tasks.start([&, index](Progress&) { write(index); },
                [&](const Outcome&) { ++done, progress.update(done, count, done, count); });
  }
  tasks.finish();
  return results;
}

bool belongsInStore(const CaptionResult& result) {
  return result.place == CaptionPlace::takesNoData || result.place == CaptionPlace::refused;
}

bool updateCaptionStore(std::span<const CaptionChange> changes, std::span<const CaptionResult> results) {
  const auto hadIt = [](const CaptionResult& result) { return result.place == CaptionPlace::fileHadIt; };
  if (std::ranges::none_of(results, belongsInStore) &&
      (std::ranges::none_of(results, hadIt) || IptcStore().isEmpty()))
    return true;
  IptcStore store(IptcStore::Access::change);
  for (std::size_t i = 0; i < changes.size(); ++i) {
    if (hadIt(results[i])) store.remove(changes[i].path);
    if (belongsInStore(results[i])) store.put(changes[i].path, changes[i].after.serialise());
  }
  return store.save();
}

}  // namespace

CaptionFinder::CaptionFinder() {
  TaggedRecordFile appStore;
  appStore.openForReading(appStorePath());
  recent_ = listRecentImages(appStore);
}

CblIptcBlock CaptionFinder::findInFrames(const std::string& path) const {
  const auto recent = std::ranges::find(recent_, path, &RecentImage::path);
  TaggedRecordFile store;
  if (recent == recent_.end() || store.openForReading(deviceStorePath(recent->name)) != StoreStatus::open)
    return {};
  for (const bool isFilm : {false, true}) {
    const auto record = store.readRecord(frameListRecordType({.transparency = isFilm}), firstFrameId);
    if (const auto frame = record ? readFrameRecord(*record) : std::nullopt)
      return CblIptcBlock(readFrameIptc(*frame, store));
  }
  return {};
}

CblIptcBlock CaptionFinder::findForFile(const std::string& path, const std::string& formerPath) const {
  const std::string& knownAs = formerPath.empty() ? path : formerPath;
  if (const auto stored = store_.findMoved(knownAs, path)) return CblIptcBlock(*stored);
  const CblIptcBlock own = readFileIptc(path);
  return own.isEmpty() ? findInFrames(knownAs) : own;
}

CblIptcBlock CaptionFinder::findForOutput(const std::string& path) const {
  const CblIptcBlock ofFrame = findInFrames(path);
  return ofFrame.isEmpty() ? findForFile(path) : ofFrame;
}

void writeCaptions(std::span<const CaptionChange> changes, Progress& progress, CaptionReport& report) {
  const std::vector<CaptionResult> results = writeIntoFiles(changes, progress);
  const bool isStored = updateCaptionStore(changes, results);
  for (std::size_t i = 0; i < changes.size(); ++i) {
    const CaptionPlace place = results[i].place;
    if (place == CaptionPlace::untried) continue;
    if (place == CaptionPlace::refused) {
      report.failures.push_back({changes[i].path, results[i].reason});
    } else if (place == CaptionPlace::takesNoData && !isStored) {
      report.failures.push_back({changes[i].path, "Die Ablage „BL_IPTC.prf“ lässt sich nicht schreiben."});
    }
    report.someTakeNoData |= place == CaptionPlace::takesNoData;
    report.storedCount += isStored && belongsInStore(results[i]);
    if (isStored || !belongsInStore(results[i])) report.made.push_back(changes[i]);
  }
}

std::string describeCaptionFailures(const CaptionReport& report) {
  std::string message = describeFailures(report.failures, "mit den IPTC-Daten geschrieben werden");
  if (!message.empty()) message += "\n\nDiese Dateien sind unverändert.";
  if (report.storedCount <= IptcStore::mostEntries) return message;
  return joinedMessages(message, "Das Programm merkt sich die IPTC-Daten von höchstens " +
                                     std::to_string(IptcStore::mostEntries) +
                                     " Dateien, die sie nicht selbst aufnehmen. Für die ersten " +
                                     std::to_string(report.storedCount - IptcStore::mostEntries) +
                                     " war kein Platz.");
}

bool changeFrameCaptions(TaggedRecordFile& deviceStore, const CaptionChange& change) {
  TaggedRecordFile::Changes changes(deviceStore);
  for (const std::int32_t id : deviceStore.recordIds(frameIptcType)) {
    const auto record = deviceStore.readRecord(frameIptcType, id);
    if (record && CblIptcBlock(*record) == change.before)
      deviceStore.writeRecord(frameIptcType, id, change.after.serialise(),
                              deviceStore.getRecordName(frameIptcType, id));
  }
  return changes.save();
}

void followInCaptionStore(std::span<const FiledPicture> changes) {
  const IptcStore known;
  const auto hasEntry = [&](const FiledPicture& filed) {
    return known.findMoved(filed.source, filed.target).has_value();
  };
  if (std::ranges::none_of(changes, hasEntry)) return;
  IptcStore store(IptcStore::Access::change);
  for (const FiledPicture& filed : changes)
    store.follow(filed.source, filed.target, filed.change == FiledPicture::Change::copied);
  (void)store.save();  // The old entries are still there, and fit again when the file gets its name back.
}
