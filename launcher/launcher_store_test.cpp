#include "launcher/launcher_store.h"

#include <gtest/gtest.h>

#include "platform/files/temporary_file.h"

namespace {

TEST(LauncherStore, RemembersUntilTheNextRun) {
  const TemporaryFile file("BL Launcher.prf");
  const std::string longFolder = "/" + std::string(300, 'x');
  {
    LauncherStore store(file.path());
    EXPECT_EQ(store.positions[0], (Point{300, 200}));
    EXPECT_FALSE(store.launchAutomatically());
    store.setLaunchAutomatically(true);
    store.positions[0] = {7, 8};
    store.setModuleFolder(longFolder);
    store.setLastModule("/modules/Größe.8ba");
    store.savePrefsAndPositions();
  }
  LauncherStore store(file.path());
  EXPECT_TRUE(store.launchAutomatically());
  EXPECT_EQ(store.positions[0], (Point{7, 8}));
  EXPECT_EQ(store.moduleFolder(), longFolder);
  EXPECT_EQ(store.lastModule(), "/modules/Größe.8ba");

  LauncherStore second(file.path());
  second.setModuleFolder("/other");
  EXPECT_EQ(second.moduleFolder(), longFolder) << "only the first launcher saves";

  store.forgetModules();
  EXPECT_EQ(store.moduleFolder() + store.lastModule(), "");
}

}  // namespace
