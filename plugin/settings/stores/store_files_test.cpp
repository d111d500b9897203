#include "settings/stores/store_files.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/temporary_file.h"

namespace {

ScanMode withOption(int number) {
  ScanMode mode;
  mode.transparency = true;
  mode.option = number;
  return mode;
}

TEST(StoreFiles, HaveNamesForEveryMode) {
  ScanMode film;
  film.transparency = film.negative = true;
  ScanMode plain = film;
  plain.plainNegative = true;
  EXPECT_EQ(previewCacheFileName("KST 48", {}), "BLprev (KST 48)");
  EXPECT_EQ(previewCacheFileName("KST 48", film), "BLprevTN (KST 48)");
  EXPECT_EQ(largePreviewCacheFileName("KST 48", plain), "BLPrevLTM (KST 48)");
  EXPECT_EQ(zoomCacheFileName("KST 48", withOption(0)), "BLzoomO (KST 48)");
  EXPECT_EQ(defectMaskFileName("KST     ", true), "BL_KPR_IR (KST)");
  EXPECT_EQ(calibrationProfileFileName({}), "BL_R (KST)");
  EXPECT_EQ(calibrationProfileFileName(film), "BL_TN (KST)");
  EXPECT_EQ(deviceStoreFileName("../etc/x"), "BL (.._etc_x).prf")
      << "a name from outside stays in its folder";
}

TEST(StoreFiles, AreDeletedForAllModes) {
  const TemporaryFile home("home");
  for (const char* variable : {"XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_CONFIG_HOME"}) {
    setenv(variable, home.path().c_str(), true);
  }
  const std::string folder = getPreviewsFolder();
  ASSERT_TRUE(folder.starts_with(home.path()));
  const std::string preview = previewCacheFileName("A", withOption(9)), zoom = zoomCacheFileName("A", {});
  const std::string other = previewCacheFileName("B", {}), mask = defectMaskFileName("K", false);
  for (const std::string& name : {preview, zoom, other, mask}) ASSERT_TRUE(writeTextFile(folder + name, "x"));

  deletePreviewCacheFiles("A", "K", true, false);
  EXPECT_FALSE(fileExists(folder + preview));
  EXPECT_TRUE(fileExists(folder + zoom));
  EXPECT_TRUE(fileExists(folder + other));
  EXPECT_FALSE(fileExists(folder + mask));
}

}  // namespace
