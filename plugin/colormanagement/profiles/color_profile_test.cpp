/*
 * Tests reading, listing and writing colour profiles, from the standard ones to those made from
 * measurements. Small profiles are built in memory, changed or cut short, and then read back
 * through `CblIcmProfile`. Tests that touch folders use the fixture `ProfileFolder`, which points
 * the environment at a temporary home, so the user's own profiles neither count nor change.
 * Written profiles are checked by converting pixels as well as by their header, name and gamma.
 */
#include "colormanagement/profiles/color_profile.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <cstring>

#include "colormanagement/lab/lab_tables.h"
#include "colormanagement/profiles/profile_list.h"
#include "colormanagement/profiles/profile_writer.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "colormanagement/profiles/test_profiles.h"
#include "colormanagement/transforms/color_transform.h"
#include "platform/data_error.h"
#include "platform/files/files.h"
#include "platform/files/temporary_file.h"

namespace {

TEST(StandardProfiles, DescribeThemselves) {
  struct Case {
    StandardProfile profile;
    ProfileSpace space;
    // 0 stands for a profile without a gamma, as `value_or(0)` below makes of nothing.
    double gamma;
  };
  for (const auto& [which, space, gamma] : {Case{StandardProfile::sRgb, ProfileSpace::rgb, 2.2},
                                            Case{StandardProfile::adobeRgb, ProfileSpace::rgb, 2.2},
                                            Case{StandardProfile::wideGamut, ProfileSpace::rgb, 2.2},
                                            Case{StandardProfile::grey, ProfileSpace::grey, 0}}) {
    const CblIcmProfile profile = standardProfile(which);
    EXPECT_EQ(profile.getDescription() + ".icc", profile.getPath());
    EXPECT_EQ(readProfileKind(profile)->space, space);
    EXPECT_EQ(readProfileGamma(profile).value_or(0), gamma) << profile.getPath();
  }
  const auto primaries = readProfilePrimaries(standardProfile(StandardProfile::adobeRgb));
  for (std::size_t i = 0; i < 3; ++i) {
    EXPECT_NEAR(primaries->red[i], adobeRgbPrimaries.red[i], 0.0005);
    EXPECT_NEAR(primaries->green[i], adobeRgbPrimaries.green[i], 0.0005);
    EXPECT_NEAR(primaries->blue[i], adobeRgbPrimaries.blue[i], 0.0005);
  }
}

TEST(ColorProfile, KeepsItsNameInEveryVersion) {
  // Versions 2 and 4 of the format store text in different ways, and the umlaut is lost if the
  // wrong part is read.
  for (const double version : {2.1, 4.3}) {
    const LcmsProfile profile = openColorProfile(rgbProfile(cmsBuildGamma(nullptr, 1), version));
    const LcmsText name(cmsMLUalloc(nullptr, 1));
    cmsMLUsetWide(name.get(), "en", "US", L"Gerät");
    cmsWriteTag(profile.get(), cmsSigProfileDescriptionTag, name.get());
    EXPECT_EQ(CblIcmProfile(bytesOfProfile(profile.get())).getDescription(), "Gerät") << version;
  }
}

TEST(ColorProfile, FindsTheGammaOfEveryKindOfCurve) {
  std::vector<cmsUInt16Number> table(1024);
  // A pure power of 1.8 in 1024 steps, rounded to 16 bits; the fit must find the exponent again in
  // spite of the rounding.
  for (std::size_t i = 0; i < table.size(); ++i)
    table[i] = cmsUInt16Number(std::lround(std::pow(double(i) / 1023, 1.8) * 65535));
  EXPECT_EQ(readProfileGamma(rgbProfile(cmsBuildGamma(nullptr, 1.0))), 1.0);
  EXPECT_EQ(readProfileGamma(rgbProfile(cmsBuildGamma(nullptr, 1.8))), 1.8);
  EXPECT_EQ(readProfileGamma(rgbProfile(cmsBuildTabulatedToneCurve16(nullptr, 1024, table.data()))), 1.8);
  // A formula's exponent isn't rounded to hundredths: 2.4 is stored as 157286 / 65536, a little
  // less, hence the tolerance.
  EXPECT_NEAR(*readProfileGamma(sRgbByFormula()), 2.4, 0.001);
  EXPECT_FALSE(readProfileGamma(standardProfile(StandardProfile::grey)));
  EXPECT_FALSE(readProfileGamma(CblIcmProfile("/no/such.icc")));
}

/// A home folder and a system with nothing in them.
class ProfileFolder : public testing::Test {
 protected:
  ProfileFolder() {
    // `setenv` copies its strings, so the temporary paths may vanish afterwards. `home` is ready
    // here, because members are made before the constructor's body runs.
    setenv("HOME", home.path().c_str(), 1);
    setenv("XDG_DATA_HOME", (home.path() + "/data").c_str(), 1);
    setenv("XDG_DATA_DIRS", (home.path() + "/system").c_str(), 1);
  }
  const TemporaryFile home{"home"};
};

TEST_F(ProfileFolder, ListsProfilesOfAKindByTheirNames) {
  std::vector<std::byte> scanner = standardProfile(StandardProfile::adobeRgb).readWholeProfile();
  // Puts the scanner maker's own class over the one at byte 12; the length 4 leaves out the
  // closing zero of the text.
  std::ranges::copy(std::as_bytes(std::span("nkpf", 4)), scanner.begin() + 12);
  const std::string path = getColorDirectory() + "scanner.ICM",
                    system = home.path() + "/system/color/icc/maker/";
  ASSERT_TRUE(writeFile(path, scanner));
  ASSERT_TRUE(createFolderTree(system));
  ASSERT_TRUE(writeFile(system + "inks.icc", inkProfile().readWholeProfile()));
  // 200 zero bytes are longer than a header, so they pass the check of the length and must be
  // turned away when the profile is opened.
  ASSERT_TRUE(writeFile(system + "damaged.icc", std::vector<std::byte>(200)));

  const auto pathsOf = [](const std::vector<NamedPath>& list) {
    std::vector<std::string> paths;
    for (const NamedPath& entry : list) paths.push_back(entry.path);
    return paths;
  };
  const auto inputs = [](const ProfileKind& kind) { return kind.deviceClass == ProfileClass::input; };
  const auto cmyk = [](const ProfileKind& kind) { return kind.space == ProfileSpace::cmyk; };
  const auto rgb = [](const ProfileKind& kind) { return kind.space == ProfileSpace::rgb; };
  EXPECT_THAT(pathsOf(listColorProfiles(inputs)), testing::ElementsAre(path)) << "a maker's own class counts";
  EXPECT_THAT(pathsOf(listColorProfiles(cmyk)), testing::ElementsAre(system + "inks.icc"));
  EXPECT_EQ(listColorProfiles(cmyk).front().name, "Pure inks");
  // The scanner's profile, which is a changed Adobe RGB, and the three standard RGB profiles.
  EXPECT_EQ(listColorProfiles(rgb).size(), 4U);

  const std::vector<std::byte> embedded = CblIcmProfile(path).readWholeProfile();
  // For embedding, the class becomes the common one, in the copy that was read.
  EXPECT_EQ(std::memcmp(embedded.data() + 12, "scnr", 4), 0);
  EXPECT_EQ(readFile(path), scanner) << "the file stays as it is";
}

/// The colours of a device that shows linear RGB of the Adobe primaries.
MeasuredGrid measure(int nodes, bool isLab) {
  MeasuredGrid grid{nodes, {}, isLab};
  for (int i = 0; i < nodes * nodes * nodes; ++i) {
    const double last = nodes - 1;
    // Blue runs fastest and red slowest. With 3 nodes, i = 5 gives 0, 1 and 2, so the colour is 0,
    // 0.5, 1. The divisions stay whole until `last`, which is a double.
    const Vector3 rgb{i / nodes / nodes / last, i / nodes % nodes / last, i % nodes / last};
    Vector3 color = multiplyMatrix3Vector(adobeRgbPrimaries.toXyz(), rgb);
    if (isLab) {
      // L*a*b* is relative to the white, while the primaries give XYZ under D50.
      for (std::size_t k = 0; k < 3; ++k) color[k] /= d50White[k];
      const Vector3 lab = labFromXyz(color);
      // Brings L* to 0 to 1 and a* and b* to about -1 to 1.
      color = {lab[0] / 100, lab[1] / 128, lab[2] / 128};
    }
    grid.values.insert(grid.values.end(), color.begin(), color.end());
  }
  return grid;
}

TEST_F(ProfileFolder, ANewProfileDoesntTakeTheNameOfAnother) {
  EXPECT_EQ(unusedProfileFileName("Scanner 1.5.icm"), "Scanner 1.5.icm");
  for (const char* taken : {"Scanner 1.5.icm", "Scanner 1.5 2.icm"})
    ASSERT_TRUE(writeFile(getColorDirectory() + taken, std::vector<std::byte>(1)));
  // The number goes before the last dot, not the one in 1.5, and counts on from 2 until a name is
  // free.
  EXPECT_EQ(unusedProfileFileName("Scanner 1.5.icm"), "Scanner 1.5 3.icm");
}

TEST(MonitorProfile, ADamagedOneGivesWayToSRgb) {
  std::vector<std::byte> bytes = standardProfile(StandardProfile::wideGamut).readWholeProfile();
  // Both lambdas hold `bytes` by reference, so the second call sees the shortened profile.
  const auto chosen = [&] { return getMonitorProfile([&] { return CblIcmProfile(bytes); }); };
  EXPECT_EQ(chosen().readWholeProfile(), bytes);
  // 300 bytes still hold the whole header of 128, so the damage lies in what follows it.
  bytes.resize(300);
  EXPECT_TRUE(chosen().isSameAs(standardProfile(StandardProfile::sRgb)));
}

TEST(ProfileWriter, WritesTheMeasuredColours) {
  for (const bool isLab : {false, true}) {
    InputProfileOptions options{"Gerät № 2", 2.2, {}, true};
    // A device value of 0 now means full green. That is why white is 65535, 0, 65535 below and red
    // has 65535 in green.
    options.inputTables[1] = {65535, 0};  // green runs backwards
    const CblIcmProfile profile(createProfileFromMeasurements(measure(17, isLab), options));
    EXPECT_EQ(profile.getDescription(), "Gerät № 2");
    EXPECT_EQ(readProfileKind(profile), (ProfileKind{ProfileClass::input, ProfileSpace::rgb}));
    EXPECT_EQ(readProfileGamma(profile), 2.2);
    EXPECT_NEAR(readProfilePrimaries(profile)->red[0], adobeRgbPrimaries.red[0], 0.001);

    const ColorTransform toLab(profile, standardProfile(StandardProfile::lab),
                               RenderingIntent::relativeColorimetric);
    std::vector<std::uint16_t> pixels{65535, 0, 65535, 65535, 65535, 0};  // white, then red
    toLab.convert(ImageView(pixels.data(), 1, 2, 3), SampleLayout::interleaved);
    const Vector3 red = labFromXyz({adobeRgbPrimaries.red[0] / d50White[0], adobeRgbPrimaries.red[1],
                                    adobeRgbPrimaries.red[2] / d50White[2]});
    // L* times 652.8, and a* and b* plus 128 times 256; white has L* 100 and neutral a* and b*, so
    // 65280, 32768, 32768.
    const std::array<double, 6> expected{
        65280, 32768, 32768, red[0] * 652.8, (red[1] + 128) * 256, (red[2] + 128) * 256};
    for (std::size_t i = 0; i < pixels.size(); ++i)
      EXPECT_NEAR(pixels[i], expected[i], 80) << isLab << " " << i;
  }
}

TEST(ProfileWriter, RefusesIncompleteMeasurements) {
  MeasuredGrid grid = measure(3, false);
  // 3 nodes make 27 colours of three numbers; now 80 of the 81 are left.
  grid.values.pop_back();
  EXPECT_THROW(createProfileFromMeasurements(grid, {}), DataError);
  // A single node covers no range between black and white.
  EXPECT_THROW(createProfileFromMeasurements(measure(1, false), {}), DataError);
}

TEST(WrittenProfiles, HaveTheirNameInSevenBitsAndInUnicode) {
  using namespace std::string_literals;
  // Two nodes along three channels are 8 colours, hence 24 numbers.
  const std::vector<std::byte> bytes =
      createProfileFromMeasurements({2, std::vector(24, 0.5)}, {.description = "Prüfung", .inputTables = {}});
  const std::string text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  // The suffix `s` keeps the zeros inside the text, where a plain literal would end at the first.
  // The seven-bit name has a question mark for the umlaut.
  EXPECT_THAT(text, testing::HasSubstr("Pr?fung\0"s));
  // The same name in UTF-16 with the high byte first, so a zero stands before each letter and 0xFC
  // is the umlaut.
  EXPECT_THAT(text, testing::HasSubstr("\0P\0r\0\xFC\0f\0u\0n\0g\0\0"s));
  EXPECT_EQ(CblIcmProfile(bytes).getDescription(), "Prüfung");
}

}  // namespace
