// Hot folders with their real window: how soon results stand, what watching costs, and whether a long night
// leaves anything behind.

#include <QApplication>
#include <QTimer>
#include <ctime>

#include "batch/hotfolder/hot_folder_controller.h"
#include "batch/hotfolder/hot_folder_list.h"
#include "bench/goal.h"
#include "dialoglibrary/qt_library.h"
#include "firstpicture/first_picture.h"
#include "qtdialogs/ui/hot_folder_dialog.h"
#include "qtdialogs/ui/test_library.h"

namespace {

namespace fs = std::filesystem;

// Runs the real hot folder controller on a list of folders, links pictures into the first one and
// waits until enough results are counted. The measuring functions run from a timer inside the
// controller's event loop, while its callback raises `Studio::written`. Both counters in `Studio`
// only grow, so every wait compares totals since the start. Watching is measured first, before a
// picture is dropped, and the night comes last.
constexpr int photographWidth = 3000, photographCount = 200;
/// The night's pictures are tiny, so that it passes in seconds.
constexpr int nightWidth = 60, nightCount = 10'000;

// `clock` adds up the processor time of all threads in the process, so work on the pool counts as
// well as that of the interface.
double processorMilliseconds() {
  return 1000.0 * double(std::clock()) / CLOCKS_PER_SEC;
}

/// Each thread of the pool holds a descriptor that is no file, and the pool's size varies.
std::ptrdiff_t openFiles() {
  // A link to an open file reads as an absolute path, while a socket reads as `socket:[...]` and
  // is left out. The listing's own descriptor counts in both readings and cancels out in their
  // difference.
  return std::ranges::count_if(fs::directory_iterator("/proc/self/fd"),
                               [](const fs::directory_entry& descriptor) {
                                 // A descriptor that another thread closes between the listing and
                                 // this call gives an empty path here, which isn't absolute,
                                 // instead of an exception.
                                 std::error_code closed;
                                 return fs::read_symlink(descriptor, closed).is_absolute();
                               });
}

// Turns a nested event loop, so that the controller's timers and callbacks go on. A plain sleep
// would hold them up.
void wait(int milliseconds) {
  QEventLoop loop;
  QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
  loop.exec();
}

class Studio {
 public:
  explicit Studio(const GoalHome& home) : home_(home) {
    constexpr int otherFilesEach = 10;
    for (int number = 0; number < mostHotFolders; ++number) {
      HotFolderRecord& entry = entries_.emplace_back();
      entry.inputFolder = folder("in" + std::to_string(number));
      // All entries share one output and one archive folder. `folder` may be called again for a
      // folder that exists, since `create_directory` then does nothing.
      entry.outputFolder = folder("out");
      entry.archiveFolder = folder("archive");
      for (int other = 0; other < otherFilesEach; ++other)
        std::ofstream(entry.inputFolder + "notes " + std::to_string(other) + ".txt") << "x";
    }
    // The controller in `main` isn't handed these entries, so the list is saved before it is made.
    require(saveHotFolderJobs(entries_).isDone(), "the list");
  }

  /// The same work as a job does it.
  double jobMilliseconds(const PictureDocument& open, int count) const {
    const HotFolderRecipe recipe = makeHotFolderRecipe(entries_[0], open, open.preferences());
    const std::string output = folder("job of " + std::to_string(count));
    return millisecondsOf([&] {
      constexpr int entriesAtOnce = 6;
      TaskGroup tasks({.atOnce = entriesAtOnce});
      for (int number = 0; number < count; ++number) {
        // `number` is captured by value because the loop goes on while tasks run. The recipe and
        // the output path are captured by reference and must outlive the tasks.
        tasks.start(
            [&, number](Progress& progress) {
              // Every task plans the same source picture, so each result gets a numbered target of
              // its own.
              FrameFile file = planHotFolderFile(recipe, open.image().path, progress);
              file.target.path = output + std::to_string(number) + ".jpg";
              return writeFrameFile(file, progress);
            },
            [](const Outcome& outcome) { require(outcome.isDone(), outcome.reason); });
      }
      // This is part of the timed work, so the figure lasts until the tasks are finished and not
      // just started.
      tasks.finish();
    });
  }

