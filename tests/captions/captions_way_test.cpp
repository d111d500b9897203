#include <QFileDialog>
#include <QLineEdit>
#include <QTest>

#include "captions/test_captions.h"
#include "captions/ui/iptc_editor.h"
#include "captions/ui/rename_dialog.h"
#include "firstpicture/first_picture.h"
#include "imagefiles/tags/iptc_fields.h"
#include "tests/program/program_driver.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

struct CaptionsWay : PicturesTest {
  enum Command {
    scan = 1017,
    lightTable = 1220,
    frameCaption = 1231,
    renameSelected = 10534,
    selectAll = 40008,
    selectionCaption = 0xFFF8
  };

  CaptionsWay() {
    setenv("HOME", folder_.path().c_str(), 1);
    setenv("XDG_RUNTIME_DIR", folder_.path().c_str(), 1);
  }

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
    const QPointer<QWidget> chooser =
        windowOpenedBy([window = waitForMainWindow()] { window->sendCommand(scan); });
    act([=, path = at(name)] {
      auto* field = chooser->findChild<QLineEdit*>("fileNameEdit");
      field->setText(QString::fromStdString(path));
      QTest::keyClick(field, Qt::Key_Return);
    });
    EXPECT_TRUE(waitUntil([&] { return fileExists(at(name)) && visibleWindows().size() == 1; }));
    waitForEndOfWork();
    return captionIn(at(name));
  }
};

TEST_F(CaptionsWay, TheOpenPictureIsCaptionedAndRenamedAndGoesOnBeingSaved) {
  const std::string picture = put("shoot/a.jpg");
  ASSERT_TRUE(writeFirstPicture(picture, 300) && writeIptcIntoFile(captionBlock("alt"), picture));
  runProgram(
      [&] {
        switchWindow(lightTable);
        waitForMainWindow()->postCommand(selectAll);
        changeCaption(selectionCaption, "alt", "Datei");
        ASSERT_TRUE(waitUntil([&] { return captionIn(picture) == "Datei"; }));
        useDialog(renameSelected, [](CblDialog& dialog) {
          click(dialog, CblRenameFilesDialog::usesFolder);
          click(dialog, okCommand);
        });
        ASSERT_TRUE(waitUntil([&] { return !fileExists(picture); }));
        waitForEndOfWork();
        switchWindow(closeWindowCommand);
        EXPECT_EQ(captionOfScan("one.tif"), "Datei");
        changeCaption(frameCaption, "Datei", "Grüße");
        EXPECT_EQ(captionOfScan("two.tif"), "Grüße");
      },
      picture);
  EXPECT_EQ(captionIn(at("shoot/shoot.jpg")), "Datei");
}

}  // namespace
