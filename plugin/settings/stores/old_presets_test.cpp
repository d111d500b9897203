#include "settings/stores/old_presets.h"

#include "settings/stores/test_store.h"

namespace {

using OldPresets = StoreTest;

TEST_F(OldPresets, LeaveThePicturesStoreOnlyWhenTheyHaveArrived) {
  for (const RecordType type : {RecordType("FRSQ"), RecordType("HRSO"), RecordType("GRAD")}) {
    ASSERT_TRUE(store.writeRecord(type, 128, 7, type.text()));
  }
  TaggedRecordFile appStore;
  EXPECT_FALSE(moveOldPresets(store, appStore));
  EXPECT_EQ(store.countRecords("FRSQ"), 1);

  TemporaryFile appFile("application.prf");
  appStore.open(appFile.path());
  EXPECT_TRUE(moveOldPresets(store, appStore));
  EXPECT_EQ(appStore.countRecords("HRSO"), 2);
  EXPECT_EQ(appStore.getRecordName("GRAD", 128), "GRAD");
  EXPECT_FALSE(moveOldPresets(store, appStore));
}

}  // namespace
