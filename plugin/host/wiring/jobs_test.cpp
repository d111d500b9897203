#include "host/wiring/jobs.h"

#include <QAbstractButton>
#include <QSessionManager>
#include <atomic>
#include <filesystem>
#include <thread>

#include "albums/album_shelf.h"
#include "batch/ui/job_manager.h"
#include "lighttable/ui/light_table_links.h"
#include "mainwindow/palette/palette_links.h"
#include "mainwindow/test_window.h"
#include "widgets/dialog_driver.h"
#include "widgets/standard/progress_window.h"

// This desktop takes the place of the one that Qt would talk to.
static bool endsSession = false;
bool QSessionManager::allowsInteraction() {
  return true;
}
void QSessionManager::release() {}
void QSessionManager::cancel() {
  endsSession = false;
}

namespace {

class WiredJobs : public MainWindowTest {
 protected:
  WiredJobs() { wireJobs(workbench, palette_, lightTable, shelf); }
  ~WiredJobs() override { emit workbench.closing(); }

  /// Tells whether the session ends after `answer`, which is empty when there must be no question.
  bool logOut(const QString& answer) {
    bool wasAsked = false;
    QTimer answering;
    answering.callOnTimeout([&] {
      for (auto* button : window.findChildren<QAbstractButton*>()) {
        if (button->text() != answer || !button->isVisible()) continue;
        wasAsked = true;
        return button->click();
      }
    });
    if (!answer.isEmpty()) answering.start(5);
    endsSession = true;
    emit qApp->commitDataRequest(*qApp->findChild<QSessionManager*>());
    EXPECT_EQ(wasAsked, !answer.isEmpty());
    return endsSession;
  }

  LightTableLinks lightTable;
  AlbumShelf shelf{at("albums")};

 private:
  PaletteLinks palette_;
};

TEST_F(WiredJobs, AnAlbumGoesIntoAJobAsItLiesThereAlsoWhileAnotherIsOpen) {
  std::string turned;
  {
    AlbumShelf yesterday(at("albums"));
    for (const char* name : {"Scans", "Zwei"}) ASSERT_TRUE(yesterday.create(name).isDone());
    const std::string folder = yesterday.folderOf("Scans");
    for (const char* name : {"a.jpg", "b.jpg"}) std::filesystem::copy(putPicture(name), folder);
    yesterday.open("Scans");
    yesterday.edit([&](Album& album) {
      std::swap(album.entries[0].place, album.entries[1].place);
      album.entries[0].orientation = PreviewOrientation{.quarterTurns = 1};
      turned = album.entries[0].path;
    });
  }
  const auto& picturesOf = workbench.findChild<JobManager*>()->links().albumPictures;
  for (const char* open : {"Zwei", "Scans"}) {
    shelf.open(open);
    const std::vector<DroppedPicture> pictures = picturesOf(shelf.folderOf("Scans"));
    ASSERT_EQ(pictures.size(), 2) << open;
    EXPECT_EQ(pictures[1].path, turned) << open;
    EXPECT_EQ(pictures[1].orientation, (PreviewOrientation{.quarterTurns = 1})) << open;
  }
}

TEST_F(WiredJobs, ADesktopThatEndsTheSessionWaitsForTheQuestionAboutAnUnsavedJob) {
  EXPECT_TRUE(logOut({}));
  OpenJob& job = workbench.findChild<JobManager*>()->job();
  job.newJob(&window);
  job.list().entries.resize(1);
  job.list().modified = true;
  EXPECT_FALSE(logOut("Abbrechen"));
  EXPECT_TRUE(job.list().modified);
  EXPECT_TRUE(logOut("Nein"));
  EXPECT_TRUE(logOut({}));
}

TEST_F(WiredJobs, ADesktopThatEndsTheSessionWaitsUntilAPictureIsWritten) {
  std::atomic<bool> isWritten = false;
  bool hasWaited = false;
  QTimer::singleShot(0, &window, [&] {
    EXPECT_TRUE(logOut({}));
    hasWaited = isWritten;
  });
  runWithProgress(&window, {}, [&](Progress&) {
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    isWritten = true;
  });
  EXPECT_TRUE(hasWaited);
}

TEST_F(WiredJobs, ADesktopThatEndsTheSessionAsksAboutTypedTexts) {
  constexpr int text = 5, strength = 6;
  for (const bool isTyped : {false, true}) {
    CblDialog dialog(&window, "Text", column({edit(text), number(strength, 0, 99)}));
    whenDialogOpens([&](CblDialog&) {
      typeText(dialog, strength, "7");
      if (isTyped) typeText(dialog, text, "Kuh");
      EXPECT_EQ(logOut(isTyped ? "Nein" : ""), !isTyped);
      dialog.sendCommand(cancelCommand);
    });
    dialog.runModal();
  }
}

}  // namespace
