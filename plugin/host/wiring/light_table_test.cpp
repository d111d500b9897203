#include "host/wiring/light_table.h"

#include <filesystem>

#include "albums/album_shelf.h"
#include "host/wiring/captions.h"
#include "imagefiles/tags/iptc_fields.h"
#include "mainwindow/test_window.h"

namespace {

class WiredLightTable : public MainWindowTest {
 protected:
  ~WiredLightTable() override { emit workbench.closing(); }

  AlbumShelf shelf{at("albums")};
  LightTableLinks& links = wireLightTable(workbench, shelf);
};

TEST_F(WiredLightTable, APictureStaysAsItWasTurnedLast) {
  constexpr PreviewOrientation turned{.quarterTurns = 1}, mirrored{.flipX = 1, .quarterTurns = 1},
      upsideDown{.quarterTurns = 2};
  ListedPicture slide{at("picture.jpg"), turned};
  ASSERT_TRUE(links.openPicture(slide, true));
  workbench.undo();
  EXPECT_EQ(session.orientation(), turned) << "there was no step to undo";
  workbench.changeOrientation(mirrored);
  ASSERT_TRUE(links.openPicture(slide, true));
  EXPECT_EQ(session.orientation(), mirrored) << "the light table shows it as before";
  slide.orientation = upsideDown;
  ASSERT_TRUE(links.openPicture(slide, true));
  EXPECT_EQ(session.orientation(), upsideDown);
}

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

/// The picture has no caption in its file, as a new scan.
class CaptionsOfAnAlbum : public WiredLightTable {
 protected:
  CaptionsOfAnAlbum() {
    EXPECT_TRUE(shelf.create("Reise").isDone());
    std::filesystem::copy_file(at("picture.jpg"), path);
    EXPECT_TRUE(workbench.openPicture(path));
  }

  void typeBelow(const std::string& text) {
    ASSERT_TRUE(shelf.typeCaption(path, text).isDone());
    followTypedCaption(session, shelf);
  }
  void typeForFrame(const CblIptcBlock& block) {
    ASSERT_TRUE(session.document().writeCaption(block.serialise()) && session.saveToDisk().isDone());
  }
  CblIptcBlock frameCaption() const { return CblIptcBlock(session.document().captionOf(workbench.frame())); }
  void visitAnotherPicture() {
    ASSERT_TRUE(workbench.openPicture(at("picture.jpg")) && workbench.openPicture(path));
    followTypedCaption(session, shelf);
  }
  /// The IPTC editor of the light table does this.
  void addKeyword() {
    const CblIptcBlock before = CaptionFinder().find({path}).ofFile;
    CblIptcBlock after = before;
    after.setValues(Iptc::keywords, {"Hafen"});
    const CaptionChange change{
        .path = path, .before = before, .after = after, .typed = shelf.typedCaptions({path})[path]};
    Progress progress;
    CaptionReport report;
    writeCaptions({&change, 1}, progress, report);
    captionLinksOf(workbench, shelf).onCaptionsMade(report.made);
    followTypedCaption(session, shelf);
  }

  const std::string path = shelf.folderOf("Reise") + "a.jpg";
};

TEST_F(CaptionsOfAnAlbum, StayDeletedForAFrameThatHasNone) {
  typeBelow("Auswahl");
  ASSERT_EQ(frameCaption().firstValue(Iptc::caption), "Auswahl");
  typeForFrame({});
  visitAnotherPicture();
  EXPECT_TRUE(frameCaption().isEmpty());
  addKeyword();
  EXPECT_EQ(frameCaption().firstValue(Iptc::caption), "");
  ASSERT_TRUE(workbench.openPicture(at("picture.jpg")));
  addKeyword();
  visitAnotherPicture();
  EXPECT_EQ(frameCaption().firstValue(Iptc::caption), "");
  EXPECT_EQ(frameCaption().firstValue(Iptc::keywords), "Hafen");
}

TEST_F(CaptionsOfAnAlbum, HoldForTheFrameWhereTheyWereTypedLast) {
  addKeyword();
  CblIptcBlock typed = frameCaption();
  typed.setValues(Iptc::keywords, {});
  typed.setFirstValue(Iptc::caption, "Hafne");
  typed.setFirstValue(Iptc::byline, "Anna");
  typeForFrame(typed);
  EXPECT_EQ(CaptionFinder().find({path}).ofFile.firstValue(Iptc::keywords), "Hafen") << "the file has it";
  const auto expect = [&](const CblIptcBlock& block, const std::string& text) {
    EXPECT_EQ(block.firstValue(Iptc::caption), text);
    EXPECT_EQ(block.firstValue(Iptc::byline), "Anna");
  };
  ASSERT_TRUE(workbench.openPicture(at("picture.jpg")));
  ASSERT_TRUE(shelf.typeCaption(path, "Hafen").isDone());
  expect(CaptionFinder().findForOutput({path, {}, "Hafen"}), "Hafen");
  for (int visit = 0; visit < 3; ++visit) {
    visitAnotherPicture();
    expect(frameCaption(), "Hafen");
  }
  typeBelow("Kai");
  expect(frameCaption(), "Kai");
  typed.setFirstValue(Iptc::caption, "Kai 1950");
  typeForFrame(typed);
  visitAnotherPicture();
  expect(frameCaption(), "Kai 1950");
  expect(CaptionFinder().findForOutput({path, {}, "Kai"}), "Kai 1950");
  expect(CaptionFinder().findForOutput({path, {}, "Kai 1951"}), "Kai 1951");
  typeBelow("Kai 1951");
  expect(frameCaption(), "Kai 1951");
}

TEST_F(CaptionsOfAnAlbum, BringThatOfTheFrameBackWhenTheyAreUndone) {
  CblIptcBlock typed;
  typed.setFirstValue(Iptc::caption, "Anna");
  typeForFrame(typed);
  ASSERT_TRUE(session.deviceStore().wait());
  shelf.open("Reise");
  ASSERT_TRUE(QTest::qWaitFor([&] { return shelf.current().entries.front().caption == "Anna"; }));
  typeBelow("Hafen");
  EXPECT_EQ(frameCaption().firstValue(Iptc::caption), "Hafen");
  for (const std::string text : {"Anna", "Hafen"}) {
    EXPECT_TRUE(shelf.undo().isDone());
    followTypedCaption(session, shelf);
    EXPECT_EQ(frameCaption().firstValue(Iptc::caption), text);
  }
}

}  // namespace
