#include "captions/ui/caption_commands.h"

#include <QPointer>
#include <QTimer>
#include <algorithm>
#include <set>
#include <utility>

#include "captions/ui/iptc_editor.h"
#include "filing/followers.h"
#include "settings/stores/record_store.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/notices.h"
#include "widgets/standard/progress_window.h"

namespace {

struct ReadCaptions {
  std::vector<IptcImageRecord> shown;
  std::vector<std::optional<PictureMark>> marks;  ///< of the files, in the same order
  std::vector<FileFailure> failures;
};

/// The lists are empty after a cancel.
ReadCaptions readCaptions(const std::vector<std::string>& paths, Progress& progress) {
  const CaptionFinder finder;
  ReadCaptions read;
  std::set<std::string> known;
  for (const std::string& path : paths) {
    if (progress.update(std::ssize(known), std::ssize(paths))) return {};
    if (!known.insert(path).second) continue;
    const Outcome found = attempt([&] {
      const auto mark = markPicture(path);
      read.shown.push_back({path, finder.find(path, {}, mark.value_or(PictureMark()))});
      read.marks.push_back(mark);
    });
    if (found.hasFailed()) read.failures.push_back({path, found.reason});
  }
  return read;
}

/// Only what the user has changed is written.
std::vector<CaptionChange> changesOf(const ReadCaptions& before, const std::vector<IptcImageRecord>& after) {
  std::vector<CaptionChange> changes;
  for (std::size_t i = 0; i < after.size(); ++i) {
    if (after[i].block != before.shown[i].block)
      changes.push_back({.path = after[i].path,
                         .before = before.shown[i].block,
                         .after = after[i].block,
                         .readAs = before.marks[i]});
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
  const ReadCaptions before =
      runWithProgress(owner, {.message = "IPTC-Daten lesen...", .compact = true},
                      [&](Progress& progress) { return readCaptions(paths, progress); });
  if (!before.failures.empty()) showError(describeFailures(before.failures, "gelesen werden"), owner);
  std::vector<IptcImageRecord> after = before.shown;
  if (!runIptcEditor(owner, after, links.appStore)) return;
  const std::vector<CaptionChange> changes = changesOf(before, after);
  if (changes.empty()) return;
  CaptionReport report;
  runWithProgress(owner, {.message = stringText(Text::processing), .canCancel = false},
                  [&](Progress& progress) { writeCaptions(changes, progress, report); });
  endCaptionRun(owner, report, {}, links);
}

std::string runMoveAndRename(QWidget* owner, const std::vector<std::string>& paths, TargetAlbums albums,
                             const CaptionLinks& links) {
  CblRenameFilesDialog dialog(owner, CblRenameFilesDialog::Kind::apply, {.paths = paths}, std::move(albums),
                              links.appStore);
  if (dialog.runModal() != okCommand) return {};
  const MoveRenameJob job = dialog.job();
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
