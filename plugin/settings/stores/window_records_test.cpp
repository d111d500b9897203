#include "settings/stores/window_records.h"

#include <gmock/gmock.h>

#include "settings/stores/test_store.h"

namespace {

using testing::ElementsAre;

using WindowRecords = StoreTest;

TEST_F(WindowRecords, KeepDialogPositions) {
  DialogPositions positions = loadDialogPositions(store);
  EXPECT_EQ(positions[19], (Point{520, 10}));
  EXPECT_EQ(positions[47], (Point{371, 10}));
  positions[19] = {-1500, 40};
  EXPECT_TRUE(saveDialogPositions(store, positions));
  EXPECT_EQ(loadDialogPositions(store), positions);
}

TEST_F(WindowRecords, KeepTheView) {
  EXPECT_EQ(loadPreviewOrientation(store), std::nullopt);
  const PreviewOrientation turned{1, 0, 1, 3}, impossible{1, 0, 0, 4};
  EXPECT_TRUE(store.writeRecord("PvOt", 200, impossible, ""));
  EXPECT_EQ(loadPreviewOrientation(store), std::nullopt);
  EXPECT_TRUE(savePreviewOrientation(store, turned));
  EXPECT_THAT(store.recordIds("PvOt"), ElementsAre(128));
  EXPECT_EQ(loadPreviewOrientation(store), turned);
}

TEST_F(WindowRecords, LimitToolStates) {
  EXPECT_EQ(loadTdemToolState(store), 1);
  EXPECT_TRUE(storeTdemToolState(store, 7));
  EXPECT_EQ(loadTdemToolState(store), 3);
  EXPECT_EQ(loadTmffToolState(store), 0);
}

}  // namespace
