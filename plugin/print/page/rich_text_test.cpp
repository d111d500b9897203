/*
 * Checks that RTF survives a round trip, that foreign or broken RTF yields just its text, and that
 * placeholders are filled across runs. Expected results are whole RichText values, so a stray
 * split between equal fonts or a lost empty run fails a test as much as a wrong letter does.
 */
#include "print/page/rich_text.h"

#include <gtest/gtest.h>

#include "print/page/stored_text.h"

namespace {

const TextFont plainFont{.points = 12};
// The semicolon and braces in the name would end a font table entry early if they were written
// raw, and 10.5 points need the half-point unit of \fs.
const TextFont loudFont{"Grüße; {Sans}", 10.5, true, true, true, true, {255, 128, 1}};

TEST(Rtf, ComesBackEqual) {
  const RichText text{
      {TextAlignment::center, {{" Größe {1} \\ €; ", plainFont}, {"日本語 😀\tЖ\nz", loudFont}}},
      {TextAlignment::justified, {{"", loudFont}}},
      {TextAlignment::right, {{"9 Leben", plainFont}}},
      {TextAlignment::left, {{"", plainFont}}}};
  const std::string rtf = writeRtf(text);
  EXPECT_EQ(readRtf(rtf), text) << rtf;
  // Where char is signed, bytes above 0x7F are negative, so this rejects them along with control
  // characters.
  EXPECT_TRUE(std::ranges::all_of(rtf, [](char byte) { return byte >= ' '; }));
}

TEST(Rtf, ReadsThatOfOtherPrograms) {
  // Bold, red and 10.5 points end with the inner group, so "b" is back at 12 points and gains just
  // the underline.
  const RichText text = readRtf(
      R"({\rtf1\ansi\deff1{\fonttbl{\f0\froman{\*\panose 0202}Times New Roman;}{\f1\fswiss Arial;}})"
      "\r\n"
      R"({\colortbl ;\red255\green0\blue0;}{\*\generator Writer;}\pard\qr a{\f0\fs21\cf1\b\'80}\ul b\ulnone\par})");
  const TextFont red{.name = "Times New Roman", .points = 10.5, .bold = true, .color = {255, 0, 0}};
  const RichText expected{
      {TextAlignment::right, {{"a", plainFont}, {"€", red}, {"b", {.points = 12, .underline = true}}}}};
  EXPECT_EQ(text, expected);
}

TEST(Rtf, HostileTextsGiveOnlyTheirText) {
  const std::pair<std::string, std::string> cases[] = {
      {"a{\\pict\\bin3 }}}ffd8}b}", "ab"},
      {"a{\\object{\\*\\objdata 0105}}{\\field{\\*\\fldinst INCLUDETEXT /etc/passwd}{\\fldrslt b}}}", "ab"},
      {"a\\bin999999999999999999999 b\\bin-5 c\\bin2000000000 d}", "abc"},
      {"a" + std::string(100000, '{') + "x" + std::string(100000, '}') + "b}", "ab"},
      {"\\fs99999999\\cf-7\\f-2147483648 a\\fs-3\\cf99 b}", "ab"},
      {"\\u-8704?a\\u-10179?\\u0?\\'00\\'1b\\uc-4\\u98}", "ab"},
      {"a}b}}}", "a"},
      {"a\\'", "a"},
      {"a\\", "a"},
      {"gr\xFC\xDF"
       "e ü",
       "grüße ü"},
      {std::string(20000, 'x'), std::string(mostTextCharacters, 'x')}};
  for (const auto& [body, plain] : cases) {
    const RichText text = readRtf("{\\rtf1 " + body);
    EXPECT_EQ(plainTextOf(text), plain) << body.substr(0, 80);
    for (const TextRun& run : text.front().runs)
      EXPECT_TRUE(run.font.points >= smallestFontPoints && run.font.points <= largestFontPoints);
  }
}

TEST(RichText, WhatIsNoRtfIsPlainText) {
  const RichText expected{{TextAlignment::right, {{"{a}\\b", loudFont}}},
                          {TextAlignment::right, {{"c", loudFont}}}};
  EXPECT_EQ(richTextOf({.text = "{a}\\b\r\nc", .font = loudFont, .alignment = TextAlignment::right}),
            expected);
}

TEST(Placeholders, AreFilledAcrossFormats) {
  const auto valueOf = [](std::string_view token) {
    return token == "<%a>" ? std::optional<std::string>("{<%a>\x07\r\n") : std::nullopt;
  };
  // The first "<" meets another before any ">", so it stays text. The second token starts in
  // loudFont, and its value keeps that font although "a>" is plain. The "<%a>" within the value
  // isn't expanded again.
  const RichText text{
      {TextAlignment::left, {{"x<<%a><%b>", plainFont}, {"<%", loudFont}, {"a> <%a", plainFont}}}};
  const RichText expected{
      {TextAlignment::left, {{"x<{<%a>\n<%b>", plainFont}, {"{<%a>\n", loudFont}, {" <%a", plainFont}}}};
  EXPECT_EQ(expandPlaceholders(text, valueOf), expected);
}

}  // namespace
