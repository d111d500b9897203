#include "host/wiring/image_settings.h"

#include <QDockWidget>
#include <QMainWindow>
#include <QTabWidget>

#include "cameraraw/test_dng.h"
#include "cameraraw/ui/image_settings_rows.h"
#include "cameraraw/ui/image_settings_window.h"
#include "film/negative_conversion.h"
#include "host/wiring/negatives.h"
#include "host/wiring/tones.h"
#include "imaging/numbers/vector3.h"
#include "mainwindow/palette/palette_links.h"
#include "mainwindow/preview/preview_zoom.h"
#include "mainwindow/test_window.h"
#include "platform/files/temporary_file.h"
#include "widgets/dialog_driver.h"
#include "widgets/input/modal_scope.h"

namespace {

using namespace ImageSettingsItem;

/// A wall that is a little blue, with a red corner at the sensor's top left.
Vector3 wall(int x, int y) {
  return x < 32 && y < 24 ? Vector3{0.4, 0.03, 0.03} : Vector3{0.1, 0.11, 0.14};
}

class ImageSettingsTest : public MainWindowTest {
 protected:
  ImageSettingsTest() {
    wireImageSettings(workbench, wireTones(workbench));
    for (QWidget* part : window.findChildren<QWidget*>()) {
      if (auto* found = dynamic_cast<ImageSettingsWindow*>(part)) settings = found;
    }
  }

  void open(const std::string& path) {
    ASSERT_TRUE(workbench.openPicture(path));
    waitForPreview();
  }

  /// The middle of the delivered picture.
  Vector3 delivered() {
    Progress progress;
    const auto pixels = readAllRows<std::uint8_t>(*workbench.road()(workbench.frame(), progress));
    const auto at = [&](int channel) {
      return double(pixels.view().plane(pixels.rows() / 2, channel)[pixels.width() / 2]);
    };
    return {at(0), at(1), at(2)};
  }

