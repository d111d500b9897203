/*
 * Tests the calibration from a drawn target to the finished profile, and on their own the
 * reference parser, the barcode decoder and the WMPro run. The scans are computed from a known
 * reference and a known device answer, so a profile can be judged by how well it gives the
 * reference back. The fixture stands in for the user: it answers the choosers with temporary files
 * and records the status.
 */
#include <gmock/gmock.h>

#include "calibration/calibration_steps.h"
#include "calibration/test_profile_error.h"
#include "calibration/test_target.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/temporary_file.h"
#include "platform/string_table.h"

namespace {

class Calibration : public testing::Test {
 protected:
  // The reference folder is emptied, so that no file of an earlier test is found before the
  // chooser is asked.
  Calibration() {
    deleteFolderAndContents(referenceFolder());
    EXPECT_TRUE(writeTextFile(chosenReference.path(), referenceText(drawnReference())));
  }

  // The steps hold a reference to `scan`, which must outlive them. They get the whole scan
  // whatever area they ask for, and must place it by its own area. No download is given, so a
  // reference that isn't at hand leads to the chooser.
  CalibrationSteps stepsFor(const TargetPicture& scan) {
    return {{.path = {}, .widthInches = 8, .heightInches = 7, .mode = {}},
            {},
            false,
            {.readArea = [&](const DoubleRect&) { return scan; },
             .showStatus = [this](const std::string& text) { status = text; },
             .chooseReference =
                 [this](const std::string&, const std::string& name) {
                   askedFor = name;
                   return chosenReference.path();
                 },
             .chooseProfile = [this](const std::string&, const std::string&) { return profile.path(); },
             .goesOn = {}}};
  }

