#include "host/wiring/automatic.h"

#include "autodetect/motif_presets.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "document/new_frames.h"
#include "imagefiles/output/image_writer.h"
#include "mainwindow/palette/palette_links.h"
#include "mainwindow/preview/preview_zoom.h"
#include "mainwindow/test_window.h"
#include "platform/files/files.h"
#include "widgets/dialog_driver.h"

namespace {

class WiredAutomatic : public MainWindowTest {
 protected:
  WiredAutomatic() { wireAutomatic(workbench, palette); }
  const ChannelCurveBlock& green() const { return workbench.frame().toneBlocks[2]; }

  PaletteLinks palette;
};

TEST_F(WiredAutomatic, TheButtonTakesTheTypeThatIsShownAndCanBeTakenBack) {
  const ChannelCurveBlock plain = green();
  palette.imageTypes.choose(motif::skin);
  EXPECT_EQ(green().contrast, -10);
  commands.run(command::imageAutomatic, {.modifiers = Qt::AltModifier});
  EXPECT_EQ(green(), plain);
  commands.run(command::imageAutomatic);
  EXPECT_GE(green().contrast, 0);
  EXPECT_NE(green(), plain);
  commands.run(command::undo);
  EXPECT_EQ(green(), plain);
}

TEST_F(WiredAutomatic, ItMeasuresTheWholeFrameWhateverTheZoomShows) {
  commands.run(command::imageAutomatic);
  const ChannelCurveBlock unzoomed = green();
  commands.run(command::undo);
  workbench.zoom().zoomToImageRect({0.05, 0.05, 0.1, 0.1});
  waitForPreview();
  commands.run(command::imageAutomatic);
  EXPECT_NEAR(green().shadow, unzoomed.shadow, 4);
  EXPECT_NEAR(green().highlight, unzoomed.highlight, 4);
}

TEST_F(WiredAutomatic, ItRunsAfterANewPreviewOnlyOnRequest) {
  for (const bool isAsked : {false, true}) {
    workbench.editPreferences([&](PreferencesRecord& preferences) { preferences.Auto_On_Open = isAsked; });
    workbench.runPrescan();
    waitForPreview();
    EXPECT_EQ(green().outputMax != 255, isAsked);
  }
}

TEST_F(WiredAutomatic, OnOpeningItLeavesUndoToTheWorkOnTheFormerPicture) {
  session.editPreferences([](PreferencesRecord& preferences) { preferences.Auto_On_Open = true; });
  workbench.editFrame([](FrameSettings& frame) { frame.usmStrength = 222; });
  ASSERT_TRUE(workbench.openPicture(putPicture("picture.jpg", 300)));
  waitForPreview();
  commands.run(command::undo);
  EXPECT_EQ(workbench.frame().usmStrength, 222);
}

TEST_F(WiredAutomatic, WhatIsDeliveredBeforeThePreviewIsThereHasTheTonesThatItWillShow) {
  session.editPreferences([](PreferencesRecord& preferences) {
    preferences.Auto_On_Open = true;
    preferences.SaveFile_To_File = false;
  });
  const ChannelCurveBlock plain = green();
  ASSERT_TRUE(workbench.openPicture(putPicture("other.jpg", 330)));
  ASSERT_TRUE(commands.run(command::scan));
  const ChannelCurveBlock delivered = green();
  EXPECT_NE(delivered, plain);
  waitForPreview();
  EXPECT_EQ(delivered, green());
}

TEST_F(WiredAutomatic, OnOpeningItKeepsTonesThatWereSetByHand) {
  session.editPreferences([](PreferencesRecord& preferences) {
    preferences.Auto_On_Open = preferences.General_Keep_Setting = true;
  });
  const auto tonesAfterOpening = [&](const std::string& path) {
    EXPECT_TRUE(workbench.openPicture(path));
    waitForPreview();
    return green();
  };
  workbench.editFrame([](FrameSettings& frame) { frame.toneBlocks[2].midtones = 12; });
  const ChannelCurveBlock byHand = green();
  EXPECT_NE(tonesAfterOpening(putPicture("other.jpg", 330)), byHand) << "a new picture only inherits them";
  EXPECT_EQ(tonesAfterOpening(at("picture.jpg")), byHand);
  workbench.editFrame([](FrameSettings& frame) { frame.colorMode = FrameColorMode::oneChannel; });
  const ChannelCurveBlock grey = workbench.frame().toneBlocks[0];
  tonesAfterOpening(at("picture.jpg"));
  EXPECT_EQ(workbench.frame().toneBlocks[0], grey);
}

TEST_F(WiredAutomatic, WhatItHasFoundStaysUntilThePictureBecomesANegative) {
  const auto tonesAfterOpening = [&](const std::string& path) {
    EXPECT_TRUE(workbench.openPicture(path));
    waitForPreview();
    return green();
  };
  const auto aimAt = [&](int highlight) {
    session.editPreferences([=](PreferencesRecord& preferences) {
      preferences.Auto_On_Open = true;
      preferences.Auto_Light = toShort(highlight);
    });
  };
  const std::string one = at("picture.jpg"), two = putPicture("two.jpg");
  aimAt(20);
  tonesAfterOpening(two);
  aimAt(2);
  const ChannelCurveBlock found = tonesAfterOpening(one);
  const RecordBytes set = bytesOfRecord(workbench.frame());
  aimAt(40);
  EXPECT_NE(tonesAfterOpening(two), found);
  workbench.editFrame([&](FrameSettings& frame) { applySettingsRecord(set, frame, true); });
  EXPECT_EQ(tonesAfterOpening(one), found);
  EXPECT_EQ(tonesAfterOpening(two), found) << "the user has applied them";

  tonesAfterOpening(one);
  workbench.editPreferences([](PreferencesRecord& preferences) { preferences.Internal_Negative = true; });
  workbench.runPrescan();
  waitForPreview();
  EXPECT_NE(green(), found);
}

TEST_F(WiredAutomatic, OnOpeningItStaysAwayFromAPictureWhereTheUserHasTakenItBack) {
  session.editPreferences([](PreferencesRecord& preferences) { preferences.Auto_On_Open = true; });
  const ChannelCurveBlock plain = green();
  const auto tonesAfterOpening = [&](const std::string& path) {
    EXPECT_TRUE(workbench.openPicture(path));
    waitForPreview();
    return green();
  };
  const std::string other = putPicture("other.jpg", 330);
  EXPECT_NE(tonesAfterOpening(other), plain);
  commands.run(command::imageAutomatic, {.modifiers = Qt::AltModifier});
  EXPECT_EQ(green(), plain);
  tonesAfterOpening(at("picture.jpg"));
  EXPECT_EQ(tonesAfterOpening(other), plain);
}

/// The user is told of its damage, and may take time to read that.
TEST_F(WiredAutomatic, ADamagedPictureIsntMeasuredOnTheOneBefore) {
  session.editPreferences([](PreferencesRecord& preferences) {
    preferences.Auto_On_Open = true;
    preferences.Special_cmPolicies_askMissing = false;
  });
  const std::string whole = readTextFile(at("picture.jpg")).value();
  ASSERT_TRUE(writeTextFile(at("cut.jpg"), whole.substr(0, whole.size() * 3 / 4)));
  const Rows dark = makeRows({1200, 800, PixelColor::rgb, 8, 100, 100}, [](auto band, int top) {
    for (int y = 0; y < band.rows; ++y)
      for (auto& sample : band.row(y)) sample = (top + y) / 20;
  });
  Progress progress;
  ASSERT_TRUE(runImageWriter(EblSaveType::tiff, *dark, {}, {}, at("dark.tif"), progress).isDone());
  const auto tonesAfterOpening = [&] {
    whenDialogOpens([this](CblDialog& alert) {
      EXPECT_TRUE(QTest::qWaitFor([this] { return workbench.feed().isIdle(); }, 60000));
      alert.sendCommand(okCommand);
    });
    EXPECT_TRUE(workbench.openPicture(at("cut.jpg"), true));
    waitForPreview();
    return green();
  };
  const ChannelCurveBlock found = tonesAfterOpening();
  ASSERT_TRUE(workbench.openPicture(at("dark.tif")));
  EXPECT_EQ(tonesAfterOpening(), found);
}

TEST_F(WiredAutomatic, ThePictureKeepsTheProfileThatItsTonesWereFoundWith) {
  const auto calibrate = [&](StandardProfile profile) {
    session.editPreferences([=](PreferencesRecord& preferences) {
      preferences.Auto_On_Open = true;
      preferences.Special_cmPolicies_askMismatch = false;
      preferences.CMS_Input_to_Internal = InputMatching::profile;
      preferences.CMS_Profile_Scan_R = standardProfilePath(profile);
    });
  };
  const std::string scan = putPicture("scan.jpg", 300);
  calibrate(StandardProfile::wideGamut);
  for (const std::string& path : {scan, at("picture.jpg")}) {
    ASSERT_TRUE(workbench.openPicture(path));
    waitForPreview();
  }
  calibrate(StandardProfile::sRgb);
  ASSERT_TRUE(workbench.openPicture(scan));
  EXPECT_EQ(session.image().profile.getPath(), standardProfilePath(StandardProfile::wideGamut));
}

}  // namespace