  // Hard links appear with their full content at once and need no time for copying. The numbers go
  // on from call to call, so no name repeats: after 1 and 200 photographs the night begins with
  // 202.jpg.
  void drop(const std::string& picture, int count) {
    for (int number = 0; number < count; ++number)
      fs::create_hard_link(picture, entries_[0].inputFolder + std::to_string(++dropped_) + ".jpg");
  }
  /// Gives the longest time for which the window didn't answer.
  double waitForResults(int missing = 0) const {
    double longestPause = 0;
    // Each turn asks for 2 ms, so an idle window gives about 2. With 10,201 files dropped and
    // 8,000 allowed to be missing, the loop ends at 2,201 results.
    while (written < dropped_ - missing)
      longestPause = std::max(longestPause, millisecondsOf([] { wait(2); }));
    return longestPause;
  }

  int written = 0;

 private:
  std::string folder(const std::string& name) const {
    fs::create_directory(home_.at(name));
    return home_.at(name + "/");
  }

  // Only a reference, so the home must outlive the studio.
  const GoalHome& home_;
  std::vector<HotFolderRecord> entries_;
  int dropped_ = 0;
};

// The first wait lets the start of the window settle. Then 30 ms of processor time in 3,000 ms
// make 1 %.
void measureWatching() {
  constexpr int period = 3000;
  wait(500);
  const double before = processorMilliseconds();
  wait(period);
  goal("watching 100 folders with 1,000 other files", 100 * (processorMilliseconds() - before) / period, 1,
       "%");
}

// The peak is read before `jobMilliseconds` runs, because those jobs work in the same process and
// would raise it. `pause` is overwritten by each arrival, so the one reported belongs to the 200
// photographs.
void measurePhotographs(Studio& studio, const PictureDocument& open) {
  double pause = 0;
  const auto arrivalOf = [&](int count) {
    studio.drop(open.image().path, count);
    return millisecondsOf([&] { pause = studio.waitForResults(); });
  };
  std::ofstream("/proc/self/clear_refs") << "5";  // Drawing the photograph doesn't count.
  showFigure("memory while watching", processMegabytes("VmRSS:"), "MB");
  const double one = arrivalOf(1), all = arrivalOf(photographCount);
  goal("most memory with 200 photographs", processMegabytes("VmHWM:"), 500, "MB");
  goal("longest pause of the window meanwhile", pause, 50, "ms");
  // Subtracting the job's own time leaves what the hot folder adds: 5,900 ms for the arrival and
  // 400 ms for the job give 5,500.
  goal("one photograph, beyond its own run", one - studio.jobMilliseconds(open, 1), 5600, "ms");
  goal("200 photographs, beyond the same job", all - studio.jobMilliseconds(open, photographCount), 6000,
       "ms");
}

void measureNight(Studio& studio, const std::string& picture) {
  studio.drop(picture, nightCount);
  const std::ptrdiff_t filesBefore = openFiles();
  // Returns once 2,000 of the 10,000 files are done, so that memory taken while the work gets
  // going isn't mistaken for growth over the rest.
  double pause = studio.waitForResults(nightCount * 4 / 5);
  const double memoryBefore = processMegabytes("VmRSS:");
  pause = std::max(pause, studio.waitForResults());
  goal("longest pause of the window with 10,000 files", pause, 50, "ms");
  goal("memory at their end", processMegabytes("VmRSS:"), 500, "MB");
  goal("memory grown over the last 8,000 files", processMegabytes("VmRSS:") - memoryBefore, 5, "MB");
  // A look at a folder may be under way.
  goal("open files grown", double(openFiles() - filesBefore), 1, "");
}

}  // namespace

int main(int argumentCount, char** arguments) {
  const GoalHome home;
  // Qt reads this when the application object is made, so it must be set before.
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  const QApplication application(argumentCount, arguments);
  require(isHotFolderAvailable(), "the dialog library");
  require(writeFirstPicture(home.at("photograph.jpg"), photographWidth) &&
              writeFirstPicture(home.at("tiny.jpg"), nightWidth),
          "the pictures");
  Progress unwatched;
  const PictureDocument open = openPictureDocument(home.at("photograph.jpg"), UserSettings(), unwatched);
  Studio studio(home);

  const RunningQtLibrary library;
  // The timer can't fire before an event loop turns, which happens inside `run` below, when the
  // window is there to be found.
  QTimer::singleShot(0, [&] {
    CblDialog* window = findShownWindow("Brightlane Pallantor");
    window->sendCommand(HotFolderDialog::start);
    measureWatching();
    measurePhotographs(studio, open);
    measureNight(studio, home.at("tiny.jpg"));
    window->close();
  });
  HotFolderController(open, {.fileWritten = [&](const std::string&) { ++studio.written; }}).run();
  return goalsResult();
}