  TemporaryFile chosenReference{"reference.txt"}, profile{"scanner.icm"};
  std::string status;
  // It stays empty as long as the chooser isn't called.
  std::optional<std::string> askedFor;
};

// The target is tried nearly level, almost upside down and almost on its side, twice mirrored. The
// first round finds the reference loose in the folder; the later ones must find it where the first
// has left it, as the chooser may not be called.
TEST_F(Calibration, FindsATargetHoweverItLiesReadsItsBarcodeAndGivesItsColoursBack) {
  const std::string loose = joinPath(referenceFolder(), "R151101.txt");
  ASSERT_TRUE(writeTextFile(loose, referenceText(drawnReference())));
  for (const auto& [degrees, isMirrored] :
       {std::pair{4.0, false}, {-6.0, true}, {183.0, false}, {88.0, true}}) {
    SCOPED_TRACE(degrees);
    const TargetPicture scan = scanIt8Target(targetTurnedBy(degrees, isMirrored));
    const CalibrationSteps steps = stepsFor(scan);
    const auto target = steps.locateTarget();
    ASSERT_TRUE(target);
    const auto calibration = steps.calibrate(*target, TargetKind::it8);
    ASSERT_TRUE(calibration) << status;
    EXPECT_FALSE(askedFor) << "the barcode names the reference";
    // The error is worked out anew from the saved file, and the figure for the user may differ
    // from it by less than about 0.5.
    const double error =
        meanDeltaE(CblIcmProfile(profile.path()), drawnReference(), TargetKind::it8, scannerAnswer);
    EXPECT_LT(error, 1);
    EXPECT_NEAR(calibration->meanDeltaE, error, 0.5) << "what the user is told";
  }
  // Sorting a reference in moves the file, so no second copy stays behind.
  EXPECT_FALSE(fileExists(loose));
  EXPECT_TRUE(fileExists(joinPath(referenceFolder(), "Tervane Roreriz/Reflective/R151101.txt")));
}

// Bad pictures and misplaced grids must end with the same message, and before a profile is
// written. An unread barcode isn't what stops them, because the chooser supplies a good reference.
TEST_F(Calibration, BadScansAndGridsMakeNoProfile) {
  const Quad target = targetTurnedBy(0);
  const It8ReferenceData reference = drawnReference();
  const TargetPicture good = scanIt8Target(target);
  const TargetPicture blank = scanTarget(target, [](DoublePoint) { return Vector3{0.9, 0.9, 0.9}; });
  const TargetPicture clipped = scanTarget(target, [&](DoublePoint place) {
    const Vector3 color = scannerAnswer(it8SheetColor(reference, place));
    return Vector3{color[0] * 2, color[1] * 2, color[2] * 2};
  });
  const std::tuple<const char*, const TargetPicture&, Quad> cases[] = {
      {"blank", blank, target},
      {"clipped", clipped, target},
      {"half a patch aside", good, quadFromRect({1.7, 2.0, 4.8, 3.2})},
      {"upside down", good, targetTurnedBy(180)},
      {"outside", good, quadFromRect({9, 9, 3, 2})},
      {"no area", good, Quad{{{2, 2}, {2, 2}, {2, 2}, {2, 2}}}}};
  for (const auto& [name, scan, grid] : cases) {
    EXPECT_FALSE(stepsFor(scan).calibrate(grid, TargetKind::it8)) << name;
    EXPECT_EQ(status, stringText(Text::patchesDeviate)) << name;
  }
  EXPECT_FALSE(fileExists(profile.path()));
}

TEST(It8Reference, TakesWhatIsCompleteAndNothingElse) {
  const std::string text = referenceText(drawnReference());
  // It replaces the first place where `old` stands. If there were none, replace() would throw, so
  // a case can't pass by testing the unchanged text.
  const auto with = [&](const std::string& old, const std::string& replacement) {
    return std::string(text).replace(text.find(old), old.size(), replacement);
  };
  std::string withCommas = text;
  std::ranges::replace(withCommas, '.', ',');
  // B3 may also be written 2C or B03, decimals may have commas, and H22 may be missing. A missing
  // I20 or GS7, a value that is no number, other columns or a cut end make the whole reference
  // useless.
  const std::pair<std::string, bool> cases[] = {{with("\nB3\t", "\n  2C "), true},
                                                {with("\nB3\t", "\nB03\t"), true},
                                                {withCommas, true},
                                                {with("\nH22\t", "\n#"), true},
                                                {with("\nI20\t", "\nM1\t"), false},
                                                {with("\nGS7\t", "\nGS7-1\t"), false},
                                                {with("\nA1\t", "\nA1\tnan "), false},
                                                {with("XYZ_Y XYZ_Z\r\nlab_l", "R G B"), false},
                                                {text.substr(0, text.size() - 14), false},
                                                {"", false}};
  for (const auto& [variant, isGood] : cases) {
    const auto parsed = parseIt8Reference(variant, TargetKind::it8);
    ASSERT_EQ(parsed.has_value(), isGood) << &variant - &cases[0].first;
    if (!isGood) continue;
    // patches[1][2] is B3, the patch that the first two cases rename.
    EXPECT_NEAR(parsed->patches[1][2].lab[1], drawnReference().patches[1][2].lab[1], 0.001);
  }
  EXPECT_TRUE(parseIt8Reference(with("IT8.7/2", "MATERIAL \"Kodachrome\""), TargetKind::it8)->kodachrome);
}

TEST(Barcode, AShortOrSmearedOneIsNotRead) {
  std::vector<double> strip;
  // The limit between 10 and 200 is 105, so the samples on bars are dark. R151101 takes six
  // symbols, hence 30 bars, and the first 330 samples hold too few of them.
  for (int i = 0; i < 1000; ++i) strip.push_back(isOnBar(i / 1000.0) ? 10 : 200);
  EXPECT_EQ(decodeIt8Barcode(strip), "R151101");
  EXPECT_FALSE(decodeIt8Barcode(std::span(strip).first(330)));
  // Samples 400 to 439 become dark, like a smear across bars and gaps.
  std::fill_n(strip.begin() + 400, 40, 10);
  EXPECT_FALSE(decodeIt8Barcode(strip));
}

TEST(WmProCalibration, TakesUnevenLightBalanceAndExposureOutOfACamerasPicture) {
  It8ReferenceData reference = drawnReference();
  for (const TargetWindow& window : targetWindows(TargetKind::wmPro)) {
    const auto [row, column, place] = window;
    const bool isRim = row == 0 || row == 9 || column == 0 || column == 13;
    // The rim becomes grey. In the bottom row, columns 2 to 12 get the even steps 0 to 20 of the
    // grey row, such as step 6 in column 5; the rest of the rim gets step 3.
    const std::size_t step = row == 9 && column >= 2 && column <= 12 ? 2 * (column - 2) : 3;
    if (isRim) reference.patches[row][column] = reference.patches[12][step];
  }
  reference.patches[4][6] = reference.patches[12][0];
  const Matrix3 toRgb = *invertMatrix3(adobeRgbPrimaries.toXyz());
  const auto camera = [&](const Vector3& xyz, const Vector3& light) {
    const Vector3 rgb = multiplyMatrix3Vector(toRgb, {xyz[0] / 100, xyz[1] / 100, xyz[2] / 100});
    // Each row of the matrix adds up to 1, so the channels are mixed but a grey stays grey.
    // Negative values are cut off before the power, which would give no number for them.
    Vector3 answer = multiplyMatrix3Vector({0.8, 0.15, 0.05, 0.1, 0.8, 0.1, 0, 0.25, 0.75}, rgb);
    for (std::size_t i = 0; i < 3; ++i) answer[i] = std::pow(std::max(answer[i] * light[i], 0.0), 1 / 2.2);
    return answer;
  };
  const TargetPicture picture = scanTarget(targetTurnedBy(2), [&](DoublePoint place) {
    // Places outside the target take the colour of the nearest rim patch.
    const auto row = std::size_t(std::clamp(place.y * 10, 0.0, 9.0)),
               column = std::size_t(std::clamp(place.x * 14, 0.0, 13.0));
    // The light falls from 0.7 on the left to 0.5 on the right. In the middle it is 0.6, which
    // makes 0.72 for red and 0.48 for blue.
    const double light = 0.7 - 0.2 * place.x;
    return camera(reference.patches[row][column].xyz, {1.2 * light, light, 0.8 * light});
  });

  std::vector<TargetDoubt> doubts;
  bool answer = false;
  const auto run = [&] {
    return runWmProCalibration(picture, targetTurnedBy(2), reference, {.isCameraRaw = true},
                               [&](TargetDoubt doubt) {
                                 doubts.push_back(doubt);
                                 return answer;
                               });
  };
  // The user's "no" to the uneven light ends the first run. The same doubt comes up in the second,
  // which goes on after a "yes".
  EXPECT_FALSE(run());
  answer = true;
  const auto profile = run();
  ASSERT_TRUE(profile);
  // The profile is compared with the camera under even, neutral light of 1, so it passes only if
  // the fall of the light, its colour and the exposure were taken out.
  EXPECT_LT(meanDeltaE(CblIcmProfile(createProfileFromMeasurements(profile->grid, profile->options)),
                       reference, TargetKind::wmPro,
                       [&](const Vector3& xyz) {
                         return camera(xyz, {1, 1, 1});
                       }),
            1.5);
  // One grey of the bottom row gets a colour in the reference. The run must then end although the
  // answer is still "yes", and without asking about the light.
  reference.patches[9][5].lab[1] = 20;
  EXPECT_FALSE(run());
  EXPECT_THAT(doubts, testing::ElementsAre(TargetDoubt::unevenLight, TargetDoubt::unevenLight,
                                           TargetDoubt::noGreyAxis));
}

}  // namespace
