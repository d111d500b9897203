#include "host/wiring/light_table.h"

#include <filesystem>

#include "albums/album_shelf.h"
#include "filing/followers.h"
#include "host/wiring/captions.h"
#include "imagefiles/tags/iptc_fields.h"
#include "mainwindow/test_window.h"

namespace {

class WiredLightTable : public MainWindowTest {
 protected:
  WiredLightTable() {
    shelf.onCaptionTyped = [this](const CaptionReport& report) {
      followCaptionOfOpenPicture(workbench, report.made);
    };
  }
  ~WiredLightTable() override { emit workbench.closing(); }

  /// The user sees what he changes.
  void typeBelow(const std::string& path, const std::string& text) {
    shelf.open("Reise");
    shelf.readCaptionAgain(path);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !shelf.current().entries.front().awaitsCaption; }));
    ASSERT_TRUE(shelf.typeCaption(path, text).isDone());
  }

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
  slide.orientation.reset();
  ASSERT_TRUE(links.openPicture(slide, true));
  EXPECT_EQ(session.orientation(), PreviewOrientation()) << "it was turned back in the album";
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

/// The file has no caption, as a new scan.
TEST_F(WiredLightTable, TheOnlyFrameOfTheOpenPictureHasTheTextThatWasTypedLast) {
  ASSERT_TRUE(shelf.create("Reise").isDone());
  const std::string path = shelf.folderOf("Reise") + "a.jpg";
  std::filesystem::copy_file(at("picture.jpg"), path);
  ASSERT_TRUE(workbench.openPicture(path));
  const auto frameCaption = [&] {
    return CblIptcBlock(session.document().captionOf(workbench.frame())).firstValue(Iptc::caption);
  };
  const auto typeForFrame = [&](const std::string& text) {
    CblIptcBlock typed(session.document().captionOf(workbench.frame()));
    typed.setFirstValue(Iptc::caption, text);
    ASSERT_TRUE(session.document().writeCaption(typed.serialise()) && session.saveToDisk().isDone());
  };
  const auto editOnLightTable = [&](const std::string& text) {
    const CblIptcBlock before = CaptionFinder().find(path);
    CaptionChange change{path, before, before};
    change.after.setFirstValue(Iptc::caption, text);
    Progress progress;
    CaptionReport report;
    writeCaptions({&change, 1}, progress, report);
    captionLinksOf(workbench, shelf).onCaptionsMade(report.made);
  };
  const auto typeInAlbum = [&](const std::string& text) { typeBelow(path, text); };
  const std::function<void(const std::string&)> places[] = {typeForFrame, editOnLightTable, typeInAlbum};
  for (const auto& first : places) {
    for (const auto& then : places) {
      for (const bool isClosedBetween : {false, true}) {
        first("Anna Hubr");
        const std::string between = isClosedBetween && &then != places ? at("picture.jpg") : path;
        ASSERT_TRUE(session.image().path == between || workbench.openPicture(between));
        for (const std::string text : {"Anna Huber", ""}) {
          then(text);
          ASSERT_TRUE(session.image().path == path || workbench.openPicture(path));
          EXPECT_EQ(frameCaption(), text) << &first - places << &then - places << isClosedBetween;
        }
      }
    }
  }
}

TEST_F(WiredLightTable, ATextOfTheOpenPicturesFrameStaysInTheAlbumUnderANewNameUntilItIsDeletedThere) {
  wireCaptions(workbench);
  ASSERT_TRUE(shelf.create("Reise").isDone());
  const std::string path = shelf.folderOf("Reise") + "a.jpg";
  std::filesystem::copy_file(at("picture.jpg"), path);
  ASSERT_TRUE(workbench.openPicture(path));
  CblIptcBlock typed;
  typed.setFirstValue(Iptc::caption, "Anna");
  ASSERT_TRUE(session.document().writeCaption(typed.serialise()) && session.saveToDisk().isDone());
  shelf.open("Reise");
  const auto shown = [&] {
    EXPECT_TRUE(QTest::qWaitFor([&] { return !shelf.current().entries.at(0).awaitsCaption; }));
    return shelf.current().entries.at(0).caption;
  };
  EXPECT_EQ(shown(), "Anna");
  const std::string renamed = shelf.folderOf("Reise") + "b.jpg";
  followPicture(filePicture({path, renamed, Transfer::move}));
  EXPECT_EQ(shown(), "Anna");
  ASSERT_TRUE(shelf.typeCaption(renamed, "").isDone());
  EXPECT_EQ(shown(), "");
}

/// The second frame isn't in the store yet.
TEST_F(WiredLightTable, ATextForThePageLeavesItsFramesTheirs) {
  ASSERT_TRUE(shelf.create("Reise").isDone());
  const std::string path = shelf.folderOf("Reise") + "a.jpg";
  std::filesystem::copy_file(at("picture.jpg"), path);
  ASSERT_TRUE(workbench.openPicture(path));
  CblIptcBlock typed;
  typed.setFirstValue(Iptc::caption, "Anna");
  ASSERT_TRUE(session.document().writeCaption(typed.serialise()) && session.saveToDisk().isDone());
  session.frames().emplace_back(session.frames().front()).iptcRecordId = 0;
  typeBelow(path, "Klassentreffen");
  EXPECT_EQ(CblIptcBlock(session.document().captionOf(session.frames().front())), typed);
  const CblIptcBlock second(session.document().captionOf(session.frames().back()));
  EXPECT_EQ(second.firstValue(Iptc::caption), "Klassentreffen");
}

TEST_F(WiredLightTable, APictureFollowsItsFileWhileAnEntryOfAJobIsShownInItsPlace) {
  ASSERT_TRUE(shelf.create("Reise").isDone());
  const std::string path = shelf.folderOf("Reise") + "a.jpg";
  std::filesystem::copy_file(at("picture.jpg"), path);
  for (const std::string& shown : {path, at("picture.jpg")}) {
    ASSERT_TRUE(workbench.openPicture(path));
    Progress progress;
    session.setPictureAside(readDocumentFile(shown, session.runSettings(), progress), session.preferences(),
                            [](const PreferencesRecord&, PreferencesRecord&) {});
    typeBelow(path, "Zu " + shown);
    session.takePictureBack();
    EXPECT_TRUE(workbench.isOpen(path));
    const CblIptcBlock caption(session.document().captionOf(workbench.frame()));
    EXPECT_EQ(caption.firstValue(Iptc::caption), "Zu " + shown);
  }
}

/// A scanner writes each picture to the same path.
TEST_F(WiredLightTable, TheNextPictureIsntTakenForTheOpenOneWhenItGetsAText) {
  ASSERT_TRUE(shelf.create("Reise").isDone());
  const std::string path = shelf.folderOf("Reise") + "a.jpg";
  std::filesystem::copy_file(at("picture.jpg"), path);
  ASSERT_TRUE(workbench.openPicture(path));
  std::filesystem::rename(putPicture("next.jpg", 300), path);
  typeBelow(path, "Das nächste");
  EXPECT_FALSE(workbench.isOpen(path));
}

}  // namespace
