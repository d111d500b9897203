/*
 * Tests the folder functions together with the configuration, the logs and the raw cache that
 * build on them, using real files. `Home` makes the test's folder the user's home through
 * environment variables, which the code under test reads when it looks for a place. `Cache` adds a
 * small picture, a size limit and replaceable facts about the picture, so that a test can change
 * what the cache is told without touching the file.
 */
#include "platform/files/folders.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include <cstdlib>

#include "platform/configuration.h"
#include "platform/error_log.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/raw_cache.h"
#include "platform/files/test_files.h"
#include "platform/support_log.h"

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

/// A person's home folder.
class Home : public FolderTest {
 protected:
  Home() {
    setenv("HOME", folder_.path().c_str(), 1);
    setenv("XDG_CONFIG_DIRS", at("system").c_str(), 1);
    // The environment outlives a test, and some tests below point XDG_DATA_HOME at an unusable
    // place. Without this the next test in the same process would inherit it, and a value from the
    // user's session would lead out of the test's folder.
    unsetenv("XDG_DATA_HOME");
    unsetenv("XDG_CONFIG_HOME");
  }
};

TEST_F(Home, HoldsTheFoldersOfTheProgram) {
  EXPECT_EQ(getPrefsFolder(), at(".local/share/Tervane Roreriz/Brightlane/Prefs/"));
  EXPECT_TRUE(isDirectory(getPrefsFolder()));
  EXPECT_EQ(createAlbumsFolder(at("Pictures")), at("Pictures/Brightlane/Albums/"));
  // There is no desktop folder yet, so the home folder is given; once the folder exists, the same
  // call finds it.
  EXPECT_EQ(getDesktopFolder(), at(""));
  ASSERT_TRUE(createFolderTree(at("Desktop")));
  EXPECT_EQ(getDesktopFolder(), at("Desktop/"));

  // Nothing can be created below a device file, so this fails even for an administrator.
  setenv("XDG_DATA_HOME", "/dev/null/nowhere", 1);
  EXPECT_EQ(getPrefsFolder(), "");
  writeErrorLog("lost");  // must not fail
}

TEST_F(Home, ModulePathIsThisProgram) {
  EXPECT_TRUE(fs::equivalent(getModulePath(), "/proc/self/exe"));
  // Adding the two parts without a separator works only because the folder keeps its slash.
  EXPECT_EQ(getModuleFolder() + getFileNamePart(getModulePath()), getModulePath());
}

TEST_F(Home, ConfigurationOfTheUserComesFirst) {
  EXPECT_EQ(configurationValue("Movie", "path"), "");
  // A key before the first section belongs to none, the carriage return is cut off and the comment
  // line doesn't count. Only the first '=' divides key from value, so the last value keeps its
  // own.
  put("system/Tervane Roreriz/Brightlane.ini",
      "path = lost\n[Movie]\npath = /system\r\n# path = /comment\n[Brightlane 1]\nPSPluginPath=/one\n"
      "[Brightlane 2]\n  PSPluginPath = /with a = sign  \n");
  EXPECT_EQ(configurationValue("Movie", "path"), "/system");
  put(".config/Tervane Roreriz/Brightlane.ini", "[Movie]\npath = /user\n");
  EXPECT_EQ(configurationValue("Movie", "path"), "/user");
  EXPECT_EQ(configurationValue("Movie", "size"), "");
  // The section name is a prefix here and gathers both numbered sections in order. They stand only
  // in the system file, so the user's file hides single values and not the whole file.
  EXPECT_THAT(configurationValues("Brightlane ", "PSPluginPath"), ElementsAre("/one", "/with a = sign"));
}

TEST_F(Home, ErrorLogGrows) {
  writeErrorLog("first");
  writeErrorLog("second");
  const auto log = readTextFile(getMakerDataFolder() + "BL_ErrorLog.txt");
  ASSERT_TRUE(log);
  EXPECT_THAT(*log, HasSubstr("first\n\nFailure date and time: "));
  EXPECT_TRUE(log->ends_with("\n\nsecond\n"));
}

TEST_F(Home, SupportLogDescribesTheMachineAndTheFramesOnce) {
  // The script leaves a line in "runs" whenever it is started, which lets the end of the test
  // count the starts.
  const std::string tool = put("tool", "#!/bin/sh\necho examined; echo run >> " + at("runs"));
  chmod(tool.c_str(), 0700);
  put(".config/Tervane Roreriz/Brightlane.ini", "[Support]\ntool = " + tool + "\n");
  writeLogText("lost");

  std::string frames;
  const auto reportFrames = [&] { return frames; };
  ASSERT_TRUE(openNewSupportLog(LogPlace::dataFolder));
  // The bytes 61, 62 and 63 are the letters "abc"; 01 can't be printed and is expected as '?' in
  // the log.
  writeLogHeader(
      {.hostSignature = 0x61626301, .pluginVersion = "3.1", .displays = {"2560 x 1440"}, .libraries = {}});
  closeSupportLog(false, reportFrames);
  frames = "frame 1";
  // The frames are known only now. The first round must add them and the second only its end mark,
  // which is why the log ends with "frame 1" and two end marks.
  for (int i = 0; i < 2; ++i) {
    ASSERT_TRUE(openSupportLog());
    closeSupportLog(true, reportFrames);
  }
  const std::string log = readTextFile(getMakerDataFolder() + "BL_LogFile.txt").value_or("");
  EXPECT_TRUE(log.starts_with("*** Brightlane LOGFILE ***\n"));
  EXPECT_THAT(log, HasSubstr("Host         : 0x61626301 ('abc?')\n"));
  EXPECT_THAT(log, HasSubstr("Display      : 2560 x 1440\n"));
  EXPECT_THAT(log, HasSubstr("<" + getFileNamePart(getModulePath()) + ">: unlocked"));
  EXPECT_THAT(log, HasSubstr("\tSSE4.2\t\tyes\n"));
  EXPECT_THAT(log, HasSubstr("examined"));
  EXPECT_TRUE(log.ends_with("frame 1\n\n*** END ***\n\n*** END ***\n"));

  ASSERT_TRUE(openNewSupportLog(LogPlace::supportFolder));
  writeLogHeader({});
  closeSupportLog(false);
  EXPECT_THAT(readTextFile(getSupportFolder() + "BL_LogFile.txt").value_or(""), HasSubstr("examined"));
  // Both logs contain the script's output, yet it ran once: the second log reuses the result.
  EXPECT_EQ(readTextFile(at("runs")), "run\n");

  setenv("XDG_DATA_HOME", "/dev/null/nowhere", 1);
  EXPECT_FALSE(openNewSupportLog(LogPlace::dataFolder));
}

