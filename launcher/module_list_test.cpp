#include "launcher/module_list.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "interfaces/pipl.h"
#include "launcher/module_file.h"
#include "platform/files/folders.h"
#include "platform/files/test_files.h"

namespace fs = std::filesystem;

namespace {

class ModuleSearch : public FolderTest {
 protected:
  ModuleSearch() { setenv("XDG_CONFIG_HOME", at("config").c_str(), 1); }
  ~ModuleSearch() override { unsetenv("XDG_CONFIG_HOME"); }

  /// A file of the module "Test Pictures".
  void putModule(const std::string& name) const {
    fs::create_directories(fs::path(at(name)).parent_path());
    fs::create_symlink(testModule_, at(name));
  }

  std::string search() const {
    std::string paths;
    for (const ModuleEntry& module : scanForModules(at("program"), at("installed"))) paths += module.path;
    return paths;
  }

  std::string testModule_ = getModuleFolder() + "Test Pictures/Test Pictures.8ba";
};

TEST_F(ModuleSearch, GoesOnUntilThereIsOneModule) {
  fs::create_directories(at("program"));
  EXPECT_EQ(search(), "");

  putModule("installed/Brightlane Application/Brightlane 2/a.8ba");
  EXPECT_EQ(search(), at("installed/Brightlane Application/Brightlane 2/a.8ba"));

  putModule("elsewhere/b.8ba");
  put("config/Tervane Roreriz/Brightlane.ini", "[Brightlane 3]\nPSPluginPath = " + at("elsewhere") + "\n");
  EXPECT_EQ(search(), at("elsewhere/b.8ba"));

  putModule("program/Brightlane 1/c.8ba");
  putModule("program/Other/d.8ba");
  EXPECT_EQ(search(), at("program/Brightlane 1/c.8ba"));

  putModule("program/e.8BA");
  EXPECT_EQ(search(), at("program/e.8BA"));
}

TEST_F(ModuleSearch, TakesLinksAndNothingThatIsNoModule) {
  fs::create_directories(at("program/folder.8ba"));
  put("program/text.8ba", "no library");
  put("elsewhere/text.txt", "no module");
  fs::create_symlink(testModule_, at("program/a link"));
  fs::create_symlink(at("elsewhere/text.txt"), at("program/another link"));
  fs::create_symlink(at("elsewhere"), at("program/link to a folder"));
  fs::create_symlink(at("missing.8ba"), at("program/dead link"));
  EXPECT_EQ(search(), testModule_);
}

TEST_F(ModuleSearch, SkipsFilesThatAreCutOff) {
  const std::string whole = readTextFile(testModule_).value();
  for (const std::size_t size : {std::size_t(40), std::size_t(5000), whole.size() / 8, whole.size() - 1}) {
    const std::string path = put("program/cut.8ba", whole.substr(0, size));
    EXPECT_EQ(search(), "") << size;
    EXPECT_FALSE(loadAcquireModule(path)) << size;
  }
}

TEST_F(ModuleSearch, LoadsNoModule) {
  const std::string path = put("program/copy.8ba", readTextFile(testModule_).value());
  EXPECT_EQ(search(), path);
  EXPECT_FALSE(dlopen(path.c_str(), RTLD_LAZY | RTLD_NOLOAD));
}

TEST(ModuleDescription, IsReadOnlyWhenWhole) {
  constexpr PiplResource pipl = makePipl("Name", "Category", "ENTRY");
  const std::vector whole(pipl.bytes.begin(), pipl.bytes.begin() + pipl.size);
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
