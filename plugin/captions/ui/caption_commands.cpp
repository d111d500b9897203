#include "captions/ui/caption_commands.h"

#include <algorithm>
#include <set>

#include "captions/ui/iptc_editor.h"
#include "filing/followers.h"
#include "imagefiles/tags/iptc_fields.h"
#include "settings/stores/record_store.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/notices.h"
#include "widgets/standard/progress_window.h"

namespace {

/// The list is empty after a cancel.
std::vector<IptcImageRecord> readRecords(const std::vector<std::string>& paths, Progress& progress) {
  const CaptionFinder finder;
  std::vector<IptcImageRecord> records;
  std::set<std::string> known;
  for (const std::string& path : paths) {
    if (progress.update(std::ssize(records), std::ssize(paths))) return {};
    if (known.insert(path).second) records.push_back({path, finder.findForFile(path)});
  }
  return records;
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

void editIptcOfSelection(QWidget* owner, const std::vector<std::string>& paths, const CaptionLinks& links) {
  const std::vector<IptcImageRecord> before =
      runWithProgress(owner, {.message = "IPTC-Daten lesen...", .compact = true},
                      [&](Progress& progress) { return readRecords(paths, progress); });
  std::vector<IptcImageRecord> after = before;
  for (IptcImageRecord& record : after) {
    const std::string caption = links.captionInAlbum ? links.captionInAlbum(record.path) : "";
    if (!caption.empty()) record.block.setFirstValue(Iptc::caption, iptcStoredText(caption));
  }
  if (!runIptcEditor(owner, after, links.appStore)) return;
  std::vector<CaptionChange> changes;
  for (std::size_t i = 0; i < after.size(); ++i) {
    if (after[i].block != before[i].block)
      changes.push_back({after[i].path, before[i].block, after[i].block});
  }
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
