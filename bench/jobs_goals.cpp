// Jobs, run by the real job manager: many photographs, a few large scans, and a long list.

#include <malloc.h>

#include <QThread>
#include <chrono>

#include "batch/job_folder.h"
#include "batch/ui/job_manager.h"
#include "desk.h"
#include "firstpicture/first_picture.h"
#include "goal.h"
#include "hold_watch.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"

namespace {

// Runs jobs in the real job manager on folders full of hard links and compares them with vips and
// with single runs of another program. `fill` replaces the job's list and waits until the files
// are added, then `run` starts the job, turns the event loop until it ends and checks each entry.
// The measurements share one home, one desk and one manager, so each fills the list anew. A folder
// is named after its number of files, so these counts must differ.
constexpr int photographWidth = 3000, photographs = 200, scans = 20, listed = 1000;

// The condition is looked at again only after events were handled, so whatever makes it true must
// also wake the event loop.
template <class Test>
void waitUntil(Test isOver) {
  while (!isOver()) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

class JobGoals {
 public:
  JobGoals() {
    require(createFolderTree(home_.at("out")), "the output folder");
    require(writeFirstPicture(home_.at("photograph.jpg"), photographWidth), "a photograph");
    require(writeFile(home_.at("output.icc"), standardProfile(StandardProfile::adobeRgb).readWholeProfile()),
            "a profile");
    // The output profile differs from the internal one, so the photographs need a real conversion.
    // The vips run uses the same output.icc.
    desk_.workbench().editPreferences([&](PreferencesRecord& preferences) {
      preferences.CMS_Profile_Internal = standardProfilePath(StandardProfile::sRgb);
      preferences.CMS_Internal_to_Output = OutputColor::profile;
      preferences.CMS_Profile_Printer = home_.at("output.icc");
    });
    jobs_.openJobList();
  }

  void measurePhotographs() {
    const std::string folder = copies("photograph.jpg", photographs);
    // As many vips processes run at once as the machine has threads, each with a single thread of
    // its own, so they don't compete for the processor. One round is enough for this long command.
    const double vips =
        shellMilliseconds("cd " + folder + " && ls | VIPS_CONCURRENCY=1 xargs -P " +
                              std::to_string(QThread::idealThreadCount()) + " -I{} vips icc_transform {} '" +
                              home_.at("out/{}[Q=90]") + "' " + home_.at("output.icc") + " --embedded",
                          1);
    showFigure("200 photographs of 6 megapixels with vips", vips, "ms");
    fill(folder, EblSaveType::jpeg, false);
    double time = 0;
    // One run gives both figures, as the lambda stores its time for the next goal.
    goal("200 photographs: memory", addedMegabytes([&] { time = run(); }), 500, "MB");
    // The figure is a ratio: 6,000 ms against 10,000 ms of vips gives 0.6 and just meets the goal.
    goal("... against vips", time / vips, 0.6, "times");
    fill(folder, EblSaveType::jpeg, true);
    goal("... with the image automatic", run() / vips, 1, "times");
  }

  void measureScans() {
    std::filesystem::create_hard_link(desk_.picture(0), home_.at("scan.tif"));
    const double single = shellMilliseconds("'" + getModuleFolder() + "deliver_file' " +
                                            home_.at("scan.tif") + " " + home_.at("single.tif"));
    fill(copies("scan.tif", scans), EblSaveType::tiff, false);
    // This has to follow `fill`, which replaces the entries.
    for (JobEntry& entry : jobs_.job().list().entries) entry.frame.bitDepth = 16;
    double time = 0;
    goal("20 scans of 24 megapixels: memory", addedMegabytes([&] { time = run(); }), 500, "MB");
    // With 1,000 ms for a single run, a job of 15,000 ms gives 15,000 / (20 * 1,000) = 0.75.
    goal("... against 20 single runs", time / (scans * single), 1, "times");
  }

  void measureLongList() {
    using namespace std::chrono;
    // Cards count in whole seconds, so the time of a file doesn't tell one picture from another.
    std::filesystem::last_write_time(home_.at("photograph.jpg"),
                                     floor<seconds>(std::filesystem::file_time_type::clock::now()));
    const std::string folder = copies("photograph.jpg", listed);
    // Lives to the end of the method, but it is read before the job file is saved and opened, so
    // their holds don't count.
    const HoldWatch watch;
    goal("1,000 photographs are listed", millisecondsOf([&] { fill(folder, EblSaveType::jpeg, true); }), 2000,
         "ms");
    for (JobEntry& entry : jobs_.job().list().entries) {  // Their thumbnails would take longer.
      entry.picture = withPrint(entry.picture, entry.filePath);
      // Without a turn of the event loop after each entry, `watch` would take the whole loop for
      // one hold.
      QApplication::processEvents();
    }
    start();
    // Once the first entry is done, the run is truly under way, so the stop meets pictures in
    // work.
    waitUntil([&] { return jobs_.job().list().entries.front().status == JobEntryStatus::done; });
    // The time lasts until the runner is idle, not just until `stop` returns.
    goal("a run is stopped", millisecondsOf([&] {
           jobs_.runner().stop();
           waitUntil([&] { return !jobs_.runner().isRunning(); });
         }),
         1000, "ms");
    goal("the longest hold of the interface", watch.longestMilliseconds(), 50, "ms");

    // A copy, so the thumbnails added here go into the saved file and not into the manager's list.
    JobList job = jobs_.job().list();
    for (JobEntry& entry : job.entries)
      entry.thumbnail = std::make_shared<Bitmap>(entryThumbnailSide, 33, 32);
    goal("that job is saved", bestMilliseconds([&] { require(saveJobFile(job, "Job").isDone(), "saving"); }),
         300, "ms");
    jobs_.job().replaceJob({});
    goal("... and opened", bestMilliseconds([&] { jobs_.job().openJobFile(nullptr, "Job"); }), 300, "ms");
  }

 private:
  /// They are links, so that they take no room.
  std::string copies(const std::string& name, int count) const {
    const std::string folder = home_.at(std::to_string(count));
    require(createFolderTree(folder), folder);
    // The number before the name keeps the links apart, as in 0photograph.jpg. A link that exists
    // already would throw.
    for (int i = 0; i < count; ++i)
      std::filesystem::create_hard_link(home_.at(name), folder + "/" + std::to_string(i) + name);
    return folder;
  }

  /// The entries have curves and sharpening.
  void fill(const std::string& folder, EblSaveType type, bool withAutomatic) {
    FrameSettings settings = desk_.workbench().frame();
    for (ChannelCurveBlock& block : settings.toneBlocks) block.contrast = 20;
    jobs_.job().replaceJob(JobList{"Job", {home_.at("out/Bild"), type}});
    jobs_.job().addFiles({{folder}}, {.settingsSet = settings, .autoFirst = withAutomatic});
    // Files are added while the event loop turns, so the list is complete only after this wait.
    waitUntil([&] { return !jobs_.job().isAdding(); });
    malloc_trim(0);  // What an earlier run has left would hide the memory of the next.
  }

  // A start that was refused must end the program. Otherwise the wait in `run` would be over at
  // once and give a splendid figure.
  void start() {
    jobs_.runner().startBatch(nullptr, {});
    require(jobs_.runner().isRunning(), "the start of a job");
  }

  // The output folder is emptied before and after, outside the timed part, so that no old results
  // stand in the way and none keep taking room. An entry that isn't done ends the program with its
  // failure.
  double run() {
    deleteFilesInFolder(home_.at("out"));
    const double time = millisecondsOf([&] {
      start();
      waitUntil([&] { return !jobs_.runner().isRunning(); });
    });
    for (const JobEntry& entry : jobs_.job().list().entries)
      require(entry.status == JobEntryStatus::done, entry.failure);
    deleteFilesInFolder(home_.at("out"));
    return time;
  }

  // The order of these members matters: `home_` sets the HOME variable before the desk is made,
  // and the manager needs the desk's workbench.
  const GoalHome home_;
  Desk desk_;
  JobManager& jobs_ = *new JobManager(desk_.workbench());
};

}  // namespace

int main() {
  JobGoals goals;
  goals.measurePhotographs();
  goals.measureScans();
  goals.measureLongList();
  return goalsResult();
}
