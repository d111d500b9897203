#include <filesystem>

#include "captions/test_captions.h"
#include "document/iptc_store.h"
#include "platform/files/test_files.h"
#include "print/layout/layout_document.h"
#include "print/layout/layout_export.h"
#include "print/layout/print_settings.h"
#include "print/layout/test_layout.h"
#include "settings/stores/test_store.h"

namespace {

/// It has every kind of element, and every field differs from its default somewhere.
Layout richLayout(const std::string& first = "/a & b.jpeg", const std::string& second = "/b.tif") {
  const PageText text{"{\\rtf1 Grüße <%fileName>\n}",
                      {"Times New Roman", 12, true, true, true, true, {1, 2, 3}},
                      TextPlacement::left,
                      TextAlignment::right,
                      true,
                      true,
                      3};
  LayoutElement picture = pictureAt({10, 20, 50, 25}, 33.5, first), freeText = cellAt({1, 2, 30, 40}, 90);
  picture.pictureRect = {0, 20, 100, 25};
  picture.flipH = picture.flipV = picture.cropMode = picture.isSelected = true;
  picture.fileOrientation = 6;
  picture.borders[4] = {true, 12, -7, 256, 512, 65280};
  picture.caption = picture.note = freeText.caption = text;
  picture.note.text = "© Ich";
  freeText.isFreeText = true;
  LayoutElement textCell = freeText;
  freeText.isCell = false;

  Layout layout = layoutWith({cellAt({10, 20, 50, 50}, 33.5), picture, freeText, textCell});
  linkPartners(layout.page(), 2, 1);
  layout.pages.resize(3);
  for (const std::string& path : {second, first})
    appendElement(layout, 2, pictureAt({1.0 / 3, 5, 9, 9}, 0, path));
  layout.pages[2].guides = {{true, 12.25}, {false, 3}};
  layout.currentPage = 2;
  layout.grid = {true, GridSettings::Mode::linesPerUnit, EblMeasureUnit::inch, {1, 2}, 3, 4, {1, 0, 200}};
  layout.showsGuides = false;
  layout.format = PaperFormat{"A3", "DIN A3", 297.04, 420, true, {1, 0, 1 / 3.0, 20}};
  return layout;
}

using LayoutFiles = FolderTest;

TEST_F(LayoutFiles, ComeBackEqual) {
  saveLayoutDocument(richLayout(), at("a.xml"));
  EXPECT_EQ(loadLayoutDocument(at("a.xml")), richLayout());
}

TEST_F(LayoutFiles, ThatAreDamagedOrForeignAreRefused) {
  const std::string text = putPrintDialog(storedLayoutOf(richLayout())).text();
  for (const std::string& damaged :
       {std::string(), std::string("\xff\xd8\xff"), text.substr(0, text.size() / 2),
        std::string("<Template></Template>"), std::string("<PrintDialog></PrintDialog>")}) {
    EXPECT_THROW(loadLayoutDocument(put("a.xml", damaged)), WorkFailed);
  }
  EXPECT_THROW(loadLayoutDocument(at("missing.xml")), WorkFailed);
}

TEST_F(LayoutFiles, KeepWhatAnotherVersionHasWritten) {
  XmlDocument document = putPrintDialog(storedLayoutOf(richLayout()));
  XmlNode* element = &document.root;
  for (const char* name : {"Print_Page", "Frame_on_Page", "Frame_Picture"}) {
    element->addChild("Shadow").addChild("Depth").value = name;
    element = &*std::ranges::find(element->children, name, &XmlNode::name);
  }
  element->addChild("Picture_Comment").value = "links";
  ASSERT_EQ(document.save(at("a.xml")), XmlResult::done);
  for (int round = 0; round < 2; ++round) saveLayoutDocument(loadLayoutDocument(at("a.xml")), at("a.xml"));
  const std::string text = readTextFile(at("a.xml")).value_or("");
  for (const char* kept : {"\tPrint_Page\r", "\tFrame_Picture\r", "\tlinks\r"})
    EXPECT_THAT(text, testing::HasSubstr(kept));
}

TEST_F(LayoutFiles, FindTheirPicturesWhenTheFolderOrTheyAloneAreMoved) {
  const std::string picture = put("job/raw/a.jpg");
  saveLayoutDocument(layoutWith({pictureAt({1, 2, 3, 4}, 0, picture)}), at("job/a.xml"));
  std::filesystem::copy(at("job/a.xml"), at("a.xml"));
  EXPECT_EQ(picturePaths(loadLayoutDocument(at("a.xml"))).at(0), picture);
  std::filesystem::rename(at("job"), at("moved"));
  EXPECT_EQ(picturePaths(loadLayoutDocument(at("moved/a.xml"))).at(0), at("moved/raw/a.jpg"));
}

TEST_F(LayoutFiles, FindPicturesThatWereRenamedInTheirFolder) {
  const std::string first = put("1.jpg", "first"), second = put("2.jpg", "second");
  std::filesystem::last_write_time(first, std::filesystem::last_write_time(second) - std::chrono::seconds(1));
  saveLayoutDocument(layoutWith({pictureAt({1, 2, 3, 4}, 0, first), pictureAt({5, 6, 3, 4}, 0, second)}),
                     at("a.xml"));
  std::filesystem::rename(second, at("3.jpg"));
  std::filesystem::rename(first, second);
  EXPECT_THAT(picturePaths(loadLayoutDocument(at("a.xml"))), testing::ElementsAre(second, at("3.jpg")));
}

/// Other albums have copies of a picture, with its time.
TEST_F(LayoutFiles, FindTheirPicturesInARenamedAlbum) {
  const std::string first = put("Mai/1.jpg", "first"), second = put("Mai/2.jpg", "second"),
                    third = put("Mai/3.jpg", "third");
  for (const std::string album : {"Juni", "Juli", "August", "September", "Oktober"}) {
    const std::string copy = put(album + "/1.jpg", "first");
    std::filesystem::last_write_time(copy, std::filesystem::last_write_time(first));
  }
  saveLayoutDocument(layoutWith({pictureAt({1, 2, 3, 4}, 0, first), pictureAt({5, 6, 3, 4}, 0, second),
                                 pictureAt({9, 6, 3, 4}, 0, third)}),
                     at("a.xml"));
  std::filesystem::rename(at("Mai"), at("Hochzeit"));
  std::filesystem::rename(at("Hochzeit/3.jpg"), at("Hochzeit/4.jpg"));
  EXPECT_THAT(picturePaths(loadLayoutDocument(at("a.xml"))),
              testing::ElementsAre(at("Hochzeit/1.jpg"), at("Hochzeit/2.jpg"), at("Hochzeit/4.jpg")));
}

TEST_F(LayoutFiles, FindTheirPicturesWhenAFolderFurtherAboveHasAnotherName) {
  saveLayoutDocument(layoutWith({pictureAt({1, 2, 3, 4}, 0, put("disk/Mai/jpg/1.jpg"))}), at("a.xml"));
  std::filesystem::rename(at("disk/Mai"), at("disk/Hochzeit"));
  EXPECT_THAT(picturePaths(loadLayoutDocument(at("a.xml"))),
              testing::ElementsAre(at("disk/Hochzeit/jpg/1.jpg")));
  std::filesystem::rename(at("disk/Hochzeit"), at("disk/Mai"));
  std::filesystem::rename(at("disk"), at("disk1"));
  put("disk/2.jpg");  // Another disk is mounted there today.
  EXPECT_THAT(picturePaths(loadLayoutDocument(at("a.xml"))), testing::ElementsAre(at("disk1/Mai/jpg/1.jpg")));
}

/// Memory cards have whole seconds, and reading hundreds of pictures would hold the window.
TEST_F(LayoutFiles, DoNotReadPicturesWhoseSizeAndTimeAreTheSame) {
  const std::string path = put("1.jpg", "first");
  const auto time = std::chrono::floor<std::chrono::seconds>(std::filesystem::last_write_time(path));
  std::filesystem::last_write_time(path, time);
  saveLayoutDocument(layoutWith({pictureAt({1, 2, 3, 4}, 0, path)}), at("a.xml"));
  std::filesystem::rename(path, at("2.jpg"));
  std::filesystem::last_write_time(put("1.jpg", "other"), time);
  Layout loaded = loadLayoutDocument(at("a.xml"));
  EXPECT_THAT(picturePaths(loaded), testing::ElementsAre(path));
  EXPECT_THAT(renewMarks(loaded), testing::ElementsAre(path)) << "that reads them, with a progress window";
}

TEST_F(LayoutFiles, TellOnceWhenAnotherPictureHasTakenAPath) {
  const std::string first = put("1.jpg", "first"), second = put("2.jpg", "second"), moved = at("3.jpg");
  TaggedRecordFile store;
  ASSERT_EQ(store.open(at("app.prf")), StoreStatus::open);
  Layout layout = layoutWith({pictureAt({1, 2, 3, 4}, 0, first), pictureAt({5, 6, 3, 4}, 0, second)});
  EXPECT_TRUE(renewMarks(layout).empty());
  saveLayoutDocument(layout, at("a.xml"));
  ASSERT_TRUE(saveKeptLayout(store, layout));
  std::filesystem::rename(second, moved);
  put("1.jpg", "another");
  followInKeptLayout(store, std::vector<FiledPicture>{{FiledPicture::Change::moved, second, moved}});
  for (Layout loaded : {loadLayoutDocument(at("a.xml")), loadKeptLayout(store)}) {
    EXPECT_THAT(renewMarks(loaded), testing::ElementsAre(first));
    EXPECT_TRUE(renewMarks(loaded).empty());
  }
}

TEST_F(LayoutFiles, LeaveADamagedOneAside) {
  saveLayoutDocument(richLayout(), put("a.xml", "<PrintDialog><Print_Page>"));
  EXPECT_EQ(readTextFile(at("a.xml.damaged")), "<PrintDialog><Print_Page>");
  EXPECT_EQ(loadLayoutDocument(at("a.xml")), richLayout());
}

TEST_F(LayoutFiles, NeverReplaceAPictureAndAreNeverTooLargeToRead) {
  EXPECT_THROW(saveLayoutDocument(richLayout(put("a.jpg")), at("a.jpg")), WorkFailed);
  EXPECT_EQ(readTextFile(at("a.jpg")), "x");

  Layout layout;
  layout.pages.resize(mostLayoutPages);
  layout.page().guides.resize(mostLayoutGuides);
  saveLayoutDocument(layout, at("a.xml"));
  EXPECT_EQ(loadLayoutDocument(at("a.xml")), layout);
  layout.page().guides.emplace_back();
  EXPECT_THROW(saveLayoutDocument(layout, at("a.xml")), WorkFailed);
}

TEST(StoredLayout, HasEveryNumberChecked) {
  PrintLayout stored = storedLayoutOf(richLayout());
  stored.currentPage = 9;
  stored.paper.key = "A3 Plus";
  stored.guides[0].page = 4;
  stored.grid.spacing.x = 0;
  stored.grid.units = 77;
  auto &first = stored.pages[0], &last = stored.pages[2];
  first[0].templatePartnerId = 3;
  first[1].picture.framePosition = {};
  first[1].borders[4].size = 1U << 31;
  first[2].position.width = 0;
  first[3].position.x = NAN;
  last[0].uniqueId = last[1].uniqueId = 1;
  last[1].picture.framePosition = {10, 10, 20, 20};
  last[1].picture.thumbnailPosition = {10, 0, 20, 30};

  const Layout layout = layoutOf(stored);
  EXPECT_EQ(layout.currentPage, 2);
  EXPECT_FALSE(layout.format);
  EXPECT_EQ(layout.page().guides.size(), 1);
  EXPECT_EQ(layout.grid.horizontal, 1);
  EXPECT_EQ(layout.grid.unit, EblMeasureUnit::centimeter);
  ASSERT_THAT(idsOf(layout.pages[0]), testing::ElementsAre(1, 2));
  const LayoutElement& picture = layout.pages[0].elements[1];
  EXPECT_TRUE(picture.partner == 0 && picture.pictureRect == picture.frame && picture.borders == noBorders);
  EXPECT_THAT(idsOf(layout.page()), testing::ElementsAre(3, 4));
  EXPECT_THAT(layout.page().elements[1].pictureRect, isRect(0.333, -4, 9, 27));
}

class LayoutExport : public FolderTest {
 protected:
  Outcome exportTo(const Layout& exported, const std::string& name) {
    EXPECT_TRUE(createFolderTree(at("out")));
    return attempt([&] { exportLayout(exported, at("out/" + name), progress); });
  }

