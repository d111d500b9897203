#include "lighttable/ui/file_actions.h"

#include <algorithm>
#include <filesystem>
#include <unordered_set>

#include "albums/album_transfers.h"
#include "filing/followers.h"
#include "platform/files/paths.h"
#include "platform/files/unfinished_files.h"
#include "platform/string_table.h"
#include "platform/text.h"
#include "thumbnails/file_facts.h"
#include "thumbnails/folder_listing.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/progress_window.h"

namespace {

void trashAndTell(QWidget* owner, const std::vector<std::string>& paths) {
  const auto results = runWithProgress(owner, {.message = "In den Papierkorb legen...", .compact = true},
                                       [&](Progress& progress) {
                                         std::vector<FiledPicture> trashed;
                                         for (const std::string& path : paths) {
                                           if (progress.update(std::ssize(trashed), std::ssize(paths))) break;
                                           trashed.push_back(trashPicture(path));
                                         }
                                         return trashed;
                                       });
  followPictures(results);
  const std::string message = describeFailures(failuresOf(results), "in den Papierkorb gelegt werden");
  if (!message.empty()) showError(message, owner);
}

/// Links on the way to it don't count; the last name does, also when it is a link's.
std::filesystem::path placeOnDisk(const std::filesystem::path& path) {
  std::error_code ignored;
  return std::filesystem::weakly_canonical(path.parent_path(), ignored) / path.filename();
}

}  // namespace

/// Whoever turns a few pictures goes on at once, and his clicks wait for their end. Whoever turns many waits
/// himself, and may want to cancel.
constexpr std::size_t mostThatWait = 20;

TurnedPictures turnPictures(QWidget* owner, const ListedPictures& pictures, const OrientationChange& change,
                            const TurnFile& turnFile) {
  TurnedPictures turned;
  std::vector<FileFailure> failures;
  runWithProgress(
      owner,
      {.message = stringText(Text::transformingJpeg),
       .canCancel = pictures.size() > mostThatWait,
       .compact = true},
      [&](Progress& progress) {
        std::unordered_set<std::string> doneFiles;  // A link and its target are one file.
        std::unordered_set<std::string> sweptFolders;
        for (std::int64_t done = 0; const ListedPicture& picture : pictures) {
          if (progress.update(done++, std::ssize(pictures))) break;
          const std::string file = resolveShortcut(picture.path);
          if (sweptFolders.insert(splitPath(file).folder).second) sweepUnfinishedFilesBeside(file);
          const PreviewOrientation own = readFileOrientation(file),
                                   shown = change(picture.orientation.value_or(own));
          if (!isJpegPath(picture.path)) {
            turned.onScreen.push_back({picture.path});
            if (orientationEntry(shown) != orientationEntry(own)) turned.onScreen.back().orientation = shown;
          } else if (const Outcome outcome = doneFiles.contains(file) ? Outcome() : turnFile(file, shown);
                     outcome.isDone()) {
            doneFiles.insert(file);
            turned.onDisk.push_back(picture.path);
          } else {
            failures.push_back({picture.path, outcome.reason});
          }
        }
      });
  if (!failures.empty()) showError(describeFailures(failures, "gedreht oder gespiegelt werden"), owner);
  return turned;
}

void deleteFilesAfterAsking(QWidget* owner, std::vector<std::string> paths, const std::string& openPath) {
  if (paths.empty()) return;
  // An album's copy has the name of the original.
  const std::string from = " aus „" + textFromBytes(getFileNamePart(getFolderOfPath(paths.front()))) + "“";
  const std::string which = paths.size() == 1
                                ? "„" + textFromBytes(getFileNamePart(paths.front())) + "“" + from + " kommt"
                                : std::to_string(paths.size()) + " Dateien" + from + " kommen";
  const std::string question = stringText(Text::askDeleteFiles) + "\n\n" + which + " in den Papierkorb.";
  if (askYesNo(Text::warningCaption, question, owner) != Answer::yes) return;
  const auto open =
      std::ranges::find_if(paths, [&, name = getFileNamePart(openPath)](const std::string& path) {
        return getFileNamePart(path) == name && placeOnDisk(path) == placeOnDisk(openPath);
      });
  if (open != paths.end() && askYesNo(Text::warningCaption, Text::askDeleteOpenPicture, owner) != Answer::yes)
    paths.erase(open);
  trashAndTell(owner, paths);
}

bool deleteFolderWithConfirmation(QWidget* owner, const std::string& folder,
                                  const std::string& albumsFolder) {
  std::error_code ignored;
  const std::string albums = joinPath(std::filesystem::weakly_canonical(albumsFolder, ignored).string(), "");
  if (albums.starts_with(joinPath(placeOnDisk(folder).string(), ""))) {
    showError("In diesem Ordner liegen die Alben. Er lässt sich hier nicht löschen.", owner);
    return false;
  }
  const std::string question = stringText(Text::askDeleteFolder) + "\n\n„" + textFromBytes(folder) +
                               "“ kommt mit allem, was er enthält, in den Papierkorb." +
                               describeUnseenFiles(folder);
  if (askYesNo(Text::warningCaption, question, owner) != Answer::yes) return false;
  trashAndTell(owner, {folder});
  return !std::filesystem::exists(folder, ignored);
}
