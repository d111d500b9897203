#include "qtdialogs/ui/hot_folder_dialog.h"

#include <gmock/gmock.h>

#include <QFileDialog>
#include <QListWidget>
#include <QProgressBar>
#include <QTemporaryDir>
#include <filesystem>

#include "dialoglibrary/qt_library.h"
#include "qtdialogs/ui/hot_folder_settings.h"
#include "qtdialogs/ui/test_library.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

class HotFolderWindow : public testing::Test {
 protected:
  using Kind = HotFolderRequest::Kind;

  void open() {
    qtLibrary().createHotFolderDialog(&block);
    window = findShownWindow("Ordner");
    panel = item<CblDialog>(*window, HotFolderDialog::settings);
    entries = item<QListWidget>(*window, HotFolderDialog::folders);
  }
  static void tell(const HotFolderMessage& message) { qtLibrary().signalToHotFolderDialog(&message); }
  std::vector<Kind> takeKinds() { return std::exchange(kinds, {}); }
  void chooseInputFolder(const std::string& folder, bool isRefused) {
    whenDialogOpens<QFileDialog>([=](QFileDialog& chooser) {
      if (isRefused) whenDialogOpens([](CblDialog& alert) { alert.sendCommand(cancelCommand); });
      chooser.setDirectory(QString::fromStdString(folder));
      static_cast<QDialog&>(chooser).accept();
    });
    click(*panel, HotFolderSettings::inputFolder);
  }

  std::vector<Kind> kinds;
  std::vector<HotFolderRecord> records;
  HotFolderBlock block{.callback =
                           [this](const HotFolderRequest& request) {
                             kinds.push_back(request.kind);
                             if (request.kind == Kind::synchronize) records = request.records;
                           },
                       .title = "Ordner",
                       .settingsChoices = {{9, "Gleich", "USM "}, {4, "Gleich", ""}},
                       .maxRecords = 2};
  RunningQtLibrary library;
  CblDialog *window = nullptr, *panel = nullptr;
  QListWidget* entries = nullptr;
};

TEST_F(HotFolderWindow, SendsTheListAfterEveryChange) {
  open();
  EXPECT_THAT(kinds, testing::IsEmpty());
  EXPECT_FALSE(panel->findItem(HotFolderSettings::cropToFrame)->isEnabled());
  click(*window, HotFolderDialog::add);
  window->resize(window->minimumSizeHint());
  const QWidget* warning = panel->findItem(HotFolderSettings::noArchiveWarning);
  EXPECT_TRUE(warning->isVisible() && warning->width() >= warning->sizeHint().width());
  EXPECT_FALSE(window->findItem(HotFolderDialog::add)->isEnabled());
  entries->item(1)->setText("Łódź");
  QTest::keyClick(panel->findItem(HotFolderSettings::settingsSet), Qt::Key_End);
  click(*panel, HotFolderSettings::sizeByScale);
  tell({HotFolderSignal::jpegOptions, JPEGOptions{.quality = 55}});
  tell({HotFolderSignal::jpegOptions, JPEGOptions{.quality = 55}});
  EXPECT_EQ(kinds.size(), 5);

  entries->setCurrentRow(0);
  click(*window, HotFolderDialog::remove);
  click(*panel, HotFolderSettings::cropToFrame);
  HotFolderRecord expected;
  expected.name = "Łódź";
  expected.settingsId = 9;
  expected.sizeMode = hot_folder_size::byScale;
  expected.jpegOptions.quality = 55;
  expected.cropToFrame = true;
  EXPECT_THAT(records, testing::ElementsAre(expected));

  click(*window, HotFolderDialog::remove);
  EXPECT_THAT(records, testing::ElementsAre(testing::Field(&HotFolderRecord::name, "Unbenannt")));
}

TEST_F(HotFolderWindow, ADoubleClickRemovesOneEntry) {
  block.maxRecords = 3;
  block.records.resize(3);
  open();
  doubleClick(window->findItem(HotFolderDialog::remove));
  EXPECT_EQ(records.size(), 2);
}

TEST_F(HotFolderWindow, RefusesTheInputFolderOfAnotherEntry) {
  const QTemporaryDir temporary;
  const std::string folder = temporary.path().toStdString();
  std::filesystem::create_directory(folder + "/a");
  std::filesystem::create_directory(folder + "/Ł");
  std::filesystem::create_directory_symlink(folder + "/a", folder + "/link");
  block.records.resize(2);
  block.records[0].settingsId = 77;
  block.records[1].inputFolder = folder + "/link/";
  open();
  EXPECT_EQ(comboGetSelection(*panel, HotFolderSettings::settingsSet), 0) << "The set is gone.";
  chooseInputFolder(folder + "/a", true);
  EXPECT_THAT(kinds, testing::IsEmpty());
  chooseInputFolder(folder + "/Ł", false);
  EXPECT_EQ(records.at(0).inputFolder, folder + "/Ł/");
}

TEST_F(HotFolderWindow, TakesOnlyStopAndTheCloseBoxWhileItRuns) {
  open();
  QTest::mouseClick(window->findItem(HotFolderDialog::start), Qt::LeftButton, {}, {0, 5});
  EXPECT_THAT(kinds, testing::IsEmpty()) << "The click was outside the outline.";
  for (const int id : {HotFolderDialog::start, HotFolderDialog::start, HotFolderDialog::add,
                       HotFolderDialog::remove, HotFolderDialog::leave})
    click(*window, id);
  click(*panel, HotFolderSettings::formatOptions);
  QTest::keyClick(window, Qt::Key_Escape);
  click(*window, HotFolderDialog::stop);
  click(*panel, HotFolderSettings::formatOptions);
  click(*window, HotFolderDialog::start);
  EXPECT_THAT(takeKinds(), testing::ElementsAre(Kind::start, Kind::stop, Kind::formatOptions, Kind::start));

  for (const auto& [fraction, percent] : {std::pair(1.5, 100), {-0.2, 0}, {0.999, 99}}) {
    tell({HotFolderSignal::progressValue, fraction});
    EXPECT_EQ(window->findChild<QProgressBar*>()->value(), percent);
  }
  const HotFolderPicture withoutPixels{2, 3};
  qtLibrary().signalImageToHotFolderDialog(&withoutPixels);
  tell({HotFolderSignal::startRefused, "Nein"});
  EXPECT_EQ(getDlgItemText(*window, HotFolderDialog::problem), "Nein");
  click(*window, HotFolderDialog::leave);
  window->close();
  EXPECT_THAT(takeKinds(), testing::ElementsAre(Kind::leave, Kind::cancelAndLeave));
}

}  // namespace
