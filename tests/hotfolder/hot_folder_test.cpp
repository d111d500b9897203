/*
 * Drives the hot folder window as a user would and checks the files that come out. The first test
 * reaches it from the main window and compares its results with scans made there; the second
 * starts it directly as a hot folder launcher and changes a stored option set between attempts.
 * Since clicks take effect in the running program, the tests wait for a text or a file before they
 * go on.
 */
#include <gmock/gmock.h>

#include <QTest>
#include <regex>
#include <thread>

#include "batch/hotfolder/hot_folder_list.h"
#include "dialoglibrary/qt_library.h"
#include "firstpicture/first_picture.h"
#include "host/wiring/main_window.h"
#include "mainwindow/options/option_sets.h"
#include "qtdialogs/ui/hot_folder_dialog.h"
#include "qtdialogs/ui/hot_folder_settings.h"
#include "qtdialogs/ui/test_library.h"
#include "session/session.h"
#include "tests/program/program_test.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

CblDialog* waitForHotFolders() {
  CblDialog* window = nullptr;
  // The condition stores what it finds, so the result is null if the window doesn't appear in
  // time.
  waitUntil([&] { return (window = findShownWindow("Brightlane Pallantor")) != nullptr; });
  return window;
}

CblDialog* openHotFolders() {
  waitForMainWindow()->postCommand(command::hotFolder);
  return waitForHotFolders();
}

// The settings are a dialog inside the window. Their controls must be looked up here, while start,
// stop, add and leave belong to the window itself.
CblDialog& panelOf(CblDialog* window) {
  return *item<CblDialog>(*window, HotFolderDialog::settings);
}

// Each test gets a new fixture and with it a freshly written picture.jpg.
struct HotFolderProgram : ProgramTest {
  HotFolderProgram() { EXPECT_TRUE(writeFirstPicture(at("picture.jpg"), 600)); }

  void chooseFolder(CblDialog* window, int button, const std::string& name) const {
    EXPECT_TRUE(createFolderTree(at(name)));
    // The click opens the chooser that chooseFile() then answers, so the folder has to exist by
    // now.
    act([=] { click(panelOf(window), button); });
    chooseFile(at(name));
  }
  // Sets up one job with an archive and a second one with another format. Starting the first
  // without an output folder must bring up a problem, and waiting for its text makes sure that the
  // attempt is over before the folder is chosen.
  void setUpTwoFolders(CblDialog* window) const {
    chooseFolder(window, HotFolderSettings::inputFolder, "in 1");
    act([=] { click(*window, HotFolderDialog::start); });
    EXPECT_TRUE(waitUntil([&] { return !getDlgItemText(*window, HotFolderDialog::problem).empty(); }))
        << "It has no output folder yet.";
    chooseFolder(window, HotFolderSettings::outputFolder, "out 1");
    chooseFolder(window, HotFolderSettings::archiveFolder, "archive");
    act([=] { click(*window, HotFolderDialog::add); });
    chooseFolder(window, HotFolderSettings::inputFolder, "in 2");
    chooseFolder(window, HotFolderSettings::outputFolder, "out 2");
    act([=] {
      click(panelOf(window), HotFolderSettings::preferOriginal);
      QTest::keyClick(panelOf(window).findItem(HotFolderSettings::fileFormat), Qt::Key_Home);
    });
  }
  // Returns the bytes of a file without times such as 2001:02:03 04:05:06, which differ between
  // two runs. A missing file yields a text with its name, so two missing files don't count as
  // equal.
  std::string withoutTimes(const std::string& name) const {
    static const std::regex time(R"(\d{4}:\d\d:\d\d \d\d:\d\d:\d\d)");
    return std::regex_replace(readTextFile(at(name)).value_or(name + " is missing"), time, "");
  }
};

