/*
 * Checks the searches on painted scans whose true picture places are known. Film paints one holder
 * slot per seed and notes each exposed picture, and expectNearlyAllFound() compares these notes
 * with what the line finder returns. The later tests run whole previews through runFrameSearch()
 * and findLargestPicture(), and check the offered formats and the corner refinement by themselves.
 * A film has to be laid before its pictures are exposed, since later painting covers earlier.
 */
#include "autodetect/finder/frame_search.h"

#include <gtest/gtest.h>

#include "autodetect/finder/line_finder.h"
#include "autodetect/finder/target_corners.h"
#include "autodetect/finder/test_scans.h"
#include "imaging/resampling/orient_rows.h"
#include "platform/string_table.h"

namespace {

constexpr double mm = TestScan::pixelsPerMm, halfMillimetre = mm / 2;

/// A slot of a holder with film in it. Every sixth picture is nearly empty.
class Film : public TestScan {
 public:
  // Odd seeds give negatives, even ones positives. `count_` starts at half the seed, so the nearly
  // empty picture falls elsewhere from slot to slot: with one picture per slot, seeds 0, 1, 12 and
  // 13 get it.
  Film(double widthMm, double heightMm, unsigned seed)
      : TestScan(int(widthMm * mm), int(heightMm * mm), {250, 250, 250}, seed),
        isNegative_(seed % 2 == 1),
        count_(seed / 2),
        centre_{bitmap.width() / 2 + between(-4, 4), bitmap.height() / 2 + between(-4, 4)},
        degrees_(between(-3, 3)) {}

  ProbedColor base() const { return isNegative_ ? ProbedColor{215, 150, 110} : ProbedColor{10, 10, 12}; }
  /// Along the film, from its middle.
  TurnedBox place(double offsetMm, double lengthMm, double heightMm) const {
    TurnedBox box = boxAt(centre_, lengthMm * mm, heightMm * mm, degrees_);
    // The shift runs along the box's own axis, so pictures at different offsets stay in one line
    // on a tilted film.
    box.origin = box.toPixels({offsetMm * mm, 0});
    return box;
  }
  /// `fog` is how far a nearly empty picture differs from the base.
  void expose(const TurnedBox& box, float fog) {
    // Noted before the choice below, so a nearly empty picture is expected to be found as well.
    pictures.push_back(box);
    const Painting subject = isNegative_ ? scene(30, 140) : scene(25, 235);
    if (count_++ % 6 != 0) return lay(box, subject);
    ProbedColor empty = base();
    // Fog darkens a negative and lightens a positive: with 6, the bases become {209, 144, 104} and
    // {16, 16, 18}. With 0 only the small spot tells the picture from the base.
    for (float& level : empty) level += isNegative_ ? -fog : fog;
    lay(box, [&](double x, double y) { return std::hypot(x - 0.4, y - 0.6) < 0.08 ? subject(x, y) : empty; });
  }
  std::vector<Quad> search(const FrameSearchParams& params, bool oneFrame) {
    addDust(10);
    addNoise();
    // The 100 is the resolution in pixels per inch and has to agree with TestScan::pixelsPerMm.
    return CblHoughLineFinder(bitmap, 100).findFrames(bitmap.bounds(), params, oneFrame);
  }

  std::vector<TurnedBox> pictures;

