#include "captions/test_captions.h"
#include "captions/ui/iptc_editor.h"
#include "captions/ui/rename_dialog.h"
#include "firstpicture/first_picture.h"
#include "imagefiles/tags/iptc_fields.h"
#include "lighttable/ui/light_table_items.h"
#include "tests/program/program_test.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

struct CaptionsWay : ProgramTest {
  /// The dialogs are the plug-in's, so they are known here only by their items.
  static void useDialog(int command, const std::function<void(CblDialog&)>& use) {
    const QPointer<QWidget> opened =
        windowOpenedBy([window = waitForMainWindow(), command] { window->sendCommand(command); });
    ASSERT_TRUE(opened);
    act([=] { use(static_cast<CblDialog&>(*opened)); });
    ASSERT_TRUE(waitUntil([&] { return !opened; }));
  }
  static void changeCaption(int command, const std::string& before, const std::string& after) {
    useDialog(command, [=](CblDialog& editor) {
      const CblDialog& page = *item<CblDialog>(editor, CblIptcEditor::page);
      EXPECT_EQ(getDlgItemText(page, findIptcField(Iptc::caption)->item), before);
      typeText(page, findIptcField(Iptc::caption)->item, after);
      click(editor, CblIptcEditor::accept);
    });
  }
  static void switchWindow(int command) {
    CblDialog* window = waitForMainWindow();
    window->postCommand(command);
    ASSERT_TRUE(waitUntil([&] { return !window->isVisible(); }));
  }
  std::string captionOfScan(const std::string& name) const {
    scanTo(name);
    return captionIn(at(name));
  }
};

TEST_F(CaptionsWay, TheOpenPictureIsCaptionedAndRenamedAndGoesOnBeingSaved) {
  const std::string picture = put("shoot/a.jpg");
  ASSERT_TRUE(writeFirstPicture(picture, 300) && writeIptcIntoFile(captionBlock("alt"), picture));
  runProgram(
      [&] {
        switchWindow(command::lightTable);
        waitForMainWindow()->postCommand(light_table::selectAll);
        changeCaption(light_table::iptc, "alt", "Datei");
        ASSERT_TRUE(waitUntil([&] { return captionIn(picture) == "Datei"; }));
        useDialog(light_table::renameSelected, [](CblDialog& dialog) {
          click(dialog, CblRenameFilesDialog::usesFolder);
          click(dialog, okCommand);
        });
        ASSERT_TRUE(waitUntil([&] { return !fileExists(picture); }));
        waitForEndOfWork();
        switchWindow(closeWindowCommand);
        EXPECT_EQ(captionOfScan("one.tif"), "Datei");
        changeCaption(command::iptc, "Datei", "Grüße");
        EXPECT_EQ(captionOfScan("two.tif"), "Grüße");
      },
      picture);
  EXPECT_EQ(captionIn(at("shoot/shoot.jpg")), "Datei");
}

}  // namespace
