/*
 * Checks that profiles survive being written and read again, that a 16-bit table interpolates
 * between its grid points, and that the neutrality editor refuses or changes just what it should.
 * What was written is read back by a second object, so writer and reader are tested against each
 * other. The editing tests build on makePlainPrinterProfile(), whose bytes they damage one at a
 * time or pass through NeutralityEdit.
 */
#include "qtdialogs/profiling/icc/icc_profile.h"

#include <gmock/gmock.h>

#include "qtdialogs/profiling/icc/lut16.h"
#include "qtdialogs/profiling/neutrality_edit.h"
#include "qtdialogs/profiling/test_printer.h"

namespace {

// Works on its own copy, so one good vector can serve many cases. A position past the end throws
// through at() instead of writing there.
std::vector<std::byte> withByte(std::vector<std::byte> bytes, std::size_t position, int value) {
  bytes.at(position) = std::byte(value);
  return bytes;
}

}  // namespace

TEST(IccProfile, SharesLinkedElementsAndPadsTheOthers) {
  CblICCProfile profile("prtr", "RGB ", "Lab ");
  profile.setDescription("ab");
  profile.setTag("wtpt", makeXyzElement({0.5, 1, 0.25}));
  profile.addLinkedTag("cprt", "desc");
  const std::vector<std::byte> bytes = profile.serialize();
  // The header takes 128 bytes, the tag count 4 and three entries 12 each, which makes 168. The
  // description's 99 bytes are padded to 100 and the XYZ element has 20, so 288 leaves no room for
  // a second copy under the linked tag.
  EXPECT_EQ(bytes.size(), 288U);
  EXPECT_EQ(CblICCProfile(bytes).serialize(), bytes);
  EXPECT_EQ(parseXYZEntry(CblICCProfile(bytes).findTag("wtpt")), (Vector3{0.5, 1, 0.25}));

  profile.setDescription("Büttenpapier – matt");
  EXPECT_EQ(CblIcmProfile(profile.serialize()).getDescription(), "Büttenpapier – matt");
  // The link holds the element that "desc" had when it was made: still the 99 bytes for "ab", not
  // the longer new text.
  EXPECT_EQ(profile.findTag("cprt").size(), 99U);
}

TEST(IccProfile, ATableGivesALinearFunctionBackInAllFiveTetrahedra) {
  const auto linear = [](const Vector3& p) { return Vector3{p[2], (p[0] + 3 * p[1]) / 4, 1 - p[0]}; };
  // Two grid points per side make a single cell, so the inputs below alone decide which
  // tetrahedron is used.
  CblICCLut16Entry table(3, 2, 1024);
  table.fillFromFunction(linear, [](double) {});
  const CblICCLut16Entry read(table.serialize());
  // The first four inputs lie 0.1, 0.2 and 0.3 away from the corners 000, 011, 101 and 110, the
  // fifth in the middle tetrahedron. The last is the end of the grid, where the cell index must be
  // held back. The tolerance leaves room for rounding to words.
  for (const Vector3& input : {Vector3{0.1, 0.2, 0.3},
                               {0.1, 0.8, 0.7},
                               {0.9, 0.2, 0.7},
                               {0.9, 0.8, 0.3},
                               {0.5, 0.6, 0.45},
                               {1, 1, 1}})
    EXPECT_LT(vec3Distance(read.evaluate(input), linear(input)), 4 / 65535.0);
}

TEST(NeutralityEdit, RefusesWhatItCannotEditWithTheReason) {
  const CblICCProfile good = makePlainPrinterProfile();
  const std::vector<std::byte> bytes = good.serialize();
  // Each call starts again from the good profile, so the changes don't add up.
  const auto withTable = [&](std::size_t position, int value) {
    CblICCProfile changed = good;
    const auto table = good.findTag("B2A2");
    changed.setTag("B2A2", withByte({table.begin(), table.end()}, position, value));
    return changed.serialize();
  };
  // Byte 8 of a profile is its major version. The big-endian tag count starts at 128 and the first
  // entry at 132, with its size at 140, so 0xFF there claims about 4 GB.
  const std::pair<std::vector<std::byte>, const char*> cases[] = {
      {CblICCProfile("mntr", "RGB ", "XYZ ").serialize(), "kein Druckerprofil"},
      {CblICCProfile("prtr", "CMYK", "Lab ").serialize(), "RGB-Drucker"},
      {withByte(bytes, 8, 4), "Version 2"},
      {CblICCProfile("prtr", "RGB ", "Lab ").serialize(), "16 Bit"},
      {withTable(3, '1'), "16 Bit"},               // a table of 8 bits
      {withTable(8, 4), "16 Bit"},                 // four inputs
      {withTable(10, 255), "16 Bit"},              // more grid points than bytes
      {withByte(bytes, 128, 0xFF), "beschädigt"},  // the number of tags
      {withByte(bytes, 140, 0xFF), "beschädigt"},  // the size of the first
      {{bytes.begin(), bytes.end() - 9}, "beschädigt"},
      {{}, "beschädigt"}};
  EXPECT_EQ(reasonAgainstEditing(bytes), "");
  for (const auto& [profile, reason] : cases)
    EXPECT_THAT(reasonAgainstEditing(profile), testing::HasSubstr(reason));
}

TEST(NeutralityEdit, ChangesOnlyTheTableOfItsIntent) {
  CblICCProfile source = makePlainPrinterProfile();
  source.setTag("priv", makeTextElement("unknown to us"));
  NeutralityEdit edit;
  edit.setSource(source.serialize());

  EXPECT_TRUE(std::ranges::equal(edit.editedProfile().findTag("B2A0"), source.findTag("B2A0")));

  edit.setIntent(RenderingIntent::saturation);
  edit.setIndex(GreyLevel::midtone, 0, 2);
  const CblICCProfile edited(edit.editedProfile().serialize());
  // One comparison covers both directions: the saturation table has to differ, and the others,
  // even the unknown tag, must stay the same byte for byte.
  for (const std::string_view tag : {"desc", "A2B0", "B2A0", "B2A1", "B2A2", "priv"})
    EXPECT_EQ(std::ranges::equal(edited.findTag(tag), source.findTag(tag)), tag != "B2A2") << tag;
}

TEST(NeutralityEdit, ASecondChartRefinesTheFirst) {
  NeutralityEdit edit;
  edit.setSource(makePlainPrinterProfile().serialize());
  const Vector3 before = edit.levelColour(GreyLevel::highlight);
  EXPECT_FALSE(edit.setIndex(GreyLevel::highlight, 0, 5));
  EXPECT_FALSE(edit.hasCorrections());

  edit.setIndex(GreyLevel::highlight, 0, 1);
  edit.setStep(5);
  edit.onTestchartPrinted();
  EXPECT_EQ(edit.index(GreyLevel::highlight, 0), 0);
  edit.setStep(50);
  edit.setIndex(GreyLevel::highlight, 0, 1);
  // The colour from before the first chart is the reference, so this difference holds the
  // corrections of both charts, though printing set the index back to 0.
  EXPECT_LT(vec3Distance(edit.levelColour(GreyLevel::highlight) - before, {0.013, -0.0065, -0.0065}), 1e-9);

  edit.setSource(makePlainPrinterProfile().serialize());
  EXPECT_FALSE(edit.hasCorrections());
}
