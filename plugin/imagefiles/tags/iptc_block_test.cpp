#include "imagefiles/tags/iptc_block.h"

#include <gtest/gtest.h>

#include "imagefiles/tags/iptc_fields.h"

namespace {

using namespace std::string_literals;
using IptcValues = std::vector<std::string>;

std::string iptcSet(int record, int dataset, const std::string& value) {
  return std::string{0x1C, char(record), char(dataset), char(value.size() >> 8), char(value.size())} + value;
}
CblIptcBlock iptcBlockOf(const std::string& bytes) {
  return CblIptcBlock(std::as_bytes(std::span(bytes)));
}
std::string iptcBytesOf(const CblIptcBlock& block) {
  const auto bytes = block.serialise();
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

TEST(IptcBlock, KeepsWhatStandsBeforeADamage) {
  const std::string first = iptcSet(2, 25, "a");
  for (const std::string& damage : {"\x1C"s, "\x1C\x02\x19\x00"s, "\x1C\x02\x19\x00\x05x"s, "\0"s + first,
                                    "\x1C\x02\x19\x80\x09\x01\0\0\0\0\0\0\0\0"s, "\x1C\x02\x19\xFF\xFF"s}) {
    EXPECT_EQ(iptcBlockOf(first + damage).values(Iptc::keywords), IptcValues{"a"});
  }
  const std::string longValue(40'000, 'x');
  const CblIptcBlock block = iptcBlockOf("\x1C\x02\x78\x80\x02\x9C\x40"s + longValue + first);
  EXPECT_EQ(CblIptcBlock(block.serialise()).firstValue(Iptc::caption), longValue);
  EXPECT_EQ(block.values(Iptc::keywords), IptcValues{"a"});
}

TEST(IptcBlock, ReadsThreeCharacterSetsAndWritesUtf8) {
  const std::string preview = iptcSet(2, 202, "\xFF\xD8\x8A"), version = iptcSet(2, 0, "\0\2"s);
  const std::string utf8 = iptcSet(1, 90, "\x1B%G");
  for (const std::string& bytes :
       {iptcSet(2, 120, "Grün €"), utf8 + iptcSet(2, 120, "Grün €"), iptcSet(2, 120, "Gr\xFCn \x80"),
        iptcSet(2, 120, "Gr\x9Fn \x80"), iptcSet(1, 90, "\x1B.A") + iptcSet(2, 120, "Gr\xFCn \x80")}) {
    EXPECT_EQ(iptcBytesOf(iptcBlockOf(bytes + preview)),
              utf8 + version + iptcSet(2, 120, "Grün €") + preview);
  }
  EXPECT_EQ(iptcBlockOf(iptcSet(2, 120, "M\xFCller\x92s Hof \x96 Rom")).firstValue(Iptc::caption),
            "Müller’s Hof – Rom");
  EXPECT_EQ(iptcBytesOf(iptcBlockOf(iptcSet(2, 5, "x"))), version + iptcSet(2, 5, "x"));
  EXPECT_TRUE(iptcBlockOf(utf8 + version).isEmpty());
}

TEST(IptcBlock, MergesEachKindInItsWay) {
  struct Case {
    int dataset;
    IptcValues own, added, merged;
  };
  const std::string nearlyFull(27, 'x'), tooLong(40, 'y');
  for (const Case& row :
       {Case{90, {"Berlin"}, {"Paris"}, {"Berlin; Paris"}},
        Case{90, {nearlyFull}, {"äöü"}, {nearlyFull + "; ä"}}, Case{90, {tooLong}, {"Paris"}, {tooLong}},
        Case{80, {"A", "B"}, {}, {"A", "B"}}, Case{25, {"a", "b"}, {"b", "c"}, {"a", "b", "c"}},
        Case{90, {"Berlin; Paris"}, {"Paris"}, {"Berlin; Paris"}},
        Case{90, {"Parisis"}, {"Paris"}, {"Parisis; Paris"}}, Case{10, {"1"}, {"5"}, {"5"}},
        Case{55, {"19990101"}, {"20240131"}, {"20240131"}}, Case{60, {"101500"}, {"120000"}, {"120000"}}}) {
    const IptcKey key = iptcKey(2, row.dataset);
    CblIptcBlock own, added;
    own.setValues(key, row.own);
    added.setValues(key, row.added);
    EXPECT_EQ(mergeIptcBlocks(own, added).values(key), row.merged) << row.dataset;
  }
}

TEST(IptcFields, ReadDatesAsPeopleWriteThem) {
  const std::pair<const char*, const char*> dates[] = {
      {"1.2.5", "20050201"},      {"1.2.85", "19850201"}, {"1.2.48", "19480201"}, {"1.2.123", "01230201"},
      {"31.12.2024", "20241231"}, {"1/2/5", "wrong"},     {"1.2.", "wrong"},      {"001.2.5", "wrong"},
      {"1.2.20245", "wrong"},     {"1.-2.5", "wrong"},    {"1.2.5.", "wrong"}};
  for (const auto& [typed, stored] : dates)
    EXPECT_EQ(parseIptcDate(typed).value_or("wrong"), stored) << typed;
}

TEST(IptcFields, LoseWhatTheNewOnesDoNotSay) {
  CblIptcBlock typed, later;
  typed.setValues(Iptc::caption, {"Hafen"});
  typed.setValues(Iptc::keywords, {"Rom", "Meer"});
  later.setValues(Iptc::caption, {"Der Hafen"});
  later.setValues(Iptc::keywords, {"Meer", "Rom", "Schiff"});
  EXPECT_FALSE(losesIptcFields(typed, later));
  EXPECT_TRUE(losesIptcFields(later, typed));
  later.setValues(Iptc::keywords, {"Meer"});
  EXPECT_TRUE(losesIptcFields(typed, later));
  EXPECT_TRUE(losesIptcFields(typed, {}));
}

TEST(IptcFields, AreFormattedInTheOrderOfTheTable) {
  const CblIptcBlock block =
      iptcBlockOf(iptcSet(2, 55, "20240131") + iptcSet(2, 25, "a") + iptcSet(2, 25, "b") +
                  iptcSet(2, 120, "x\ry") + iptcSet(2, 60, "1200"));
  EXPECT_EQ(formatIptcText(block, {.separator = "|", .hasLabels = false}), "x\ny|a|b|31.01.2024");
  EXPECT_EQ(formatIptcText(block, {.onlyLabel = Text::iptcDateCreated}), "Erstellt am: 31.01.2024");
}

}  // namespace