class Cache : public Home {
 protected:
  Cache() {
    settings_.albumRoot = at("Pictures");
    settings_.maximumSize = 10'000;
    // Reads `facts_` at the time of the call, so a test may change it after the cache was made.
    settings_.identifyRawFile = [this](const std::string&) { return facts_; };
    settings_.albumName = [](const std::string& folder) {
      return folder.ends_with("/Album/") ? "Album" : "";
    };
    put("Album/a.raw", "picture");
  }

  /// Fills the cache with a file that is `age` hours old.
  void putCached(std::string_view name, std::size_t size, int age) {
    put(std::string("Pictures/Brightlane/Cache/").append(name), std::string(size, '\0'));
    fs::last_write_time(at("Pictures/Brightlane/Cache/") + std::string(name),
                        fs::file_time_type::clock::now() - std::chrono::hours(age));
  }
  // Files in subfolders count as well. A failure gives -1, which can't be mistaken for an empty
  // cache.
  std::int64_t cachedBytes() const { return getFolderSize(getCacheFolder(settings_.albumRoot)).value_or(-1); }

  RawCache::Settings settings_;
  std::optional<RawImageFacts> facts_ = RawImageFacts{20, 20, false, "a1"};  // 2428 bytes when decoded
  const std::string image_ = at("Album/a.raw");
};

TEST_F(Cache, FindsADecodedFileWhileItIsValid) {
  const RawCache cache(settings_);
  const auto place = cache.getRawCacheFile(image_, false);
  ASSERT_EQ(place.state, RawCache::State::room);
  EXPECT_TRUE(place.path.starts_with(at("Pictures/Brightlane/Cache/Album/")));
  EXPECT_EQ(cache.findRawCacheFile(image_), "");

  ASSERT_TRUE(writeTextFile(place.path, std::string(100, '\0')));
  EXPECT_EQ(cache.findRawCacheFile(image_), place.path);
  EXPECT_EQ(cache.getRawCacheFile(image_, false).state, RawCache::State::cached);
  // Only the print differs now, so size, time and name alone must not be enough for a match.
  facts_->print = "b2";
  EXPECT_EQ(cache.findRawCacheFile(image_), "") << "another picture of the same size, time and name";
  facts_ = RawImageFacts{20, 20, true, "a1"};
  EXPECT_EQ(cache.findRawCacheFile(image_), "");
  EXPECT_FALSE(fileExists(place.path));
  // The facts are given for any path, so it is the absent file that makes this unusable.
  EXPECT_EQ(cache.getRawCacheFile(at("missing.raw"), true).state, RawCache::State::unusable);
}

TEST_F(Cache, LetsTheOldestFilesGoOnlyWhenThatHelps) {
  putCached("old", 3000, 3);
  putCached("Other/older", 2000, 4);
  putCached("new", 4000, 1);
  const RawCache cache(settings_);
  // The 9000 bytes present and 2428 new ones make 11428, above the limit of 10000. Without leave
  // to delete, the cache is full and stays as it is.
  EXPECT_EQ(cache.getRawCacheFile(image_, false).state, RawCache::State::full);
  EXPECT_EQ(cachedBytes(), 9000);
  // Dropping the oldest file, 2000 bytes in a subfolder, leaves 7000; with 2428 that is 9428 and
  // fits, so the next oldest stays.
  EXPECT_EQ(cache.getRawCacheFile(image_, true).state, RawCache::State::room);
  EXPECT_EQ(cachedBytes(), 7000);
  // 8000 and 2428 exceed 10000 even in an empty cache. Deleting can't help, so nothing may go.
  EXPECT_EQ(cache.getRawCacheFile(image_, true, 8000).state, RawCache::State::full);
  EXPECT_EQ(cache.getRawCacheFile(image_, true, std::int64_t{1} << 60).state, RawCache::State::full);
  EXPECT_EQ(cachedBytes(), 7000);
}

TEST_F(Cache, IsClearedByAlbum) {
  // The sizes differ so that the sum tells which file is left: 2 means that only the album's file
  // remains.
  putCached("one", 1, 1);
  putCached("Album/two", 2, 1);
  const RawCache cache(settings_);
  // A name that leads out of the cache folder must be refused.
  EXPECT_FALSE(cache.clearCacheFolder("../Albums"));
  EXPECT_TRUE(cache.clearCacheFolder());
  EXPECT_EQ(cachedBytes(), 2);
  EXPECT_TRUE(cache.clearCacheFolder("Album"));
  EXPECT_EQ(cachedBytes(), 0);
}

}  // namespace
