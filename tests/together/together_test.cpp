/*
 * Runs the program's background work side by side and checks that nothing gets lost. The fixture
 * prepares eight copies of a picture and builds jobs from them; the tests start jobs together with
 * album copies and thumbnails, or with watched folders, and then turn the event loop until the
 * work has ended. Only then are the counts compared.
 */
#include <oneapi/tbb/global_control.h>

#include <QCoreApplication>
#include <QDeadlineTimer>

#include "albums/album_shelf.h"
#include "batch/hotfolder/hot_folder_watch.h"
#include "batch/test_jobs.h"
#include "thumbnails/thumbnail_service.h"

namespace {

#ifdef __SANITIZE_THREAD__
// oneTBB isn't built for the check, which would take each hand-over of rows to a worker for a race.
const tbb::global_control noWorkers(tbb::global_control::max_allowed_parallelism, 1);
#endif

/// A user who starts everything at once.
class Together : public JobTest {
 protected:
  Together() {
    pictures = copiesIn("in");
    FrameSettings& frame = session.frames().front();
    frame.filterMode = EblFilterMode::unsharpMask;
    frame.colorLayers.layers[0].sixSectorValues.fill(40);
  }

  // Gives the paths from 0.jpg to 7.jpg in the folder. createFolderTree runs again for each copy,
  // so it has to succeed on a folder that exists.
  std::vector<std::string> copiesIn(const std::string& folder) const {
    std::vector<std::string> copies;
    for (int i = 0; i < pictureCount; ++i) {
      copies.push_back(at(folder + "/" + std::to_string(i) + ".jpg"));
      EXPECT_TRUE(createFolderTree(at(folder)) && copyFileWithProgress(at("picture.jpg"), copies.back()));
    }
    return copies;
  }

  // Each job writes into a folder of its own name, so two jobs can share the same input pictures
  // without meeting in their output.
  JobList jobOf(const std::string& name) const {
    EXPECT_TRUE(createFolderTree(at(name)));
    JobList list{name, {at(name + "/Bild"), EblSaveType::jpeg}};
    const FileEntryMaker maker(session.document(), {});
    for (const std::string& path : pictures) list.append({maker.entryOfFile(path)});
    return list;
  }
  JobRun::Listener listener() {
    return {.progressed = [this](double fraction) { lastFraction = fraction; }};
  }

  static constexpr int pictureCount = 8;
  // QCoreApplication keeps a reference to this count, so it must be declared before the
  // application and outlive it.
  int argumentCount = 0;
  QCoreApplication application{argumentCount, nullptr};
  std::vector<std::string> pictures;
  double lastFraction = 0;
};

TEST_F(Together, TwoJobsACopyAndThumbnailsAllArrive) {
  JobList first = jobOf("Eins"), second = jobOf("Zwei");
  JobRun firstRun(first, planOf(first), {session.settings(), session.image().path}, listener());
  JobRun secondRun(second, planOf(second), {session.settings(), session.image().path}, listener());
  AlbumShelf shelf(at("root"));
  shelf.open("Reise");
  // One call per picture, so the shelf is handed eight separate additions while the jobs run.
  for (const std::string& path : pictures) shelf.addPictures(shelf.current().name, {{path}});
  const ThumbnailService thumbnails(session.runSettings(), at("thumbnails.db"));
  int thumbnailCount = 0;
  TaskGroup looking;
  for (const std::string& path : pictures) {
    // The work holds its own copies of the service and the path. The second function counts into a
    // local, which stays alive because the loop below waits for `looking`; a thumbnail without
    // pixels adds 0.
    looking.start([=](Progress&) { return thumbnails.loadThumbnail(path, 100); },
                  [&](const Outcome&, const Thumbnail& found) { thumbnailCount += found.pixels != nullptr; });
  }

  // The preferences change and a picture opens before the loop has waited for any of the work
  // started above.
  session.editPreferences([](PreferencesRecord& preferences) { preferences.General_Gamma_R = 1.8; });
  EXPECT_TRUE(session.openPicture(pictures.front()).isDone());
  while (!firstRun.hasEnded() || !secondRun.hasEnded() || looking.isBusy() || shelf.copies().isBusy())
    QCoreApplication::processEvents();
  EXPECT_EQ(firstRun.writtenCount(), pictureCount);
  EXPECT_EQ(secondRun.writtenCount(), pictureCount);
  EXPECT_EQ(shelf.current().shownCount(), pictureCount);
  EXPECT_EQ(thumbnailCount, pictureCount);
}

TEST_F(Together, HotFoldersTakeTheirPicturesDuringAJob) {
  std::vector<HotFolderRecipe> recipes;
  // Both folders hold the names 0.jpg to 7.jpg and share the output and archive folders, so 16
  // pictures arrive there under 8 distinct names.
  for (const std::string name : {"a", "b"}) {
    HotFolderRecord entry;
    entry.name = name;
    entry.inputFolder = at(name);
    entry.outputFolder = at("out");
    entry.archiveFolder = at("archive");
    copiesIn(name);
    recipes.push_back(makeHotFolderRecipe(entry, session.document(), session.preferences()));
  }
  ASSERT_TRUE(createFolderTree(at("archive")));
  JobList list = jobOf("Eins");
  JobRun run(list, planOf(list), {session.settings(), session.image().path}, listener());

  HotFolderWatch::Time now;
  int written = 0;
  // The watch reads its time from `now`, which the loop moves on by hand. Both captured variables
  // are declared before the watch and so outlive it.
  HotFolderWatch watch({.fileWritten = [&](auto&) { ++written; }}, [&] { return now; });
  watch.start(recipes);
  // This one runs in real time: if pictures fail to arrive, the loop ends after five minutes and
  // the counts below fail instead of the test hanging.
  const QDeadlineTimer deadline(std::chrono::minutes(5));
  while ((written < 2 * pictureCount || !run.hasEnded()) && !deadline.hasExpired()) {
    // The clock moves before the watch looks. Twelve turns make a minute for the watch, though
    // each handles events for about 100 ms at most.
    now += std::chrono::seconds(5);
    watch.look();
    QCoreApplication::processEvents(QEventLoop::AllEvents, 100);
  }
  EXPECT_EQ(written, 2 * pictureCount);
  EXPECT_EQ(run.writtenCount(), pictureCount);
  watch.stop();
  watch.finish();
}

}  // namespace
