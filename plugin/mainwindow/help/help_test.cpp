#include <gtest/gtest.h>

#include <cstdlib>

#include "mainwindow/help/help_menu.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/test_files.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

constexpr int histogram = 1566, gradation = 181, expert = 175, bothFilters = 307, dust = 1578;

class HelpTest : public FolderTest {
 protected:
  HelpTest() { setenv("XDG_CONFIG_HOME", at("config").c_str(), 1); }
  ~HelpTest() override { unsetenv("XDG_CONFIG_HOME"); }

  void write(std::string_view name, const std::string& text) {
    ASSERT_TRUE(createFolderTree(splitPath(at(name)).folder) && writeTextFile(at(name), text));
  }
  void install(const std::string& moreConfiguration = {}, const std::string& root = "PdfQtPathList") {
    write("config/Tervane Roreriz/Brightlane.ini",
          "[Movie]\npath = " + at("movies") + "\n" + moreConfiguration);
    write("movies/Movies.xml", "<" + root + R"(>
<DEFAULT>
<MovieHistogram>
histogram.mov
</MovieHistogram>
<MovieHistogramSimple>
easy one.mov
<Link>
file:///etc/passwd
</Link>
</MovieHistogramSimple>
<MovieGradation>
../outside.mov
</MovieGradation>
<MovieExpert>
expert.mov
<Link>
https://example.org/expert
</Link>
</MovieExpert>
<MovieUSM>
usm.mov
</MovieUSM>
<MovieKPR>
dust.mov
</MovieKPR>
</DEFAULT>
</)" + root + ">\n");
    write("movies/histogram.mov", "");
    write("outside.mov", "");
  }
};

TEST_F(HelpTest, OnlyInstalledFilesInsideTheFolderGiveHelp) {
  EXPECT_FALSE(hasHelp(HelpLinks(), histogram));
  install({}, "Other");
  EXPECT_FALSE(hasHelp(HelpLinks(), histogram));
  install();
  const HelpLinks links;
  EXPECT_TRUE(hasHelp(links, histogram));
  EXPECT_FALSE(hasHelp(links, expert));
  EXPECT_FALSE(hasHelp(links, gradation));

  const auto variants = helpChoices(links, helpOnTopic(histogram));
  ASSERT_EQ(variants.size(), 2u);
  EXPECT_EQ(variants[0].text, " Advanced");
  EXPECT_EQ(links.path(variants[1].kind, variants[1].key), at("movies/easy one.mov"));
  EXPECT_EQ(helpChoices(links, helpOnTopic(bothFilters)).at(0).text, "Unschärfemaske (Film)");
  EXPECT_TRUE(helpChoices(links, helpOnTopic(dust)).at(0).text.ends_with(" Movie"));
}

TEST_F(HelpTest, AMissingFileLeadsToTheWebOnlyWithAServer) {
  install();
  EXPECT_EQ(HelpLinks().webLink(HelpKind::movie, "MovieExpert"), "");
  install("[Internet]\nserver = example.com/\n");
  const HelpLinks links;
  EXPECT_EQ(links.webLink(HelpKind::movie, "MovieHistogramSimple"),
            "https://example.com/showmovie/easy%20one.mov");

  std::string shown;
  whenDialogOpens([&](CblDialog& dialog) {
    constexpr int firstLink = 1311;
    shown = getDlgItemText(dialog, firstLink);
    dialog.sendCommand(okCommand);
  });
  QWidget owner;
  showHelpMenu(links, expert, owner);
  EXPECT_EQ(shown, "https://example.org/expert");
}

}  // namespace
