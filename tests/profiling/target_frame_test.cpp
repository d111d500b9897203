#include "host/wiring/frame_finder.h"
#include "host/wiring/printer_profiling.h"
#include "mainwindow/test_window.h"
#include "qtdialogs/profiling/profiling_patches.h"
#include "tests/profiling/test_scan.h"

namespace {

using TargetFrame = MainWindowTest;

TEST_F(TargetFrame, IsFoundAmongTextsUnderAnyLidAndMeasuredWithoutCorrections) {
  const std::vector<Vector3> patches = makeProfilingPatches();
  const auto target = paintedTarget();
  const SimulatedScan scans[] = {{target, 75, 3},
                                 {target, 75, 0, {0, 0, 0}},
                                 {target, 75, 178},
                                 {target, 75, -96, {170, 170, 170}, {400, 290}}};
  for (const SimulatedScan& scan : scans) {
    const double degrees = scan.degreesAskew;
    SCOPED_TRACE(degrees);
    const std::string path = at(std::to_string(int(degrees)) + ".tif");
    ASSERT_TRUE(scan.write(path).isDone());
    ASSERT_TRUE(workbench.openPicture(path));
    if (degrees > 90) workbench.changeOrientation({.flipX = 1, .quarterTurns = 1});
    waitForPreview();
    findTargetFrame(workbench);

    FrameSettings frame = workbench.frame();
    frame.toneBlocks[0].brightness = 40;
    Progress progress;
    const auto lab =
        measureTargetInFrame(session.orderFor(frame), layOutPatches(int(patches.size())), progress);
    ASSERT_TRUE(lab);
    double sum = 0;
    for (std::size_t i = 0; i < patches.size(); ++i) {
      const Vector3 sent = 255 * patches[i];
      sum += colorDistance((*lab)[i], SimulatedScan::printedLab({int(sent[0]), int(sent[1]), int(sent[2])}));
    }
    EXPECT_LT(sum / double(patches.size()), 0.5);
  }
}

}  // namespace
