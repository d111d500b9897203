#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <optional>
#include <string>

#include "colormanagement/profiles/standard_profiles.h"
#include "firstpicture/first_picture.h"
#include "platform/files/test_files.h"
#include "session/session.h"

/// The base of tests that need a user of their own, who has never started the program.
class HomeTest : public FolderTest {
 protected:
  HomeTest() { setenv("HOME", folder_.path().c_str(), 1); }
  ~HomeTest() override { setenv("HOME", formerHome_.c_str(), 1); }

  /// Draws the picture of the first start, 3 by 2, into a JPEG file of that home, and gives its path.
  std::string putPicture(std::string_view name, int width = 360) const {
    EXPECT_TRUE(createFolderTree(splitPath(at(name)).folder));
    EXPECT_TRUE(writeFirstPicture(at(name), width));
    return at(name);
  }

 private:
  std::string formerHome_ = std::getenv("HOME") ? std::getenv("HOME") : "";
};

/// The same with a session in which "picture.jpg" is open: 360 by 240 pixels of sRGB, at 300 per inch.
class SessionTest : public HomeTest {
 protected:
  SessionTest() { EXPECT_EQ(session.openPicture(putPicture("picture.jpg")).reason, ""); }

  /// From now on the scanner has a profile of that name.
  void calibrate(const std::string& name, StandardProfile colors) {
    ASSERT_TRUE(writeFile(at(name), standardProfile(colors).readWholeProfile()));
    session.editPreferences([&](PreferencesRecord& preferences) {
      preferences.CMS_Input_to_Internal = InputMatching::profile;
      preferences.CMS_Profile_Scan_R = at(name);
    });
  }

  Session session{HostFacts{}};
};
