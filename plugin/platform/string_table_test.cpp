/*
 * Checks that texts are found by id with their line breaks, tabs and leading spaces kept, and that
 * placeholders are filled in order.
 */
#include "platform/string_table.h"

#include <gtest/gtest.h>

TEST(StringTable, HasTextsWithLineBreaks) {
  EXPECT_EQ(stringText(Text::productName), "Brightlane");
  EXPECT_EQ(stringText(Text::askDarkWhitePoint), "Weißpunkt geringer Helligkeit.\nFortfahren?");
  EXPECT_EQ(stringText(Text::albumDeleteSelected), "Album: selektierte löschen\tEntf");
  EXPECT_EQ(stringText(Text::bitsColor), "   Bit Farbe");
  EXPECT_EQ(stringText(textAfter(Text::oneDigitIndex, 2)), "{3 Ziffern Index}");
  EXPECT_EQ(stringText(Text::none), "");
  EXPECT_EQ(stringText(textWithId(-1)), "");
}

TEST(StringTable, TextsAreFilledWithValues) {
  // The first value contains "%s" itself and must come out unchanged: inserted values aren't
  // searched for places again.
  EXPECT_EQ(fillText("Bild: %s (%s)", {"100%s.tif", "RGB"}), "Bild: 100%s.tif (RGB)");
  EXPECT_EQ(fillText("%d%% des Caches belegt", {"40"}), "40% des Caches belegt");
  EXPECT_EQ(fillText("Datum: %02d.%04d mit", {"07", "2026"}), "Datum: 07.2026 mit");
  EXPECT_EQ(fillText("%ld Bilder, %.1f MB", {"3", "2.5"}), "3 Bilder, 2.5 MB");
  // A place without a value becomes empty, as does the lone "%" below.
  EXPECT_EQ(fillText("%s fehlt %s", {"A"}), "A fehlt ");
  EXPECT_EQ(fillText("100 %", {}), "100 ");
}
