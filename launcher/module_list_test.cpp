#include "launcher/module_list.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <numeric>
#include <string>
#include <vector>

#include "interfaces/pipl.h"
#include "launcher/module_file.h"
#include "platform/files.h"
#include "platform/folders.h"
#include "platform/paths.h"
#include "platform/temporary_file.h"

namespace fs = std::filesystem;

namespace {

class ModuleSearch : public testing::Test {
 protected:
  ModuleSearch() { setenv("XDG_CONFIG_HOME", path("config").c_str(), 1); }
  ~ModuleSearch() override { unsetenv("XDG_CONFIG_HOME"); }

  std::string path(const std::string& name) const { return joinPath(root_.path(), name); }

  /// A file of the module "Test Pictures".
  void putModule(const std::string& name) const {
    fs::create_directories(fs::path(path(name)).parent_path());
    fs::create_symlink(testModule_, path(name));
  }

  std::string search() const {
    std::string paths;
    for (const ModuleEntry& module : scanForModules(path("program"), path("installed"))) paths += module.path;
    return paths;
  }

  TemporaryFile root_{"search"};
  std::string testModule_ = getModuleFolder() + "Test Pictures.8ba";
};

TEST_F(ModuleSearch, GoesOnUntilThereIsOneModule) {
  fs::create_directories(path("program"));
  EXPECT_EQ(search(), "");

  putModule("installed/Brightlane Application/Brightlane 2/a.8ba");
  EXPECT_EQ(search(), path("installed/Brightlane Application/Brightlane 2/a.8ba"));

  putModule("elsewhere/b.8ba");
  fs::create_directories(path("config/Tervane Roreriz"));
  ASSERT_TRUE(writeTextFile(path("config/Tervane Roreriz/Brightlane.ini"),
                            "[Brightlane 3]\nPSPluginPath = " + path("elsewhere") + "\n"));
  EXPECT_EQ(search(), path("elsewhere/b.8ba"));

  putModule("program/Brightlane 1/c.8ba");
  putModule("program/Other/d.8ba");
  EXPECT_EQ(search(), path("program/Brightlane 1/c.8ba"));

  putModule("program/e.8BA");
  EXPECT_EQ(search(), path("program/e.8BA"));
}

TEST_F(ModuleSearch, TakesLinksAndNothingThatIsNoModule) {
  fs::create_directories(path("program/folder.8ba"));
  fs::create_directories(path("elsewhere"));
  ASSERT_TRUE(writeTextFile(path("program/text.8ba"), "no library"));
  ASSERT_TRUE(writeTextFile(path("elsewhere/text.txt"), "no module"));
  fs::create_symlink(testModule_, path("program/a link"));
  fs::create_symlink(path("elsewhere/text.txt"), path("program/another link"));
  fs::create_symlink(path("elsewhere"), path("program/link to a folder"));
  fs::create_symlink(path("missing.8ba"), path("program/dead link"));
  EXPECT_EQ(search(), testModule_);
}

TEST(ModuleDescription, IsReadOnlyWhenWhole) {
  const std::vector<std::byte> whole = makePipl("Name", "Category", "ENTRY");
  const auto description = readPipl(whole);
  ASSERT_TRUE(description);
  EXPECT_EQ(description->name, "Name");
  EXPECT_EQ(description->entryPoint, "ENTRY");

  for (std::size_t size = 0; size < whole.size(); ++size)
    EXPECT_FALSE(readPipl(std::span(whole).first(size)));

  struct Damage {
    std::size_t place;
    std::byte value;
  };
  // The count, the vendor, the kind itself, a length beyond the end, the length of the name.
  for (const auto [place, value] : {Damage{6, std::byte(1)},
                                    {10, std::byte(0)},
                                    {26, std::byte(0)},
                                    {25, std::byte(0xFF)},
                                    {46, std::byte(0xFF)}}) {
    std::vector<std::byte> damaged = whole;
    damaged[place] = value;
    EXPECT_FALSE(readPipl(damaged)) << place;
  }
}

}  // namespace
