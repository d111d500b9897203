#include "platform/ui/choosers.h"

#include <gmock/gmock.h>

#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QTemporaryDir>

#include "platform/files.h"
#include "platform/ui/dialog_driver.h"
#include "platform/ui/dialog_items.h"

/// Calls `act` with the file dialog that opens next.
static void whenChooserOpens(std::function<void(QFileDialog&)> act) {
  auto* timer = new QTimer(qApp);
  QObject::connect(timer, &QTimer::timeout, [=] {
    for (QWidget* window : QApplication::topLevelWidgets()) {
      auto* chooser = dynamic_cast<QFileDialog*>(window);
      if (!chooser || !chooser->isVisible()) continue;
      timer->stop();
      timer->deleteLater();
      return act(*chooser);
    }
  });
  timer->start(5);
}

static void accept(QFileDialog& chooser) {
  QMetaObject::invokeMethod(&chooser, "accept");
}

class ChoosersTest : public testing::Test {
 protected:
  ChoosersTest() {
    EXPECT_TRUE(writeTextFile(path("Boot.tif"), "12345"));
    EXPECT_TRUE(createFolderTree(path("Album")));
  }

  std::string path(const std::string& name) const { return folder_.filePath(name.c_str()).toStdString(); }

  QTemporaryDir folder_;
};

TEST_F(ChoosersTest, ANameIsNeverEmpty) {
  whenDialogOpens([](CblDialog& dialog) {
    EXPECT_EQ(getDlgItemText(dialog, 1228), "Name der Kurve:");
    typeText(dialog, 1108, " ");
    setDlgItemText(dialog, 1108, "");
    click(dialog, 1);
    EXPECT_TRUE(dialog.isVisible());
    typeText(dialog, 1108, "Küste");
    click(dialog, 1);
  });
  EXPECT_EQ(askForName(nullptr, "Kurve_128", 723), "Küste");

  whenDialogOpens([](CblDialog& dialog) { click(dialog, 2); });
  EXPECT_EQ(askForName(nullptr, "Kurve_128"), std::nullopt);
}

TEST_F(ChoosersTest, AFolderEndsWithASlash) {
  whenChooserOpens([](QFileDialog& chooser) {
    chooser.selectFile("Album");
    accept(chooser);
  });
  EXPECT_EQ(browseForFolder(nullptr, "", path("")), path("Album/"));
}

TEST_F(ChoosersTest, TheNameToSaveFollowsTheFileType) {
  FileChoice choice{
      .filters = {{"TIFF", "*.tif;*.tiff"}, {"JPEG", "*.jpg"}}, .folder = path(""), .name = "Kuh.2026"};
  std::vector<int> used;
  choice.onFilter = [&](int filter) { used.push_back(filter); };
  whenChooserOpens([](QFileDialog& chooser) { accept(chooser); });
  EXPECT_EQ(showSaveFileDialog(nullptr, choice), path("Kuh.2026.tif"));
  whenChooserOpens([](QFileDialog& chooser) {
    auto* name = chooser.findChild<QLineEdit*>();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&chooser));
    name->setFocus();
    name->selectAll();
    QTest::keyClicks(name, "Schaf.v2");
    QTest::keyClick(name, Qt::Key_Return);
  });
  EXPECT_EQ(showSaveFileDialog(nullptr, choice), path("Schaf.v2.tif"));

  choice.name = "Kuh.tif";
  choice.filter = 2;
  whenChooserOpens([](QFileDialog& chooser) {
    auto* types = chooser.findChild<QComboBox*>("fileTypeCombo");
    QTest::keyClick(types, Qt::Key_Up);
    QTest::keyClick(types, Qt::Key_Down);
    accept(chooser);
  });
  EXPECT_EQ(showSaveFileDialog(nullptr, choice), path("Kuh.jpg"));
  EXPECT_THAT(used, testing::ElementsAre(1, 1, 2, 1, 2));
}

TEST_F(ChoosersTest, PicturesHaveAPreviewAndExtrasStayWithTheCaller) {
  std::string previewed;
  setPreviewReader([&](const std::string& file, int side) {
    previewed = file;
    return Bitmap(side, side / 2, 24);
  });
  QLabel extra("Zähler");
  whenChooserOpens([&](QFileDialog& chooser) {
    EXPECT_TRUE(extra.isVisible());
    auto hasPicture = [&] {
      for (auto* label : chooser.findChildren<QLabel*>()) {
        if (!label->pixmap().isNull() && label->pixmap().width() == 200) return true;
      }
      return false;
    };
    EXPECT_TRUE(QTest::qWaitFor(hasPicture));
    accept(chooser);
  });
  EXPECT_EQ(showOpenImageFileDialog(nullptr, {.folder = path(""), .name = "Boot.tif", .extra = &extra}),
            path("Boot.tif"));
  EXPECT_EQ(previewed, path("Boot.tif"));
  EXPECT_EQ(extra.parentWidget(), nullptr);
  setPreviewReader([](const std::string&, int) { return Bitmap(); });
}
