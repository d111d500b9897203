#include "host/wiring/light_table.h"

#include <filesystem>

#include "albums/album_shelf.h"
#include "imagefiles/tags/iptc_fields.h"
#include "mainwindow/test_window.h"

namespace {

class WiredLightTable : public MainWindowTest {
 protected:
  WiredLightTable() { wireLightTable(workbench, shelf); }
  ~WiredLightTable() override { emit workbench.closing(); }

  AlbumShelf shelf{at("albums")};
};

TEST_F(WiredLightTable, TheOpenPictureHasTheCaptionThatStandsBelowItInItsAlbum) {
  ASSERT_TRUE(shelf.create("Reise").isDone());
  const std::string path = shelf.folderOf("Reise") + "a.jpg";
  std::filesystem::copy_file(at("picture.jpg"), path);
  ASSERT_TRUE(workbench.openPicture(path));
  for (const std::string text : {"Hafne", "Hafen", ""}) {
    commands.run(command::lightTable);
    ASSERT_TRUE(shelf.typeCaption(path, text).isDone());
    commands.run(command::leaveLightTable);
    const CblIptcBlock caption(session.document().captionOf(workbench.frame()));
    EXPECT_EQ(caption.firstValue(Iptc::caption), text);
  }
}

}  // namespace