  Layout layout = richLayout(put("in/a.jpeg", "first"), put("in/b.tif", "second"));
  Progress progress;
};

TEST_F(LayoutExport, CanBeMovedAndMeetsNoOtherExport) {
  ASSERT_TRUE(exportTo(layout, "one.xml").isDone());
  const Layout other = richLayout(put("in/c.jpeg", "third"), at("out/PictureExport_00030001.tif"));
  ASSERT_TRUE(exportTo(other, "two.xml").isDone());
  std::filesystem::rename(at("out"), at("moved"));

  const std::string first = at("moved/PictureExport_00010002.jpeg"),
                    second = at("moved/PictureExport_00030001.tif");
  Layout moved = richLayout(first, second);
  for (LayoutPage& page : moved.pages) {
    for (LayoutElement& element : page.elements)
      if (element.isPicture()) element.copiedFrom = at(element.path == first ? "in/a.jpeg" : "in/b.tif");
  }
  renewMarks(moved);
  EXPECT_EQ(loadLayoutDocument(at("moved/one.xml")), moved);
  const auto paths = picturePaths(loadLayoutDocument(at("moved/two.xml")));
  EXPECT_EQ(readTextFile(first), "first");
  EXPECT_EQ(readTextFile(paths.at(0)), "third");
  EXPECT_EQ(paths.at(1), second);
}

TEST_F(LayoutExport, StaysMovableAndKeepsTheNamesWhenItIsSavedOrExportedAgain) {
  ASSERT_TRUE(exportTo(layout, "one.xml").isDone());
  saveLayoutDocument(loadLayoutDocument(at("out/one.xml")), at("out/two.xml"));
  ASSERT_TRUE(exportTo(loadLayoutDocument(at("out/two.xml")), "three.xml").isDone());
  std::filesystem::rename(at("out"), at("moved"));
  for (const char* name : {"moved/two.xml", "moved/three.xml"}) {
    const Layout loaded = loadLayoutDocument(at(name));
    EXPECT_EQ(readTextFile(loaded.page().elements[0].path), "second");
    EXPECT_EQ(pagesOf(loaded, {})[2].elements[0].picture->name, "b.tif");
  }
}

TEST_F(LayoutExport, LeavesNothingAfterAFailureOrACancel) {
  EXPECT_THAT(exportTo(richLayout(at("in/a.jpeg"), at("in/gone.tif")), "a.xml").reason,
              testing::HasSubstr("gone.tif"));
  {
    const FullDisk disk(100);
    EXPECT_TRUE(exportTo(layout, "a.xml").hasFailed());
  }
  progress.cancel();
  EXPECT_TRUE(exportTo(layout, "a.xml").isCancelled());
  EXPECT_TRUE(std::filesystem::is_empty(at("out")));
}

using ExportOfPictures = PicturesTest;

TEST_F(ExportOfPictures, TakesTheCaptionsAlongThatNoFileHas) {
  const std::string source = putPicture("a.jpg");
  IptcStore store(IptcStore::Access::change);
  ASSERT_TRUE(store.put(source, captionBlock("Küste").serialise()) && store.save());
  ASSERT_TRUE(createFolderTree(at("out")));
  Progress progress;
  exportLayout(layoutWith({pictureAt({10, 20, 50, 25}, 0, source)}), at("out/a.xml"), progress);
  EXPECT_EQ(captionIn(picturePaths(loadLayoutDocument(at("out/a.xml"))).at(0)), "Küste");
}

using PrintRecords = StoreTest;

TEST_F(PrintRecords, KeepTheLayout) {
  EXPECT_EQ(loadKeptLayout(store), Layout());
  ASSERT_TRUE(saveKeptLayout(store, richLayout()));
  EXPECT_EQ(loadKeptLayout(store), richLayout());
}

TEST_F(PrintRecords, KeepACropHoweverOftenTheyAreWritten) {
  Layout layout = layoutWith({pictureAt({20.0 / 3, 10, 60, 181.26 / 6})});
  layout.page().elements[0].pictureRect = {20.0 / 3, -20, 60, 240};
  ASSERT_TRUE(saveKeptLayout(store, layout));
  const Layout first = loadKeptLayout(store);
  EXPECT_THAT(first.page().elements[0].pictureRect, isRect(6.667, -20, 60, 240));
  ASSERT_TRUE(saveKeptLayout(store, first));
  EXPECT_EQ(loadKeptLayout(store), first);
}

TEST_F(PrintRecords, TheKeptLayoutFollowsMovedPicturesAndFolders) {
  using enum FiledPicture::Change;
  ASSERT_TRUE(saveKeptLayout(store, richLayout("/in/a.jpg", "/input/b.tif")));
  followInKeptLayout(store, std::vector<FiledPicture>{{moved, "/in/a.jpg", "/in/c.jpg"},
                                                      {copied, "/input/b.tif", "/copy.tif"},
                                                      {moved, "/in", "/out"}});
  EXPECT_EQ(loadKeptLayout(store), richLayout("/out/c.jpg", "/input/b.tif"));
}

TEST_F(PrintRecords, KeepTheSettingsAndDoubtEveryNumber) {
  constexpr auto inch = EblMeasureUnit::inch;
  EXPECT_EQ(loadPrintDialogSettings(store, inch), PrintDialogSettings{.unit = inch});
  const PrintDialogSettings settings{{SizePreset::Mode::fixedResolution, 1, 2, 3},
                                     inch,
                                     {"Serif", 9, true},
                                     "p.icc",
                                     3,
                                     "/a.xml",
                                     "b/c.xml",
                                     true,
                                     true,
                                     false,
                                     false,
                                     {7, 8},
                                     PrintSourceMode::hostList,
                                     2,
                                     "/d/",
                                     "e.icc"};
  ASSERT_TRUE(savePrintDialogSettings(store, settings));
  EXPECT_EQ(loadPrintDialogSettings(store, {}), settings);

  std::vector<std::byte> bytes(1656, std::byte{0xff});
  ASSERT_TRUE(store.writeRecord("PDPr", 128, bytes, ""));
  const PrintDialogSettings repaired = loadPrintDialogSettings(store, inch), defaults;
  EXPECT_TRUE(repaired.size == defaults.size && repaired.unit == defaults.unit &&
              repaired.renderingIntent == 0 && repaired.minimumMargins == defaults.minimumMargins &&
              repaired.sourceMode == defaults.sourceMode && repaired.hostListIndex == 1);
}

}  // namespace
