// From the scan of a printer's target to its profile, and the edit of that profile.

#include <QtCore/qtestsupport_core.h>
#include <QApplication>

#include "bench/goal.h"
#include "host/wiring/frame_finder.h"
#include "host/wiring/printer_profiling.h"
#include "mainwindow/main_window.h"
#include "qtdialogs/profiling/neutrality_edit.h"
#include "qtdialogs/profiling/printer_profile.h"
#include "qtdialogs/profiling/profiling_patches.h"
#include "qtdialogs/profiling/ui/profile_editor.h"
#include "session/session.h"
#include "tests/profiling/test_scan.h"

namespace {

// Follows a simulated scan of the target through the real window to a finished profile.
// findAndMeasure opens the scan, finds the target and returns its Lab values, which feed both the
// timed builds and the cancelled ones. The bytes of the last timed build then become the source of
// the editor's goals, so main's steps depend on their order.
std::vector<Vector3> findAndMeasure(const std::string& path) {
  Session session{HostFacts{}};
  require(session.openPicture(path).isDone(), "opening the scan");
  MainWindow window(session);
  window.resize(1600, 1000);
  window.show();
  // Waits while events are still handled, for a minute at most; the finding starts from a settled
  // preview.
  require(QTest::qWaitFor([&] { return window.isSettled(); }, 60000), "the preview");

  std::optional<std::vector<Vector3>> lab;
  const double finding = bestMilliseconds([&] { findTargetFrame(window.workbench()); });
  // The frame comes from the workbench that the finding has worked on, so this has to run second.
  const double measuring = bestMilliseconds([&] {
    Progress progress;
    lab = measureTargetInFrame(session.orderFor(window.workbench().frame()), layOutPatches(1008), progress);
  });
  require(lab.has_value(), "measuring the target");
  // Both best times add up: 40 ms and 900 ms give 940 and meet this goal as well as the next.
  goal("find and measure an A4 scan of 300 ppi", finding + measuring, 1000, "ms");
  goal("the interface is held while the target is found", finding, 50, "ms");
  return *lab;
}

/// Cancels builds at several moments, and gives the longest time that one went on.
double slowestStop(const std::vector<Vector3>& lab) {
  using Clock = std::chrono::steady_clock;
  Clock::duration slowest{};
  for (const float fraction : {0.0F, 0.05F, 0.1F, 0.5F, 0.8F, 0.9F}) {
    Clock::time_point cancelled;
    Progress progress([&](const ProgressState& state) {
      // Cancels at the first report that reaches the fraction; for 0.5, a report of 0.48 passes
      // and one of 0.52 cancels. Later reports return early, or they would move the start of the
      // measured time.
      if (state.fraction < fraction || progress.cancelled()) return;
      cancelled = Clock::now();
      progress.cancel();
    });
    require(attempt([&] { buildPrinterProfile(makeProfilingPatches(), lab, progress); }).isCancelled(),
            "stopping");
    // The clock is read after the build has returned, so the unwinding counts too.
    slowest = std::max(slowest, Clock::now() - cancelled);
  }
  return std::chrono::duration<double, std::milli>(slowest).count();
}

}  // namespace

int main(int count, char** arguments) {
  const GoalHome home;
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  const QApplication application(count, arguments);
  require(SimulatedScan({paintedTarget(), 300}).write(home.at("scan.tif")).isDone(), "writing the scan");
  const std::vector<Vector3> lab = findAndMeasure(home.at("scan.tif"));

  // Kept outside the lambda, so that the result of the last build is there for the editor.
  std::vector<std::byte> profile;
  const auto build = [&] {
    Progress progress;
    profile = buildPrinterProfile(makeProfilingPatches(), lab, progress).serialize();
  };
  goal("memory of a build", addedMegabytes(build), 200, "MB");
  goal("from the measurements to the profile's bytes", bestMilliseconds(build), 6000, "ms");
  goal("a build ends after \"Stopp\"", slowestStop(lab), 200, "ms");

  goal("the editor opens", bestMilliseconds([] { CblICCProfileEditorWizard(nullptr, {}).show(); }), 50, "ms");
  NeutralityEdit edit;
  goal("the editor takes a profile", bestMilliseconds([&] {
         // An empty reason means that the profile can be edited. The check is part of the time.
         require(reasonAgainstEditing(profile).empty(), "editing");
         edit.setSource(profile);
       }),
       50, "ms");
  edit.setIndex(GreyLevel::midtone, 0, 2);
  goal("an edit of all three tables", bestMilliseconds([&] { edit.editedProfile().serialize(); }), 50, "ms");
  return goalsResult();
}
