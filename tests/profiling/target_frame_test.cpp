#include "host/wiring/frame_finder.h"
#include "host/wiring/printer_profiling.h"
#include "mainwindow/test_window.h"
#include "qtdialogs/profiling/profiling_patches.h"
#include "tests/profiling/test_scan.h"

namespace {

using TargetFrame = MainWindowTest;

TEST_F(TargetFrame, IsFoundAmongTheTextsAndMeasuredWithoutCorrections) {
  const std::vector<Vector3> patches = makeProfilingPatches();
  for (const auto& [degrees, isPreviewTurned] : {std::pair(3.0, false), {0, false}, {178, true}}) {
    SCOPED_TRACE(degrees);
    const std::string path = at(std::to_string(int(degrees)) + ".tif");
    ASSERT_TRUE(SimulatedScan({paintedTarget(), 75, degrees}).write(path).isDone());
    ASSERT_TRUE(workbench.openPicture(path));
    if (isPreviewTurned) workbench.changeOrientation({.flipX = 1, .quarterTurns = 1});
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
