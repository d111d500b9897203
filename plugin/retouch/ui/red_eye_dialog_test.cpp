#include "retouch/ui/red_eye_dialog.h"

#include "colorcorrection/ui/masks/mask_controls.h"
#include "platform/record_text.h"
#include "widgets/dialog_driver.h"
#include "workbench/test_workbench.h"

namespace {

class RedEyes : public testing::Test {
 protected:
  bool isMasked(Point place) {
    const auto mask =
        readStoredMask(bench.deviceStore(), redEyeMaskType, textFromField(bench.frame().redEyeMaskName));
    return mask && placeStoredMask(*mask, {}, {0, 0, 400, 300}).contains(place);
  }
  void frameBothEyes() {
    RedEyeDialog dialog(bench);
    dialog.show();
    bench.dragOnPreview({{100, 100}, {140, 130}});
    bench.dragOnPreview({{200, 100}, {240, 130}});
    bench.dragOnPreview({{200, 100}, {210, 130}}, Qt::AltModifier);
    click(dialog, okCommand);
  }

  TestWorkbench bench;
};

TEST_F(RedEyes, RectanglesMakeTheMask) {
  frameBothEyes();
  EXPECT_TRUE(isMasked({120, 110}));
  EXPECT_TRUE(isMasked({220, 110}));
  EXPECT_FALSE(isMasked({205, 110}));
  EXPECT_FALSE(isMasked({170, 110}));
  EXPECT_TRUE(bench.tools.empty());
}

TEST_F(RedEyes, CancelBringsBackAMaskThatWasSwitchedOff) {
  frameBothEyes();
  RedEyeDialog dialog(bench);
  dialog.show();
  click(dialog, RedEyeDialog::switchOff);
  EXPECT_EQ(bench.deviceStore().countRecords(redEyeMaskType), 0);
  EXPECT_FALSE(dialog.findItem(RedEyeDialog::switchOff)->isEnabled());
  click(dialog, cancelCommand);
  EXPECT_TRUE(isMasked({120, 110}));
}

}  // namespace
