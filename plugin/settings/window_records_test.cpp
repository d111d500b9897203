/*
 * Checks that window and view state survives being saved and loaded, and that unusable records
 * give defaults or nothing. The tests work on one store from start to end, so the order of their
 * steps matters: later expectations build on the records that earlier steps wrote or deleted.
 * Several of them check the ids themselves, because existing stores are only found again if those
 * stay the same.
 */
#include "settings/window_records.h"

#include <gmock/gmock.h>

#include "settings/frame_defaults.h"
#include "settings/test_store.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

using WindowRecords = StoreTest;

TEST_F(WindowRecords, KeepDialogPositions) {
  DialogPositions positions = loadDialogPositions(store);
  EXPECT_EQ(positions[19], (Point{520, 10}));
  // The list of defaults has no entry of its own for 47; it gets this place after reading.
  EXPECT_EQ(positions[47], (Point{371, 10}));
  // A negative coordinate must come back as it is, not moved onto the main screen.
  positions[19] = {-1500, 40};
  EXPECT_TRUE(saveDialogPositions(store, positions));
  EXPECT_EQ(loadDialogPositions(store), positions);
}

TEST_F(WindowRecords, KeepAWindowSizeForEachView) {
  ViewKind film, option, zoomed;
  film.mode.transparency = true;
  option.mode.option = 3;
  option.swapsAxes = option.isWide = true;
  zoomed.isZoomed = true;
  for (const ViewKind& view : {ViewKind(), film, option, zoomed}) {
    DialogSize size;
    size.previewWidth = 300;
    size.previewHeight = 200;
    EXPECT_TRUE(saveDialogSize(store, view, size));
  }
  // In the order of the loop: 50 for the plain view, 51 for film, 4 + 100 + 1000 for the option,
  // and 50 + 4000 for the zoomed view.
  EXPECT_THAT(store.recordIds("DSiz"), ElementsAre(50, 51, 1104, 4050));
  EXPECT_TRUE(loadDialogSize(store, film, 6, 4));
  EXPECT_FALSE(loadDialogSize(store, film, 6.1, 4)) << "another shape";
  EXPECT_FALSE(loadDialogSize(store, film, 0, 0)) << "no picture";
  // The stored size is 300 x 200 here too. It fits a picture of 4 x 6 because the view swaps the
  // axes.
  EXPECT_TRUE(loadDialogSize(store, option, 4, 6));
  EXPECT_TRUE(loadDialogSize(store, zoomed, 0, 0));

  restoreScreenGeometry(store, {0, 0, 1600, 900}, film, true);
  EXPECT_FALSE(loadDialogSize(store, film, 6, 4)) << "the screen wasn't known";
  restoreScreenGeometry(store, {0, 0, 1920, 1080}, {}, true);
  EXPECT_TRUE(loadDialogSize(store, {}, 6, 4));
  // One edge shrinks from 1920 to 1024 and the other stays, which is enough to forget record 50.
  // The step before enlarged the screen and so kept it.
  restoreScreenGeometry(store, {0, 0, 1024, 1080}, {}, true);
  EXPECT_FALSE(loadDialogSize(store, {}, 6, 4));
  // Removes 4050. There is no 4150 to delete, and 1104 belongs to an unzoomed view, so it stays.
  deleteDialogSizes(store, {});
  EXPECT_THAT(store.recordIds("DSiz"), ElementsAre(1104));
}

TEST_F(WindowRecords, KeepTheView) {
  EXPECT_EQ(loadRelativeZoomSize(store), 1);
  saveRelativeZoomSize(store, false, 300, 200);
  EXPECT_EQ(loadRelativeZoomSize(store), 1) << "there is no zoomed view";
  ZoomInfo zoom;
  zoom.rect = {1, 2, 3, 4};
  zoom.width = 600;
  zoom.height = 500;
  EXPECT_TRUE(saveZoomInfo(store, false, zoom));
  EXPECT_EQ(loadZoomInfo(store, false), zoom);
  EXPECT_EQ(loadZoomInfo(store, true), std::nullopt);
  saveRelativeZoomSize(store, false, 300, 200);
  // The zoomed view is wider than high, so the widths count: 300 / 600. The heights would give
  // 0.4.
  EXPECT_EQ(loadRelativeZoomSize(store), 0.5);

  ScanMode negative;
  negative.transparency = negative.negative = true;
  EXPECT_TRUE(savePreviewBox(store, negative, {1, 2, 3, 4}, true));
  EXPECT_THAT(store.recordIds("PvBx"), ElementsAre(179));
  EXPECT_EQ(loadPreviewBox(store, negative), (DoubleRect{1, 2, 3, 4}));

  EXPECT_EQ(loadPreviewOrientation(store), std::nullopt);
  const PreviewOrientation turned{1, 0, 1, 3}, impossible{1, 0, 0, 4};
  // Stored under another id than the one used for saving, so the next lines show that it is read
  // and turned down, and that saving clears it away.
  EXPECT_TRUE(store.writeRecord("PvOt", 200, impossible, ""));
  EXPECT_EQ(loadPreviewOrientation(store), std::nullopt);
  EXPECT_TRUE(savePreviewOrientation(store, turned));
  EXPECT_THAT(store.recordIds("PvOt"), ElementsAre(128));
  EXPECT_EQ(loadPreviewOrientation(store), turned);

  PreviewParameters parameters;
  setDefaultFrameSettings(parameters.frame, {}, {}, false);
  // An impossible count, which loading has to bring back to 4 rather than reject the whole record.
  parameters.frame.colorLayers.count = 99;
  EXPECT_TRUE(savePreviewParameters(store, parameters));
  EXPECT_FALSE(loadPreviewParameters(store)) << "there was no picture";
  parameters.imageWidth = parameters.imageHeight = 4;
  EXPECT_TRUE(savePreviewParameters(store, parameters));
  ASSERT_TRUE(loadPreviewParameters(store));
  EXPECT_EQ(loadPreviewParameters(store)->frame.colorLayers.count, 4);
}

TEST_F(WindowRecords, LimitToolStates) {
  EXPECT_EQ(loadTdemToolState(store), 1);
  EXPECT_TRUE(storeTdemToolState(store, 7));
  EXPECT_EQ(loadTdemToolState(store), 3);
  EXPECT_EQ(loadTmffToolState(store), 0);
}

}  // namespace