  ImageSettingsWindow* settings = nullptr;
  TemporaryFile cameraFile{"wall.dng"}, otherFile{"other.dng"};
};

TEST_F(ImageSettingsTest, EachControlMovesACameraFileItsWayAndResetGoesBack) {
  open(TestCamera().photograph(cameraFile.path(), wall));
  const Vector3 first = delivered();
  const auto after = [&](int field, const std::string& text) {
    click(*settings, reset);
    EXPECT_EQ(delivered(), first);
    typeText(*settings, field, text);
    return delivered();
  };
  EXPECT_GT(after(exposureNumber, "1")[1], first[1] + 30);
  waitForPreview();
  EXPECT_NEAR(workbench.readColor({120, 100}).value().after.green, delivered()[1], 2);
  EXPECT_GT(after(whiteBalanceNumber, "12000")[0], first[0] + 10);
  const Vector3 magenta = after(tintNumber, "1.5");
  EXPECT_LT(magenta[1], magenta[0] - 10);
  const Vector3 grey = after(saturationNumber, "-50");
  EXPECT_NEAR(grey[0], grey[2], 1);

  click(*settings, reset);
  click(*settings, pipette);
  clickOnPreview({0.2, 0.15});
  EXPECT_NEAR(delivered()[0], delivered()[2], 1);
  click(*settings, asShot);
  EXPECT_EQ(delivered(), first);
  click(*settings, measured);
  EXPECT_EQ(workbench.session().image().raw.development.balance, BalanceKind::measured);
  EXPECT_NE(delivered(), first);
}

TEST_F(ImageSettingsTest, UnderAZoomANegativeThatIsDevelopedAnewIsShownWithTheTonesOfItsFile) {
  PaletteLinks palette;
  wireNegatives(workbench, palette);
  open(TestCamera{.width = 900, .height = 600}.photograph(cameraFile.path(), [](int x, int y) {
    return (0.2 + 1e-6 * x * y) * Vector3{0.9, 0.5, 0.3};
  }));
  palette.negatives.choose(true);
  workbench.zoom().zoomToImageRect({3, 2, 2, 2});
  waitForPreview();
  workbench.editPreferences([](PreferencesRecord& changed) { changed.General_No_Realtime = true; });
  const auto lowest = [&](const std::string& exposure) {
    typeText(*settings, exposureNumber, exposure);
    EXPECT_TRUE(QTest::qWaitFor([this] { return isFilmMeasured(workbench.frame()); }));
    waitForPreview();
    return workbench.frame().filmParameters[0].low;
  };
  const float before = workbench.frame().filmParameters[0].low;
  EXPECT_LT(lowest("-1"), before * 0.7);
  EXPECT_NEAR(lowest("0"), before, 0.01);
}

TEST_F(ImageSettingsTest, TheDevelopmentStaysWithItsPicture) {
  const std::string scan = workbench.picture().path;
  open(TestCamera().photograph(cameraFile.path(), wall));
  typeText(*settings, exposureNumber, "2");
  const auto roughWall = [](int x, int y) { return (0.8 + (x * 7 + y * 13) % 11 * 0.02) * wall(x, y); };
  open(TestCamera().photograph(otherFile.path(), roughWall));
  EXPECT_EQ(getItemNumber(*settings->findItem(exposureNumber)), 0);
  open(scan);
  EXPECT_FALSE(settings->findItem(tint));
  typeText(*settings, exposureNumber, "20");
  EXPECT_EQ(workbench.frame().imageExposure, 20);
  open(cameraFile.path());
  EXPECT_EQ(getItemNumber(*settings->findItem(exposureNumber)), 2);
}

TEST_F(ImageSettingsTest, DialogsOpenBesideThePictureWhicheverTabIsInFront) {
  auto* first = window.findChild<QDockWidget*>("image-settings");
  QDockWidget* second = workbench.shell().addPanel("second", "Zweites", new QWidget);
  window.findChild<QMainWindow*>()->tabifyDockWidget(first, second);
  second->show();
  QCoreApplication::processEvents();  // The tabs are made now.
  second->raise();
  ASSERT_TRUE(QTest::qWaitFor([&] { return first->x() < 0; }, 30000));
  EXPECT_TRUE(window.geometry().contains(workbench.dialogPlace()));
}

TEST_F(ImageSettingsTest, AllOrientationsOpenUpright) {
  struct Corner {
    bool isRight, isBottom;
  };
  constexpr Corner redCorners[] = {{false, false}, {true, false}, {true, true}, {false, true},
                                   {false, false}, {true, false}, {true, true}, {false, true}};
  for (int orientation = 1; const auto [isRight, isBottom] : redCorners) {
    const TemporaryFile file(std::to_string(orientation) + ".dng");
    open(TestCamera{.orientation = orientation}.photograph(file.path(), wall));
    const Rect shown =
        previewArea(workbench.preview().geometry.area, workbench.preview().geometry.orientation);
    EXPECT_EQ(shown.bottom > shown.right, orientation > 4) << orientation;
    const RgbColor color =
        workbench.readColor({isRight ? shown.right - 20 : 20, isBottom ? shown.bottom - 20 : 20})->after;
    EXPECT_GT(color.red, color.blue + 50) << orientation;
    ++orientation;
  }
}

TEST_F(ImageSettingsTest, TheNavigatorComesWithTheZoomAndMovesIt) {
  open(TestCamera{.width = 900, .height = 600}.photograph(cameraFile.path(), wall));
  constexpr int navigatorPage = 2;
  auto* tabs = item<QTabWidget>(*settings, pages);
  EXPECT_FALSE(tabs->isTabVisible(navigatorPage));
  workbench.zoom().zoomToImageRect({0, 0, 1, 1});
  ASSERT_TRUE(tabs->isTabVisible(navigatorPage));
  tabs->setCurrentIndex(navigatorPage);
  QWidget* view = settings->findItem(navigator);
  EXPECT_TRUE(QTest::qWaitFor(
      [&] {
        QTest::mouseClick(view, Qt::LeftButton, {}, {view->width() - 5, view->height() / 2});
        return workbench.zoom().geometry().shown.x > 1;
      },
      60000));

  bool isOpenUnderTool = false;
  const auto runTool = [&](const CommandCall&) {
    CblDialog tool(&window, "");
    const ModalScope scope(&tool);
    isOpenUnderTool = takesInput(*view);
    EXPECT_FALSE(takesInput(*tabs));
  };
  for (const int id : {command::cloning, command::redEyes}) {
    workbench.commands().add(id, {.run = runTool, .isTool = true});
    ASSERT_TRUE(workbench.commands().run(id));
    EXPECT_EQ(isOpenUnderTool, id == command::cloning);
  }
  workbench.zoom().leaveZoomToFrame();
  EXPECT_EQ(tabs->currentIndex(), 0);
}

}  // namespace
