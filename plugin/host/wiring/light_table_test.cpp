#include "host/wiring/light_table.h"

#include <filesystem>

#include "albums/album_shelf.h"
#include "host/wiring/captions.h"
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

TEST_F(WiredLightTable, TheOpenPictureFollowsWhatIsEditedInTheCaptionOfItsFrame) {
  const std::string path = at("picture.jpg");
  CblIptcBlock typed, corrected;
  typed.setFirstValue(Iptc::caption, "Anna Hubr");
  corrected.setFirstValue(Iptc::caption, "Anna Huber");
  ASSERT_TRUE(workbench.openPicture(path));
  ASSERT_TRUE(session.document().writeCaption(typed.serialise()) && session.saveToDisk().isDone());
  for (const CblIptcBlock& next : {corrected, CblIptcBlock()}) {
    const CaptionChange change{path, CaptionFinder().find({path}).ofFile, next};
    ASSERT_FALSE(change.before.isEmpty());
    Progress progress;
    CaptionReport report;
    writeCaptions({&change, 1}, progress, report);
    captionLinksOf(workbench, shelf).onCaptionsMade(report.made);
    EXPECT_EQ(CblIptcBlock(session.document().captionOf(workbench.frame())), next);
  }
}

TEST_F(WiredLightTable, ATypedCaptionThatWasDeletedForAFrameStaysDeleted) {
  ASSERT_TRUE(shelf.create("Reise").isDone());
  const std::string path = shelf.folderOf("Reise") + "a.jpg";
  std::filesystem::copy_file(at("picture.jpg"), path);
  const auto frameCaption = [&] {
    return CblIptcBlock(session.document().captionOf(workbench.frame())).firstValue(Iptc::caption);
  };
  ASSERT_TRUE(workbench.openPicture(path));
  ASSERT_TRUE(shelf.typeCaption(path, "Auswahl").isDone());
  followTypedCaption(session, shelf);
  ASSERT_EQ(frameCaption(), "Auswahl");
  ASSERT_TRUE(session.document().writeCaption(CblIptcBlock().serialise()));
  ASSERT_TRUE(workbench.openPicture(at("picture.jpg")));
  ASSERT_TRUE(workbench.openPicture(path));
  followTypedCaption(session, shelf);
  EXPECT_EQ(frameCaption(), "");
}

}  // namespace
