/*
 * Checks line room and text boxes against worked numbers for a frame from 50 to 150 across and 100
 * to 160 down. The cases cover captions and notes at different sides, upright and turned, and
 * further tests add borders and mirrors.
 */
#include "print/page/text_box.h"

#include <gtest/gtest.h>

namespace {

TEST(TextBox, StandsAtEverySideInEveryTurn) {
  struct Case {
    TextRole role;
    TextPlacement placement;
    int turns;
    double room;
    DoubleRect box;
  };
  using enum TextPlacement;
  using enum TextRole;
  // The text is 4 mm deep, and 20 mm long where its box shrinks.
  const Case cases[] = {
      {caption, below, 0, 100, {50, 160.5, 100, 4}},  {caption, below, 1, 131.5, {98, 160.5, 4, 20}},
      {caption, above, 0, 100, {50, 95.5, 100, 4}},   {caption, above, 1, 94.5, {98, 79.5, 4, 20}},
      {caption, left, 0, 44.5, {29.5, 128, 20, 4}},   {caption, left, 1, 60, {45.5, 100, 4, 60}},
      {caption, right, 0, 54.5, {150.5, 128, 20, 4}}, {caption, right, 1, 60, {150.5, 100, 4, 60}},
      {note, below, 0, 100, {50, 156.5, 100, 4}},     {note, above, 1, 60, {98, 99.5, 4, 20}},
      {note, left, 0, 100, {49.5, 128, 20, 4}},       {note, right, 1, 60, {146.5, 100, 4, 60}}};
  for (const Case& each : cases) {
    // Half a turn more puts the text upside down in the same box, so both turns share the expected
    // values.
    for (const int turns : {each.turns, each.turns + 2}) {
      SCOPED_TRACE(testing::Message() << &each - cases << ", turns " << turns);
      const PageText text{.placement = each.placement, .quarterTurns = turns};
      const PageElement element{{50, 100, 100, 60}, 0, PagePicture{"a"}, {}, text, text};
      // The default paper's printable area spans 5 to 205 across and 5 to 292 down. An upright
      // caption at the left thus has 50 - 5 - 0.5 = 44.5.
      const LineRoom room = lineRoomOf(element, each.role, {});
      EXPECT_EQ(room.length, each.room);
      EXPECT_EQ(textBoxOf(element, each.role, room.shrinks ? 20 : room.length, 4), each.box);
    }
  }
}

TEST(TextBox, OnlyACaptionStandsOutsideTheBorders) {
  // The first border is 2 wide at a distance of 3 and reaches 3 + 2 / 2 = 4 outwards; the second
  // lies inside the frame and adds nothing. The caption starts at 160 + 0.5 + 4 = 164.5.
  const PageElement element{{50, 100, 100, 60}, 0, PagePicture{"a"}, {{2, 3}, {1, -9}}};
  EXPECT_EQ(textBoxOf(element, TextRole::caption, 100, 4).y, 164.5);
  EXPECT_EQ(textBoxOf(element, TextRole::note, 100, 4).y, 156.5);
}

TEST(TextBox, BothMirrorsAreHalfATurn) {
  PageElement element{.picture = PagePicture{"a"}, .caption = {.flipH = true, .quarterTurns = 1}};
  EXPECT_EQ(quarterTurnsOf(element, TextRole::caption), 1);
  element.caption.flipV = true;
  EXPECT_EQ(quarterTurnsOf(element, TextRole::caption), 3);
}

}  // namespace
