#include "colormanagement/ui/profile_combo.h"

#include <gtest/gtest.h>

#include "colormanagement/profiles/standard_profiles.h"
#include "colormanagement/ui/profile_hint.h"
#include "widgets/dialog_driver.h"

namespace {

TEST(ProfileComboTest, OffersWhatServesItsUseAndKeepsAStranger) {
  constexpr int id = 1266;
  const std::string sRgb = standardProfilePath(StandardProfile::sRgb);
  ColorSettings colors;
  colors.workingProfile = "/elsewhere/My Space.icc";
  Edit edit(colors);
  CblDialog dialog(nullptr, "", profileCombo(id, ProfileUse::working, edit, &ColorSettings::workingProfile));
  auto* list = item<ProfileCombo>(dialog, id);
  EXPECT_EQ(list->currentText(), "My Space");
  EXPECT_GT(list->findData(QString::fromStdString(sRgb)), 0);
  EXPECT_LT(list->findData(QString::fromStdString(standardProfilePath(StandardProfile::grey))), 0);

  QTest::keyClick(list, Qt::Key_Home);
  EXPECT_EQ(colors.workingProfile, "");
}

TEST(ProfileHintTest, NamesTheOutputProfileOnlyWhenItIsUsed) {
  ColorSettings colors;
  colors.outputProfile = standardProfilePath(StandardProfile::sRgb);
  EXPECT_EQ(buildProfileHint(colors), "");
  colors.outputColor = OutputColor::profile;
  EXPECT_TRUE(buildProfileHint(colors).starts_with("Profil (RGB): <sRGB")) << buildProfileHint(colors);
  colors.outputColor = OutputColor::cmyk;
  EXPECT_TRUE(buildProfileHint(colors).starts_with("Profil (CMYK): <"));
}

}  // namespace
