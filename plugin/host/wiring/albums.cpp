#include "host/wiring/albums.h"

#include "albums/album_output_flag.h"
#include "albums/album_shelf.h"
#include "albums/ui/album_dialogs.h"
#include "host/wiring/captions.h"
#include "imagefiles/ui/album_row.h"
#include "mainwindow/main_workbench.h"
#include "platform/string_table.h"
#include "session/session.h"
#include "widgets/standard/progress_window.h"
#include "widgets/windows/program_windows.h"

namespace {

class WiredAlbums : public QObject {
 public:
  explicit WiredAlbums(MainWorkbench& workbench)
      : QObject(&workbench), shelf(workbench.preferences().Special_Album_Folder) {
    shelf.runLongWork = [](const std::function<void()>& work) {
      runWithProgress(getOwnerWindow(),
                      {.message = stringText(Text::processing), .canCancel = false, .compact = true},
                      [&](Progress&) { work(); });
    };
    connect(&workbench, &Workbench::preferencesChanged, this,
            [this, &workbench] { shelf.changeRoot(workbench.preferences().Special_Album_Folder); });
    shelf.onCaptionTyped = [&workbench](const CaptionReport& report) {
      followCaptionOfOpenPicture(workbench, report.made);
      if (report.someTakeNoData) renameNoticeFor(getOwnerWindow())();
    };
    const auto albumOfOpenPicture = [this, &session = workbench.session()] {
      const bool isFromAlbum = readAlbumOutputFlag(session.deviceStore());
      return isFromAlbum ? shelf.nameOfFolder(splitPath(session.image().path).folder) : std::string();
    };
    setAlbumLinks({.albums = [this] { return shelf.folders(); },
                   .currentAlbum = [this] { return shelf.current().name; },
                   .albumOfOpenPicture = albumOfOpenPicture,
                   .createNewAlbum = [this](QWidget* owner) { return createNewAlbum(owner, shelf); },
                   .onFileSaved = [this](const std::string& path) { shelf.noteSavedFile(path); }});
  }
  ~WiredAlbums() override { setAlbumLinks({}); }

  AlbumShelf shelf;
};

}  // namespace

AlbumShelf& wireAlbums(MainWorkbench& workbench) {
  return (new WiredAlbums(workbench))->shelf;
}