TEST_F(HotFolderProgram, ResultsEqualThoseOfTheMainWindowWhichStaysAsItWas) {
  const std::string photograph = *readTextFile(at("picture.jpg"));
  runProgram(
      [&] {
        // The rotation comes before the first scan, so the comparisons below also cover a picture
        // that was changed in the main window.
        waitForMainWindow()->postCommand(command::rotate);
        scanTo("before.tif");
        CblDialog* window = openHotFolders();
        // The main window must be hidden while this one is open.
        EXPECT_EQ(look(visibleWindows).size(), 1);
        setUpTwoFolders(window);
        act([=] { window->close(); });

        // Starting without setting up again shows that the folders outlast the window.
        window = openHotFolders();
        act([=] { click(*window, HotFolderDialog::start); });
        put("in 1/picture.jpg", photograph);
        put("in 2/picture.jpg", photograph);
        // The first job is done when its picture is in the archive, the second when its picture
        // has left the input folder.
        EXPECT_TRUE(waitUntil(
            [&] { return fileExists(at("archive/picture.jpg")) && !fileExists(at("in 2/picture.jpg")); }));
        act([=] {
          click(*window, HotFolderDialog::stop);
          click(*window, HotFolderDialog::leave);
        });
        scanTo("after.tif");
        scanTo("after.jpg");
      },
      at("picture.jpg"));
  // Comparing inside EXPECT_TRUE keeps a failure from printing whole files.
  EXPECT_TRUE(withoutTimes("out 2/picture.tif") == withoutTimes("before.tif"));
  EXPECT_TRUE(withoutTimes("out 1/picture.jpg") == withoutTimes("after.jpg"));
  EXPECT_TRUE(withoutTimes("after.tif") == withoutTimes("before.tif"));
  EXPECT_TRUE(readTextFile(at("archive/picture.jpg")) == photograph);
}

TEST_F(HotFolderProgram, AHotFolderHostGetsTheWindowAtOnceAndAnOptionSetCountsUntilItIsGone) {
  constexpr int labOptions = 200;
  Session session({.signature = host_signature::hotFolderLauncher});
  ASSERT_TRUE(session.openPicture(at("picture.jpg")).isDone());
  // This is a copy. The session's own preferences stay as they are, which the last line of the
  // test relies on.
  PreferencesRecord options = session.preferences();
  options.CMS_Internal_to_Output = OutputColor::lab;
  const auto keepSet = [&](const PreferencesRecord& kept) {
    session.appStore().writeRecord(optionSetType, labOptions, std::span<const std::byte>(makeOptionSet(kept)),
                                   "Lab");
  };
  HotFolderRecord entry;
  entry.inputFolder = splitPath(put("in/a.jpg", *readTextFile(at("picture.jpg")))).folder;
  entry.outputFolder = at("");
  // Nothing is stored under this number yet, so the first start has to report a missing option
  // set.
  entry.optionsId = labOptions;
  ASSERT_TRUE(saveHotFolderJobs({entry}).isDone());

  const RunningQtLibrary library;
  // Runs beside the main window, whose call below blocks until the window is closed. Declared
  // after the session and the library, the thread is joined before either is destroyed.
  std::jthread person([&] {
    CblDialog* window = waitForHotFolders();
    act([=] { click(*window, HotFolderDialog::start); });
    EXPECT_TRUE(waitUntil(
        [&] { return getDlgItemText(*window, HotFolderDialog::problem).ends_with("nicht mehr."); }));
    act([&] {
      PreferencesRecord ofScanner = options;
      ofScanner.CMS_Input_to_Internal = InputMatching::profile;
      ofScanner.CMS_Profile_Scan_R = at("gone.icc");
      // The set now exists but names a profile that doesn't, so the next start must end in a
      // different message.
      keepSet(ofScanner);
      click(*window, HotFolderDialog::start);
    });
    EXPECT_TRUE(waitUntil(
        [&] { return getDlgItemText(*window, HotFolderDialog::problem).ends_with("geladen werden."); }));
    act([&] {
      // With the usable set stored under the same number, starting again processes the picture
      // without reopening the window.
      keepSet(options);
      click(*window, HotFolderDialog::start);
    });
    EXPECT_TRUE(waitUntil([&] { return !fileExists(at("in/a.jpg")); }));
    act([=] { window->close(); });
  });
  EXPECT_FALSE(runWiredMainWindow(session));
  EXPECT_TRUE(fileExists(at("a.tif"))) << "JPEG can't hold L*a*b*.";
  EXPECT_EQ(session.preferences().CMS_Internal_to_Output, OutputColor::rgb);
}

}  // namespace
