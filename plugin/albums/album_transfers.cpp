#include "albums/album_transfers.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "albums/cards.h"
#include "albums/search.h"
#include "captions/file_iptc.h"
#include "captions/move_rename.h"
#include "imagefiles/jpeg/jpeg_transform.h"
#include "imagefiles/tags/iptc_fields.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "platform/text.h"
#include "thumbnails/file_facts.h"
#include "thumbnails/folder_listing.h"

namespace {

FilingOrder copyOrderOf(const AlbumEntry& entry, const std::string& folder, IfTaken ifTaken) {
  return {entry.path, joinPath(folder, getFileNamePart(entry.path)), Transfer::copy, ifTaken};
}

/// A copy that can't be turned is whole all the same, and its entry goes on showing it turned.
bool turnCopy(const AlbumEntry& entry, const std::string& copy) {
  if (!isJpegPath(copy)) return false;
  const PreviewOrientation own = readFileOrientation(copy), shown = entry.orientation.value_or(own);
  return orientationEntry(shown) != orientationEntry(PreviewOrientation()) &&
         transformJpegFileLossless(copy, shown).isDone();
}

void setImageCaption(const std::string& path, const std::string& caption) {
  CblIptcBlock block = readFileIptc(path);
  if (albumCaptionOf(block) == caption) return;
  block.setFirstValue(Iptc::caption, iptcStoredText(caption));
  writeIptcIntoFile(block, path);
}

std::string describeMissing(std::span<const FiledPicture> results) {
  const auto missing = std::ranges::count_if(results, &Outcome::isCancelled, &FiledPicture::outcome);
  if (missing == 0) return {};
  return "Der Import wurde abgebrochen. Von " + std::to_string(results.size()) + " Dateien " +
         (missing == 1 ? "fehlt eine" : "fehlen " + std::to_string(missing)) +
         "; das Medium ist unverändert.";
}

/// People erase the card after an import, so they must hear of films and of camera files of unknown kinds.
std::string describeLeftOut(const std::string& source) {
  constexpr std::int64_t smallestWorthTelling = 1 << 20;
  std::vector<std::string> others = listDroppedFiles({source});
  std::erase_if(others, [](const std::string& path) {
    return getFileSize(path).value_or(0) < smallestWorthTelling || isBrowsableImageFile(path);
  });
  if (others.empty()) return {};
  const std::string more = others.size() > 1 ? " und " + std::to_string(others.size() - 1) + " weitere" : "";
  return "Nicht importiert wurde, was kein Bild bekannter Art ist: „" +
         textFromBytes(getFileNamePart(others.front())) + "“" + more + ".";
}

/// The listing passes over a folder that it can't read, though that may be full of pictures.
std::string describeUnreadable(const std::string& folder) {
  bool mayReadAll = true;
  const bool isWalked = walkFolderTree(folder, 0, [&](const std::filesystem::directory_entry& entry) {
    std::error_code error;
    return mayReadAll = !entry.is_directory(error) || access(entry.path().c_str(), R_OK | X_OK) == 0;
  });
  if (isWalked && mayReadAll) return {};
  return "Nicht alle Ordner des Mediums ließen sich lesen. Es können Bilder fehlen.";
}

/// The source is one folder below "DCIM" when no picture was seen in the others.
std::string describeWhatStays(const std::string& source) {
  const std::string parent = getFolderOfPath(source);
  const std::string top = getFileNamePart(parent) == "DCIM" ? parent : source;
  return joinedMessages(describeUnreadable(top), describeLeftOut(top));
}

}  // namespace

CopyRun albumCopyRun(std::vector<AlbumEntry> entries, const std::string& folder) {
  const auto work = [entries = std::move(entries), folder](Progress& progress, const OnFiled& report) {
    std::vector<FilingOrder> orders;
    for (const AlbumEntry& entry : entries)
      orders.push_back(copyOrderOf(entry, folder, IfTaken::numberBehind));
    filePictures(orders, progress, [&](std::size_t index, FiledPicture filed) {
      filed.hasOtherPixels =
          filed.outcome.isDone() && !progress.cancelled() && turnCopy(entries[index], filed.target);
      report(index, filed);
    });
    return std::string();
  };
  return {.title = stringText(Text::lightTableCopyingFiles), .work = work};
}

std::vector<AlbumEntryId> findExistingTargets(const AlbumExport& order) {
  std::vector<AlbumEntryId> existing;
  for (const AlbumEntry& entry : order.entries) {
    const FilingOrder copy = copyOrderOf(entry, order.folder, IfTaken::fail);
    if (freeTargetFor(copy).empty()) existing.push_back(entry.id);
  }
  return existing;
}

CopyRun albumExportRun(AlbumExport order) {
  const auto work = [order = std::move(order)](Progress& progress, const OnFiled& report) {
    const std::set replacing(order.replacing.begin(), order.replacing.end());
    std::vector<FilingOrder> orders;
    for (const AlbumEntry& entry : order.entries) {
      orders.push_back(
          copyOrderOf(entry, order.folder, replacing.contains(entry.id) ? IfTaken::replace : IfTaken::fail));
    }
    CaptionReport captions;
    filePictures(orders, progress, [&](std::size_t index, const FiledPicture& filed) {
      const bool isCopied = filed.outcome.isDone() && filed.target != filed.source;
      const Outcome captioned = attempt([&] {
        if (isCopied && order.entries[index].hasOwnCaption())
          setImageCaption(filed.target, order.entries[index].caption);
      });
      if (captioned.hasFailed()) captions.failures.push_back({filed.target, captioned.reason});
      report(index, filed);
    });
    return describeCaptionFailures(captions);
  };
  return {.title = stringText(Text::exportingFiles), .whatFailed = "exportiert werden", .work = work};
}

CopyRun cardImportRun(CardImport order, std::function<void()> onSomeTakeNoData) {
  const auto someTakeNoData = std::make_shared<bool>();
  const auto work = [order = std::move(order), someTakeNoData](Progress& progress, const OnFiled& report) {
    const MoveRenameJob job{listImageFiles(order.source), order.nameTemplate, MoveRenameMode::copy,
                            order.folder, order.addedIptc};
    if (job.paths.empty()) throw WorkFailed(stringText(Text::noMediumFound));
    const MoveRenameResult result = moveAndRename(job, progress, report);
    *someTakeNoData = result.captions.someTakeNoData;
    return joinedMessages(
        progress.cancelled() ? describeMissing(result.filed) : describeWhatStays(order.source),
        describeCaptionFailures(result.captions));
  };
  const auto end = [someTakeNoData, tell = std::move(onSomeTakeNoData)] {
    if (*someTakeNoData && tell) tell();
  };
  return {.title = "Dateien importieren...", .whatFailed = "importiert werden", .work = work, .onEnd = end};
}
