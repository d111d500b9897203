#include "session/ui/clear_cache.h"

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "session/test_session.h"
#include "widgets/dialog_driver.h"

namespace {

using ClearCacheTest = HomeTest;

TEST_F(ClearCacheTest, NothingGoesWithoutAYes) {
  PreferencesRecord preferences;
  preferences.Special_Album_Folder = at("albums/");
  const std::string cached = joinPath(getCacheFolder(preferences.Special_Album_Folder), "picture.cache");
  ASSERT_TRUE(writeTextFile(cached, "pixels"));

  whenDialogOpens([](CblDialog& question) { question.sendCommand(cancelCommand); });
  EXPECT_FALSE(deleteCacheFolder(nullptr, preferences));
  EXPECT_TRUE(fileExists(cached));
  whenDialogOpens([](CblDialog& question) { question.sendCommand(okCommand); });
  EXPECT_TRUE(clearCacheFolder(nullptr, preferences));
  EXPECT_FALSE(fileExists(cached));
}

}  // namespace
