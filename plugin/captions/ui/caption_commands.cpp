#include "captions/ui/caption_commands.h"

#include <QPointer>
#include <QTimer>
#include <algorithm>
#include <set>
#include <utility>

#include "captions/ui/iptc_editor.h"
#include "filing/followers.h"
#include "imagefiles/tags/iptc_fields.h"
#include "settings/stores/record_store.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/notices.h"
#include "widgets/standard/progress_window.h"

namespace {

struct ReadCaptions {
  std::vector<IptcImageRecord> shown;
  std::vector<CblIptcBlock> ofFiles;  ///< in the same order, as are their states
  std::vector<std::optional<PictureMark>> marks;
  std::vector<FileFailure> failures;
};

std::string typedBelow(const std::string& path, const TypedCaptions& typed) {
  const auto found = typed.find(path);
  return found == typed.end() ? std::string() : found->second;
}

/// The lists are empty after a cancel.
ReadCaptions readCaptions(const std::vector<std::string>& paths, const TypedCaptions& typed,
                          Progress& progress) {
  const CaptionFinder finder;
  ReadCaptions read;
  std::set<std::string> known;
  for (const std::string& path : paths) {
    if (progress.update(std::ssize(known), std::ssize(paths))) return {};
    if (!known.insert(path).second) continue;
    const Outcome found = attempt([&] {
      const auto mark = markPicture(path);
      FoundCaption caption = finder.find({path, {}, typedBelow(path, typed)});
      read.shown.push_back({path, std::move(caption.holding)});
      read.ofFiles.push_back(std::move(caption.ofFile));
      read.marks.push_back(mark);
    });
    if (found.hasFailed()) read.failures.push_back({path, found.reason});
  }
  return read;
}

/// Only what the user has changed is written. A caption that was typed in the album stays there until then.
std::vector<CaptionChange> changesOf(const ReadCaptions& before, const std::vector<IptcImageRecord>& after,
                                     const TypedCaptions& typed) {
  std::vector<CaptionChange> changes;
  for (std::size_t i = 0; i < after.size(); ++i) {
    const CblIptcBlock &shown = before.shown[i].block, &ofFile = before.ofFiles[i];
    CblIptcBlock edited = after[i].block;
    if (edited == shown) continue;
    const bool isNewCaption = edited.values(Iptc::caption) != shown.values(Iptc::caption);
    if (!isNewCaption) edited.setValues(Iptc::caption, ofFile.values(Iptc::caption));
    changes.push_back({.path = after[i].path,
                       .before = ofFile,
                       .after = std::move(edited),
                       .replacesTyped = isNewCaption,
                       .readAs = before.marks[i],
                       .typed = typedBelow(after[i].path, typed)});
  }
  return changes;
}

void endCaptionRun(QWidget* owner, const CaptionReport& report, std::string message,
                   const CaptionLinks& links) {
  if (links.onCaptionsMade && !report.made.empty()) links.onCaptionsMade(report.made);
  message = joinedMessages(message, describeCaptionFailures(report));
  if (!message.empty()) showError(message, owner);
  if (report.someTakeNoData) showRenameNoticeOnce(owner);
}

}  // namespace

void showRenameNoticeOnce(QWidget* owner) {
  showNoticeOnce(owner, "WFIA", firstUserRecordId, stringText(Text::iptcNotWrittenEverywhere));
}

std::function<void()> renameNoticeFor(QWidget* owner) {
  return [owner = QPointer(owner)] {
    if (owner) QTimer::singleShot(0, owner, [owner] { showRenameNoticeOnce(owner); });
  };
}

void editIptcOfSelection(QWidget* owner, const std::vector<std::string>& paths, const CaptionLinks& links) {
  const TypedCaptions typed = links.typedCaptions ? links.typedCaptions(paths) : TypedCaptions();
  const ReadCaptions before =
      runWithProgress(owner, {.message = "IPTC-Daten lesen...", .compact = true},
                      [&](Progress& progress) { return readCaptions(paths, typed, progress); });
  if (!before.failures.empty()) showError(describeFailures(before.failures, "gelesen werden"), owner);
  std::vector<IptcImageRecord> after = before.shown;
  if (!runIptcEditor(owner, after, links.appStore)) return;
  const std::vector<CaptionChange> changes = changesOf(before, after, typed);
  if (changes.empty()) return;
  CaptionReport report;
  runWithProgress(owner, {.message = stringText(Text::processing)},
                  [&](Progress& progress) { writeCaptions(changes, progress, report); });
  endCaptionRun(owner, report, {}, links);
}

std::string runMoveAndRename(QWidget* owner, const std::vector<std::string>& paths, TargetAlbums albums,
                             const CaptionLinks& links) {
  CblRenameFilesDialog dialog(owner, CblRenameFilesDialog::Kind::apply, {.paths = paths}, std::move(albums),
                              links.appStore);
  if (dialog.runModal() != okCommand) return {};
  MoveRenameJob job = dialog.job();
  if (links.typedCaptions) job.typedCaptions = links.typedCaptions(job.paths);
  const int mode = int(job.mode);
  const MoveRenameResult result =
      runWithProgress(owner, {.message = stringText(textAfter(Text::renameTitle, mode))},
                      [&](Progress& progress) { return moveAndRename(job, progress); });
  followPictures(result.filed);
  constexpr const char* whatFailed[] = {"umbenannt werden", "verschoben werden", "kopiert werden"};
  endCaptionRun(owner, result.captions, describeFailures(failuresOf(result.filed), whatFailed[mode]), links);
  const bool hasArrived = std::ranges::any_of(result.filed, &Outcome::isDone, &FiledPicture::outcome);
  return job.mode != MoveRenameMode::rename && hasArrived ? job.folder : std::string();
}