 private:
  bool isNegative_;
  unsigned count_;
  DoublePoint centre_;
  double degrees_;
};

/// `search` lays film into a slot and searches it.
void expectNearlyAllFound(double widthMm, double heightMm, unsigned holders,
                          const std::function<std::vector<Quad>(Film&)>& search) {
  int good = 0, all = 0;
  for (unsigned seed = 0; seed < holders; ++seed) {
    Film film(widthMm, heightMm, seed);
    const std::vector<Quad> found = search(film);
    // Checked for each seed, after `search` has filled `pictures`. A few misses are tolerated over
    // all seeds, but a slot must not yield more quads than it has pictures.
    EXPECT_LE(found.size(), film.pictures.size()) << "seed " << seed;
    good += countFound(found, film.pictures, halfMillimetre);
    all += int(film.pictures.size());
  }
  EXPECT_GE(good, 0.98 * all);
}

TEST(LineFinder, FindsSlidesEitherWayRound) {
  expectNearlyAllFound(42, 42, 100, [](Film& film) {
    film.lay(film.place(0, 50, 50), TestScan::even(film.base()));
    const bool isUpright = film.between(0, 1) < 0.5;
    // The window is slightly smaller than the 35 x 24 searched for, so the finder has to allow for
    // a difference.
    film.expose(film.place(0, isUpright ? 23 : 34.5, isUpright ? 34.5 : 23), 6);
    return film.search({{{35, 24}}}, true);
  });
}

TEST(LineFinder, FollowsAStripPastEmptyPicturesAndNotPastItsEnd) {
  expectNearlyAllFound(236, 44, 24, [](Film& film) {
    const double pitch = film.between(37.4, 38.4);
    const int count = film.between(0, 1) < 0.3 ? 4 : 6;
    // With four pictures the film ends early: it reaches from -3 to 1 pitches around the middle,
    // and the last two of the six places stay bare.
    film.lay(film.place((count - 6) * pitch / 2, count * pitch, 35), TestScan::even(film.base()));
    for (int i = 0; i < count; ++i) film.expose(film.place((i - 2.5) * pitch, 36, 24), 0);
    return film.search({{{36, 24}}, true}, true);
  });
}

TEST(LineFinder, TellsMediumFormatsApart) {
  expectNearlyAllFound(200, 74, 36, [](Film& film) {
    const double length = std::array{42, 56, 69, 76, 89}[std::size_t(film.between(0, 4.99))],
                 pitch = length + 4;
    // Whole pictures only: 42 mm gives a pitch of 46 and four pictures, 89 mm a pitch of 93 and
    // two.
    const int count = int(190 / pitch);
    film.lay(film.place(0, 220, 62), TestScan::even(film.base()));
    for (int i = 0; i < count; ++i) film.expose(film.place((i - (count - 1) / 2.0) * pitch, length, 56), 6);
    return film.search({{{56, 42}, {56, 56}, {56, 69}, {56, 76}, {56, 89}}}, false);
  });
}

TEST(LineFinder, FindsAnySizeWhenNoneIsGivenAndNothingInEmptySlots) {
  Film film(90, 70, 2);
  film.lay(film.place(0, 120, 120), TestScan::even(film.base()));
  film.expose(film.place(0, 61, 33), 6);
  EXPECT_EQ(countFound(film.search({}, false), film.pictures, halfMillimetre), 1);

  Film empty(236, 34, 1);
  // Two dark bars leave 24 mm between them, just the height of the pictures searched for, yet
  // there is no film.
  empty.lay(TurnedBox::upright({0, 0, 236 * mm, 5 * mm}), TestScan::even({5, 5, 5}));
  empty.lay(TurnedBox::upright({0, 29 * mm, 236 * mm, 5 * mm}), TestScan::even({5, 5, 5}));
  EXPECT_TRUE(empty.search({{{36, 24}}, true}, true).empty());
  EXPECT_TRUE(Film(42, 42, 1).search({{{35, 24}}}, true).empty());
  EXPECT_TRUE(Film(0.6, 0.3, 1).search({{{36, 24}}, true}, true).empty());
}

SearchedPreview previewOf(const Bitmap& bitmap) {
  SearchedPreview preview;
  preview.pictures.geometry.area = bitmap.bounds();
  preview.pictures.geometry.shown = {0, 0, bitmap.width() / 100.0, bitmap.height() / 100.0};
  preview.pictures.uncorrected = std::make_shared<Bitmap>(bitmap);
  return preview;
}

TEST(FrameSearch, FindsTheSlotsOfAHolderInAPartOfTheBedThatIsTurned) {
  // The first layout holds the slides, with slots 41 mm wide at 12 mm and tops at 24, 79, 134 and
  // 189 mm. The first slot ends at 65 mm, before the scan begins at 70.
  const FrameTemplate holder = holderTemplates(8, 501).front();
  // The scan begins 10 mm and 70 mm into a bed of 80 x 250 mm, and holds three of the four slots.
  TestScan scan(int(50 * mm), int(170 * mm), {8, 8, 8}, 1);
  // A slot's middle is 20.5 mm below its top and the scan starts at 70 mm, hence top - 49.5.
  for (const double top : {79, 134, 189})
    scan.lay(TestScan::boxAt({22.5 * mm, (top - 49.5) * mm}, 35 * mm, 23.5 * mm, 1), scan.scene(40, 220));
  for (const bool isTurned : {false, true}) {
    const OrientationEntry steps{.mirrorY = isTurned, .turn = isTurned};
    const Rect bounds = previewArea(scan.bitmap.bounds(), steps);
    Bitmap file(bounds.right, bounds.bottom, 32);
    orientImageRows<std::uint8_t>(scan.bitmap.view(), file.view(), steps, SampleLayout::interleaved);
    SearchedPreview preview = previewOf(file);
    // The area and the bed stay in the scanner's own directions, in inches, even when the file is
    // turned.
    preview.info.scan = {.mirrorY = isTurned,
                         .swapAxes = isTurned,
                         .area = {10 / 25.4, 70 / 25.4, 50 / 25.4, 170 / 25.4},
                         .bedWidth = 80 / 25.4,
                         .bedHeight = 250 / 25.4};
    EXPECT_EQ(runFrameSearch(preview, holder).size(), 3U) << isTurned;
  }
}

TEST(FrameSearch, TakesAPrintInTheCornerForTheLargestPictureAndNoPartOfAPhotograph) {
  TestScan lid(600, 400, {240, 240, 240}, 1), lake(600, 400, {228, 228, 228}, 2);
  // The print touches two edges of the scan, but the even lid beside it clears the doubt.
  lid.lay(TurnedBox::upright({0, 0, 330, 230}), lid.scene(20, 180));
  EXPECT_TRUE(findLargestPicture(previewOf(lid.bitmap)));

  lake.lay(TurnedBox::upright({0, 160, 600, 240}), [](double x, double y) {
    const auto level = float(120 + 25 * std::sin(86 * x + 80 * y) * std::cos(32 * x));
    return ProbedColor{level, level, level};
  });
  lake.lay(TurnedBox::upright({210, 160, 12, 240}), TestScan::even({40, 40, 40}));
  // One picture is found here, so the refusal below comes from the doubt about photographs and not
  // from an empty search.
  EXPECT_EQ(runFrameSearch(previewOf(lake.bitmap), allFramesTemplate()).size(), 1U);
  EXPECT_FALSE(findLargestPicture(previewOf(lake.bitmap)));
}

TEST(FrameSearch, OffersTheFormatsThatFit) {
  const auto names = [](double width, double height) {
    std::string all;
    for (const FrameTemplate& layout : formatTemplates(width, height))
      all += stringText(layout.name) + (layout.isSearchedBySize() ? "*;" : ";");
    return all;
  };
  EXPECT_EQ(names(1.5, 1), "Dia 35 mm*;");
  // The limit is exclusive: exactly 2 inches still gets the bare window, not the mounted slide.
  EXPECT_EQ(names(2, 2), "Dia 35 mm*;");
  EXPECT_EQ(names(9, 2), "Dia 35 mm*;Filmstreifen 35 mm;Dia 6 x 4,5 cm;Dia 6 x 7 cm;");
  EXPECT_EQ(names(2.5, 2.5), "Alle Rahmen;Dia 35 mm;Dia 6 x 4,5 cm;Dia 6 x 6 cm;");
  EXPECT_EQ(names(1.3, 1), "Alle Rahmen;");
  // Model 8700 is known under another maker, so this also shows that the maker's id counts.
  EXPECT_TRUE(holderTemplates(1, 8700).empty());
}

TEST(FrameSearch, RefinesAPrintedTargetOnlyWhereAllItsEdgesAreInThePicture) {
  Image<std::uint16_t> samples(300, 420, 3);
  for (int y = 0; y < 300; ++y) {
    // A row holds its three channels one after another, 420 values each, hence i % 420 for the
    // column.
    for (int i = 0; i < 3 * 420; ++i)
      samples.view().row(y)[i] = pointInRect({20, 15, 400, 285}, {i % 420, y}) ? 3000 : 60000;
  }
  const auto refined = refineTargetCorners(samples.view(), quadFromRect({18, 17, 383, 270}));
  ASSERT_TRUE(refined);
  // The corners are expected one pixel inside the dark area: 20 becomes 21 and 400 becomes 399,
  // which is 21 + 378.
  EXPECT_LT(cornerError(*refined, quadFromRect({21, 16, 378, 268})), 0.01);
  // These sides are the picture's own border, with no samples beyond them to show an edge.
  EXPECT_FALSE(refineTargetCorners(samples.view(), quadFromRect({0, 0, 420, 300})));
  EXPECT_FALSE(refineTargetCorners(samples.view(), quadFromRect({50, 50, 0, 0})));
}

}  // namespace
