#include <dlfcn.h>
#include <gmock/gmock.h>

#include <QColorSpace>
#include <QFileDialog>
#include <QTest>

#include "calibration/test_target.h"
#include "netservices/testing/test_services.h"
#include "netservices/ui/update_wizard.h"
#include "netservices/ui/welcome_dialog.h"
#include "platform/files/folders.h"
#include "tests/program/program_test.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

enum OtherItem { calibrationStatus = 1246, webUpdate = 1354, productInfo = 1357, welcomeAgain = 1431 };

const QString welcomeTitle = "Willkommen bei Brightlane";

QWidget* shownWindow(const QString& title) {
  for (QWidget* window : visibleWindows()) {
    if (window->windowTitle().startsWith(title)) return window;
  }
  return nullptr;
}

CblDialog* waitForDialog(const QString& title) {
  return static_cast<CblDialog*>(
      waitForWindow([&](QWidget& window) { return window.windowTitle().startsWith(title); }));
}

CblDialog* openByCommand(int id) {
  return static_cast<CblDialog*>(
      windowOpenedBy([window = waitForMainWindow(), id] { window->sendCommand(id); }).data());
}

void closeAndWait(QWidget* window) {
  const QPointer<QWidget> open = window;
  act([=] { window->close(); });
  waitUntil([&] { return !open; });
}

CblDialog* pageWithWelcomeButton(const CblDialog* dialog) {
  for (QWidget* part : dialog->findChildren<QWidget*>()) {
    if (auto* page = dynamic_cast<CblDialog*>(part); page && page->findItem(welcomeAgain)) return page;
  }
  return nullptr;
}

class Internet : public ServicesTest {
 protected:
  Internet() {
    liveIn(folder_.path());
    const TargetPicture scan = scanIt8Target(targetTurnedBy(0));
    QImage picture(scan.samples.width(), scan.samples.rows(), QImage::Format_RGB32);
    for (int y = 0; y < picture.height(); ++y) {
      for (int x = 0; x < picture.width(); ++x) {
        const auto sample = [&](int channel) { return scan.samples.view().plane(y, channel)[x] >> 8; };
        picture.setPixel(x, y, qRgb(sample(0), sample(1), sample(2)));
      }
    }
    picture.setColorSpace(QColorSpace::SRgb);
    EXPECT_TRUE(picture.save(QString::fromStdString(target), "JPEG", 100));
  }

  /// Gives the title of the first file dialog, and the calibration's status at that moment.
  static std::string calibrateUntilChooser() {
    waitForMainWindow()->postCommand(command::it8Calibration);
    QWidget* chooser =
        waitForWindow([](QWidget& window) { return qobject_cast<QFileDialog*>(&window) != nullptr; });
    auto* dialog = static_cast<CblDialog*>(chooser->parentWidget());
    const std::string seen = look([&] {
      return chooser->windowTitle().toStdString() + " " + getDlgItemText(*dialog, calibrationStatus);
    });
    closeAndWait(chooser);
    closeAndWait(dialog);
    return seen;
  }

  const std::string target = at("target.jpg");
};

// It comes first, because the library is never unloaded.
TEST_F(Internet, WithoutAServerNothingIsOfferedOrLoaded) {
  runProgram(
      [] {
        CblDialog* box = openByCommand(command::about);
        EXPECT_FALSE(look([=] {
          return box->findItem(webUpdate)->isVisible() || box->findItem(productInfo)->isVisible();
        }));
        closeAndWait(box);
        CblDialog* dialog = openByCommand(command::options);
        EXPECT_FALSE(
            look([=] { return pageWithWelcomeButton(dialog)->findItem(welcomeAgain)->isVisible(); }));
        closeAndWait(dialog);
        EXPECT_THAT(calibrateUntilChooser(), testing::StartsWith(stringText(Text::chooseReferenceFile)));
        EXPECT_FALSE(look([] { return shownWindow(welcomeTitle); }));
      },
      target);
  EXPECT_FALSE(dlopen(joinPath(getModuleFolder(), "Netporter.so").c_str(), RTLD_NOW | RTLD_NOLOAD));
}

TEST_F(Internet, TheWelcomeComesUntilItIsUntickedAndOnlyTheWizardAsksTheServer) {
  const TestServer server([](const std::string&) { return TestReply::of("<UPDATE>F</UPDATE>"); });
  server.becomeConfigured();
  runProgram([] { closeAndWait(waitForDialog(welcomeTitle)); }, target);
  runProgram(
      [] {
        CblDialog* welcome = waitForDialog(welcomeTitle);
        act([=] { click(*welcome, CblWelcomeDialog::showAtStart); });
        closeAndWait(welcome);
      },
      target);
  runProgram(
      [&] {
        CblDialog* dialog = openByCommand(command::options);
        EXPECT_FALSE(look([] { return shownWindow(welcomeTitle); }));
        act([=] { click(*pageWithWelcomeButton(dialog), welcomeAgain); });
        CblDialog* welcome = waitForDialog(welcomeTitle);
        EXPECT_FALSE(look([=] { return isItemChecked(*welcome, CblWelcomeDialog::showAtStart); }));
        closeAndWait(welcome);
        closeAndWait(dialog);

        openByCommand(command::about)->postCommand(webUpdate);
        CblDialog* wizard = waitForDialog("Update-Assistent");
        EXPECT_EQ(server.connections, 0);
        wizard->postCommand(CblUpdateWizard::next);
        EXPECT_TRUE(waitUntil([=] { return getDlgItemText(*wizard, cancelCommand) == "Fertig"; }));
        closeAndWait(wizard);
      },
      target);
  EXPECT_THAT(server.requests(), testing::ElementsAre(testing::HasSubstr("&cur_vers=6.6.2&")));
  EXPECT_THAT(browser.opened, testing::ElementsAre(testing::HasSubstr("keyword=GetUpgrade")));
}

TEST_F(Internet, ACalibrationFetchesItsReferenceOnceAndKeepsNoWebPage) {
  const TestServer server([isFirst = true](const std::string&) mutable {
    return TestReply::of(std::exchange(isFirst, false) ? "<html>Hotel</html>"
                                                       : referenceText(drawnReference()));
  });
  server.becomeConfigured();
  runProgram(
      [&] {
        closeAndWait(waitForDialog(welcomeTitle));
        EXPECT_THAT(calibrateUntilChooser(),
                    testing::AllOf(testing::StartsWith(stringText(Text::chooseReferenceFile)),
                                   testing::EndsWith(server.address())));
        for (int round = 0; round < 2; ++round)
          EXPECT_THAT(calibrateUntilChooser(), testing::StartsWith(stringText(Text::saveCalibrationAs)));
      },
      target);
  EXPECT_THAT(server.requests(), testing::ElementsAre(testing::StartsWith("GET /getit8/R151101.txt "),
                                                      testing::StartsWith("GET /getit8/R151101.txt ")));
}

}  // namespace
