/*
 * Checks the parser piece by piece and then the finished names, including malformed templates and
 * numbers that don't fit their digits.
 */
#include "platform/files/name_template.h"

#include <gtest/gtest.h>

TEST(NameTemplate, ReadsEveryPiece) {
  using Kind = NameToken::Kind;
  // The text and "%%" give no piece. "%oX" has a known first letter and gives an empty one, but
  // "%zz" stops the parser, so the last word is never reached.
  std::vector<NameToken> tokens = parseNameTemplate("Text%%%oN04%nWUrlaub%oF%Ix03-12-05%It%oX%zz%nWnie");
  ASSERT_EQ(tokens.size(), 6U);  // ends before the unknown letter
  EXPECT_EQ(tokens[0].kind, Kind::oldName);
  EXPECT_EQ(tokens[0].length, 4);
  EXPECT_EQ(tokens[1].word, "Urlaub");
  EXPECT_EQ(tokens[2].kind, Kind::folder);
  EXPECT_EQ(tokens[3].length, 3);
  EXPECT_EQ(tokens[3].start, 12);
  EXPECT_EQ(tokens[3].step, 5);
  EXPECT_EQ(tokens[4].kind, Kind::oldIndex);
  EXPECT_EQ(tokens[5].kind, Kind::none);

  for (const char* empty : {"", "%", "%%", "Bild"}) EXPECT_TRUE(parseNameTemplate(empty).empty()) << empty;
  // Without digits, start or step the piece still counts, and reading it must stay inside the
  // text.
  EXPECT_EQ(parseNameTemplate("%Ix").size(), 1U);
}

TEST(NameTemplate, MakesNamesWithTheRunningNumber) {
  struct Case {
    const char* nameTemplate;
    int number;
    bool pad;
    const char* name;
  };
  // The digits are a minimum: 123 isn't cut to two.
  const Case cases[] = {
      {"Scan", 7, true, "Scan0007"},
      {"Scan", 7, false, "Scan7"},
      {"%nWScan%Ix03-1-01", 7, true, "Scan007"},
      {"%Ix02-1-01%nW. Bild", 123, true, "123. Bild"},
      {"%nWScan", -7, true, "Scan-0007"},
  };
  for (const Case& test : cases) {
    EXPECT_EQ(expandNameTemplate(test.nameTemplate, test.number, test.pad), test.name) << test.nameTemplate;
  }
}
