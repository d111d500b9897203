// Measures the light table on 10,000 JPEG files of 24 million pixels, in a window of 1920 x 1080.

#include <QApplication>
#include <QScrollBar>
#include <QThread>
#include <random>

#include "albums/album_shelf.h"
#include "bench/goal.h"
#include "bench/hold_watch.h"
#include "browser/folder_list.h"
#include "browser/navigator.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/jpeg/jpeg_codec.h"
#include "lighttable/ui/album_pane.h"
#include "lighttable/ui/light_table_items.h"
#include "lighttable/ui/light_table_window.h"
#include "lighttable/ui/overview_pane.h"
#include "lighttable/ui/zoom_pane.h"
#include "platform/files/files.h"
#include "widgets/look/look.h"

namespace {

// Times the light table from outside, as a user would meet it. `main` makes one large photograph,
// fills folders with hard links to it and runs the measurements in turn; each opens its own
// `Table` on the shared `GoalHome` and hands its figures to `goal`. The waiting goes through
// `millisecondsUntil`, which keeps the event loop running until a condition holds. The order
// matters: the second visit relies on the first having shown the same folder, and the peak of
// memory that the large view reports covers all that ran before it.
constexpr int manyFiles = 10'000, fewFiles = 200, albumFiles = 5000;
constexpr QSize screenSize(1920, 1080);

/// Soft waves with grain, which compress about as a photograph does.
void writePhoto(const std::string& path, int width, int height) {
  Bitmap photo(width, height, 24);
  // The generator keeps its default seed, so each run makes the same picture.
  std::minstd_rand grain;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const int noise = int(grain() % 12);
      // The factor 1200 / width ties the waves to the picture, not to its pixels: along a row the
      // first channel repeats after 1600 pixels at a width of 6000, and a small copy shows as many
      // waves. The folded wave gives 0 to 160, so with 40 and a noise of 0 to 11 a sample stays
      // within 40 to 211 and never wraps in its 8 bits.
      for (int channel = 0; channel < 3; ++channel)
        photo.pixel(x, y)[channel] = std::uint8_t(
            40 + std::abs((x * (channel + 1) + y * (3 - channel)) * 1200 / width % 320 - 160) + noise);
    }
  }
  require(writeFile(path, writeJpegBitmap(photo, 92)), path);
}

