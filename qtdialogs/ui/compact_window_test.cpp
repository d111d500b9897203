#include "qtdialogs/ui/compact_window.h"

#include <gmock/gmock.h>

#include "dialoglibrary/qt_library.h"
#include "qtdialogs/ui/test_library.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

class CompactWindow : public testing::Test {
 protected:
  CblDialog& open() {
    qtLibrary().createMARLD(&block);
    qtLibrary().initMARLD(nullptr);
    events.clear();
    return *findShownWindow("Klein");
  }
  static void tell(const MarldMessage& message) { qtLibrary().signalToMARLD(&message); }
  static std::string sizeIn(const CblDialog& window) {
    return getDlgItemText(window, marld::outputWidth) + " x " + getDlgItemText(window, marld::outputHeight) +
           " " + getDlgItemText(window, marld::widthUnit);
  }

  std::vector<int> events;
  double scale = 0;
  MarldSettingsBlock block{.callback =
                               [this](const BridgeCallbackMessage& message) {
                                 using enum BridgeEvent;
                                 if (message.code == activated || message.code == deactivated) return;
                                 events.push_back(int(message.code));
                                 this->scale = message.scale;
                               },
                           .title = "Klein",
                           .qualityTable = {5, {{"Web", 4}, {"Druck", 5}, {"Foto", 6}}},
                           .zoomEnabled = true,
                           .zoomSteps = 5,
                           .zoomMin = 25,
                           .zoomMax = 400,
                           .zoomScale = 50,
                           .outputWidth = 10,
                           .outputHeight = 20,
                           .unitNames = {"inch", "cm"}};
  RunningQtLibrary library;
};

TEST(DialogLibrary, HasWindowsOnlyWhileItRunsAndStartsTwice) {
  EXPECT_FALSE(bindQtLibrary("/nowhere/marld.so").createHotFolderDialog);
  EXPECT_FALSE(bindQtLibrary("libm.so.6").createHotFolderDialog);
  const auto opens = [] {
    qtLibrary().createMARLD(nullptr);
    qtLibrary().initMARLD(nullptr);
    return findShownWindow("Brightlane") != nullptr;
  };
  for (int round = 0; round < 2; ++round) {
    EXPECT_FALSE(opens());
    const RunningQtLibrary library;
    qtLibrary().initMARLD(nullptr);
    qtLibrary().signalImageToHotFolderDialog(nullptr);
    EXPECT_TRUE(opens());
  }
  EXPECT_THAT(QApplication::topLevelWidgets(), testing::IsEmpty());
}

TEST_F(CompactWindow, TellsWhatTheUserDoes) {
  qtLibrary().createMARLD(&block);
  EXPECT_THAT(events, testing::ElementsAre(10, 13));
  EXPECT_FALSE(findShownWindow("Klein"));

  CblDialog& window = open();
  EXPECT_FALSE(window.findItem(marld::filter)->isVisible());
  for (const int id : {marld::process, marld::prescan, marld::quit, marld::widthUnit, marld::heightUnit})
    click(window, id);
  QTest::keyClick(&window, Qt::Key_Escape);
  window.close();
  EXPECT_TRUE(window.isVisible()) << "the caller closes it";
  QTest::keyClick(window.findItem(marld::quality), Qt::Key_Down);
  QTest::keyClick(window.findItem(marld::zoom), Qt::Key_Right);
  EXPECT_DOUBLE_EQ(scale, 100);
  QTest::keyClick(window.findItem(marld::userMode), Qt::Key_Down);
  EXPECT_THAT(events, testing::ElementsAre(0, 1, 2, 8, 7, 2, 6, 9, 3));
  EXPECT_FALSE(window.isVisible());
}

TEST_F(CompactWindow, ShowsWhatTheCallerTells) {
  block.unitIndex = 1;
  CblDialog& window = open();
  EXPECT_EQ(sizeIn(window), "12.7 x 25.4 cm");
  tell({MarldSignal::rotation, std::int16_t(3)});
  tell({MarldSignal::outputWidth, 1.0});
  tell({MarldSignal::scale, 100.0});
  EXPECT_EQ(sizeIn(window), "50.8 x 2.5 cm");
  EXPECT_EQ(getSliderPos(window, marld::zoom), 1);

  tell({MarldSignal::prescanStarted});
  tell({MarldSignal::quitText, "Abbrechen"});
  tell({MarldSignal::settings});
  tell({MarldSignal(12)});
  click(window, marld::process);
  click(window, marld::quit);
  tell({MarldSignal::prescanEnded});
  click(window, marld::process);
  EXPECT_THAT(events, testing::ElementsAre(2, 0));
  EXPECT_EQ(getDlgItemText(window, marld::quit), "Abbrechen");
  tell({MarldSignal::close});
  EXPECT_FALSE(window.isVisible());
}

TEST_F(CompactWindow, TakesAnyZoomRangeAndTable) {
  CblDialog& window = open();
  block.filterTable.entries.resize(40);
  struct Case {
    double minimum, scale;
    int position;
  };
  for (const Case& zoom : {Case{25, 141, 2}, {25, 142, 3}, {25, 1e9, 4}, {400, 100, 0}, {0, 100, 0}}) {
    block.zoomMin = zoom.minimum;
    block.zoomScale = zoom.scale;
    tell({MarldSignal::settings, &block});
    EXPECT_EQ(getSliderPos(window, marld::zoom), zoom.position) << zoom.scale;
  }
  EXPECT_EQ(comboGetCount(window, marld::filter), 25);
}

}  // namespace