/// Hard links take no room, and are read as any other files.
std::string folderOfCopies(const std::string& folder, const std::string& photo, int count) {
  std::filesystem::create_directories(folder);
  // Counting from 10,000 gives all names five digits, so that their alphabetical order is the
  // order in which they were made. A hard link needs its folder on the same file system as the
  // photograph.
  for (int i = 0; i < count; ++i)
    std::filesystem::create_hard_link(photo, folder + "/IMG_" + std::to_string(10'000 + i) + ".jpg");
  return folder;
}

// Calls `begin`, then handles events until `isDone` holds, and returns the time of both. `begin`
// may be empty, which measures only the rest of a wait that is already under way.
double millisecondsUntil(const std::function<void()>& begin, const std::function<bool()>& isDone) {
  return millisecondsOf([&] {
    // WaitForMoreEvents sleeps until an event comes. The timer wakes it every 2 ms, so that
    // `isDone` is asked again even when its answer changes without an event.
    QTimer waking;
    waking.start(2);
    for (begin(); !isDone();) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // One more round counts the events that are still queued, and is the only round when `isDone`
    // holds at once.
    QApplication::processEvents();
  });
}

/// The light table as it is after a start of the program.
struct Table {
  explicit Table(const GoalHome& home) : shelf(home.at("")) {
    require(store.open(home.at("store.prf")) == StoreStatus::open, "the store");
    window.emplace(store, shelf, supply, links, home.at("empty"));
    window->resize(screenSize);
    // Waits for the window to settle, so that the cost of the start does not fall into the first
    // measurement.
    millisecondsUntil([&] { window->showLightTable(supply); }, [&] { return window->isSettled(); });
  }

  CblOverviewPane& overview() { return window->overview(); }

  TaggedRecordFile store;
  AlbumShelf shelf;
  PictureSupply supply{ThumbnailService({}), ScreenColors(standardProfile(StandardProfile::sRgb))};
  LightTableLinks links;
  // Optional, because it can be built only after the store is open. As the last member it is
  // destroyed first, while the objects that it was given still exist.
  std::optional<LightTableWindow> window;
};

void measureFullThumbnails(const GoalHome& home, const std::string& folder) {
  // xargs keeps one process per core busy, so the tools that we compare with use the whole machine
  // too.
  const std::string onAllCores =
      "ls " + folder + "/*.jpg | xargs -P " + std::to_string(QThread::idealThreadCount());
  const double djpeg = shellMilliseconds(onAllCores + " -n 1 djpeg -scale 1/8 -outfile /dev/null", 1);
  const double vips =
      shellMilliseconds(onAllCores + " -n 5 vipsthumbnail -s 512 -o " + home.at("vips/%s.jpg"), 1);
  Table table(home);
  const double own =
      millisecondsUntil([&] { table.window->showFolder(folder); },
                        [&] { return !table.overview().isLoading() && !table.overview().isReading(); });
  goal("full thumbnails of 200 files, against djpeg -scale 1/8", own / djpeg, 1.3, "x");
  goal("full thumbnails of 200 files, against vipsthumbnail", own / vips, 1, "x");
}

void measureFirstVisit(const GoalHome& home, const std::string& folder) {
  Table table(home);
  CblOverviewPane& overview = table.overview();
  // Watches from the first display of the folder to the end of the scrolling, so the longest hold
  // may come from either.
  const HoldWatch watch;
  const double cells =
      millisecondsUntil([&] { table.window->showFolder(folder); }, [&] { return !overview.isLoading(); });
  require(overview.elements().size() == manyFiles, "all cells");
  goal("all cells stand", cells, 200, "ms");
  // The wait starts when the cells stand, so their time is added to count from the opening of the
  // folder.
  goal("the visible thumbnails stand",
       cells + millisecondsUntil([] {}, [&] { return overview.showsAllThumbnails(); }), 400, "ms");
  millisecondsUntil([] {}, [&] { return overview.showsAllThumbnails(true); });

  table.window->changeLayout([](LightTableLayout& layout) { layout.overviewSizeStep = largestSizeStep; });
  std::vector<double> steps;
  for (QScrollBar* bar = overview.verticalScrollBar(); bar->value() < bar->maximum();) {
    // Only the scroll and the immediate repaint are timed. The wait for the thumbnails of the new
    // page comes after it and stays out of `steps`.
    steps.push_back(millisecondsOf([&] {
      bar->triggerAction(QScrollBar::SliderPageStepAdd);
      overview.viewport()->repaint();
    }));
    millisecondsUntil([] {}, [&] { return overview.showsAllThumbnails(); });
  }
  std::ranges::sort(steps);
  // The steps are sorted upwards: of 200 steps this takes number 190 counted from 0, so nine
  // slower ones are passed over.
  goal("a scroll step of a page while thumbnails are read, 95 of 100", steps[steps.size() * 95 / 100], 16,
       "ms");
  goal("the longest hold of the interface", watch.longestMilliseconds(), 50, "ms");
  goal("memory after scrolling through all", processMegabytes("VmRSS:"), 300, "MB");
}

void measureSecondVisit(const GoalHome& home, const std::string& folder) {
  Table table(home);
  goal("a second visit is complete",
       millisecondsUntil(
           [&] { table.window->showFolder(folder); },
           [&] { return !table.overview().isLoading() && table.overview().showsAllThumbnails(true); }),
       300, "ms");
}

void measureNavigator(const GoalHome& home, const std::string& folder) {
  Table table(home);
  auto* navigator = item<CblFolderPathField>(*table.window, light_table::navigator);
  const CblFolderDropList& list = navigator->list();
  const HoldWatch watch;
  millisecondsUntil([&] { navigator->showFolder(folder); },
                    [&] { return list.model()->rowCount(list.rootIndex()) == manyFiles; });
  QElapsedTimer sorting;
  // Stays in the event loop for 200 ms after the last row has come, so that the watch also sees
  // the sorting that follows.
  millisecondsUntil([&] { sorting.start(); }, [&] { return sorting.hasExpired(200); });
  goal("the longest hold while the navigator lists the files", watch.longestMilliseconds(), 50, "ms");
}

void measureLargeView(const GoalHome& home, const std::string& folder, const std::string& photo) {
  const double djpeg = shellMilliseconds("djpeg -outfile /dev/null " + photo);
  Table table(home);
  CblOverviewPane& overview = table.overview();
  millisecondsUntil([&] { table.window->showFolder(folder); }, [&] { return table.window->isSettled(); });
  CblPreviewZoomPane view(&table.supply);
  view.resize(screenSize);
  view.show();
  // Repaints at once, so that a measured time includes the drawing and not just the request for
  // it.
  const auto showPicture = [&](std::size_t index) {
    view.showItemInZoom(overview, overview.elements()[index].file.path);
    view.repaint();
  };
  const auto isSharp = [&] { return view.isSharp(); };
  const auto rest = [&] { millisecondsUntil([] {}, [&] { return !view.isReading(); }); };
  // Brings the view to rest on the first picture, so that the jump to number 10 competes with no
  // reading left over.
  millisecondsUntil([&] { showPicture(0); }, isSharp);
  rest();
  const double thumbnail = millisecondsOf([&] { showPicture(10); });
  goal("next picture: its thumbnail", thumbnail, 30, "ms");
  // Adds the time of the thumbnail, because the wait for sharpness begins only after it.
  goal("next picture: sharp, against djpeg", (thumbnail + millisecondsUntil([] {}, isSharp)) / djpeg, 1.5,
       "x");
  rest();
  // Number 11 follows the picture on show, and `rest` has just given the view time to read ahead.
  goal("next picture: sharp, when it was read ahead", millisecondsUntil([&] { showPicture(11); }, isSharp),
       50, "ms");
  // The condition holds at once, so each of the 48 pictures gets a single round of events before
  // the next replaces it, as with a held key.
  for (std::size_t index = 12; index < 60; ++index)
    millisecondsUntil([&] { showPicture(index); }, [] { return true; });
  goal("sharp after a held key, against djpeg", millisecondsUntil([] {}, isSharp) / djpeg, 1.5, "x");
  // The magnifier must have delivered a picture before the memory is read, or its share would be
  // missing.
  millisecondsUntil([] {}, [&] { return !view.drawMagnifier({}, {280, 280}).isNull(); });
  goal("memory with the large view and its magnifier", processMegabytes("VmHWM:"), 600, "MB");
}

void measureAlbumPane(const GoalHome& home, const std::string& photo) {
  Table table(home);
  folderOfCopies(table.shelf.folderOf("Large"), photo, albumFiles);
  table.shelf.open("Large");
  table.shelf.open("");
  // Changes to an album are timed with one round of events after them, which includes the painting
  // they have queued.
  const auto shown = [&](const std::function<void()>& change) {
    return millisecondsUntil(change, [] { return true; });
  };
  CblAlbumPane& pane = table.window->album();
  goal("an album of 5,000 pictures is shown", shown([&] { table.shelf.open("Large"); }), 300, "ms");
  goal("it is sorted and shown", shown([&] { pane.sortAndArrange(SortMode::date); }), 200, "ms");
  goal("one of its pictures is moved", shown([&] {
         pane.placeItems({{pane.elements()[7].file.path, {}, Point{55, 55}}});
       }),
       50, "ms");
}

}  // namespace

int main(int count, char** arguments) {
  const GoalHome home;
  // Must precede QApplication, which picks its platform when it is built. The 0 leaves a value
  // from the environment in force, so the run can still be watched on a real screen.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  QApplication application(count, arguments);
  applyLook(application);
  const std::string photo = home.at("photo.jpg");
  writePhoto(photo, 6000, 4000);
  writePhoto(home.at("small.jpg"), 160, 107);
  // Marks the photograph as sRGB and embeds the small picture as its Exif thumbnail. This has to
  // happen before the links are made: exiftool puts a new file in the place of the old one, and
  // earlier links would keep the old contents.
  runShell("exiftool -q -overwrite_original -ColorSpace#=1 '-ThumbnailImage<=" + home.at("small.jpg") + "' " +
           photo + " && mkdir " + home.at("empty") + " " + home.at("vips"));
  const std::string many = folderOfCopies(home.at("shoots/many"), photo, manyFiles);

  measureFirstVisit(home, many);
  measureSecondVisit(home, many);
  measureNavigator(home, many);
  measureLargeView(home, many, photo);
  measureFullThumbnails(home, folderOfCopies(home.at("shoots/few"), photo, fewFiles));
  measureAlbumPane(home, photo);
  return goalsResult();
}
