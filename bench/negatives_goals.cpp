// How near the automatic brings made negatives back to their photographs, and how little specks and a moved
// edge change that. See photographs.h for what they show.

#include "autodetect/finder/test_scans.h"
#include "film/test_negatives.h"
#include "goal.h"
#include "photographs.h"

namespace {

/// Stands in for photographs: shaded things of muted colours.
Bitmap madePhotograph(unsigned seed) {
  TestScan scan(900, 675, {110, 110, 110}, seed);
  for (int thing = 0; thing < 150; ++thing) {
    const double lightness = scan.between(10, 235), size = scan.between(30, 260);
    ProbedColor color;
    // The channels stay within 0.75 to 1.2 times a common lightness, which keeps the colours
    // muted. The cap is needed, since 235 * 1.2 would be 282.
    for (float& level : color) level = float(std::min(lightness * scan.between(0.75, 1.2), 255.0));
    scan.lay(
        TestScan::boxAt({scan.between(0, 900), scan.between(0, 675)}, size, 0.6 * size, scan.between(0, 180)),
        [&](double x, double) {
          // Darkens a thing from its full colour at one side to 0.6 of it at the other.
          const auto shade = float(1 - 0.4 * std::clamp(x, 0.0, 1.0));
          return ProbedColor{shade * color[0], shade * color[1], shade * color[2]};
        });
  }
  return convertBitmapDepth(scan.bitmap, 24);
}

/// The plain way that is compared with: 0.5 and 99.5 % of a median-filtered copy, through the same film
/// curve.
Bitmap byPercentiles(const Bitmap& negative) {
  TestConversion conversion(negative);
  conversion.frame.filmMode = 0;
  for (int color = 0; color < 3; ++color) {
    std::vector<std::uint8_t> levels;
    // Goes in separate tiles of 5 x 5 pixels and leaves out an incomplete one at the right or
    // lower edge.
    for (int y = 0; y + 5 <= negative.height(); y += 5) {
      for (int x = 0; x + 5 <= negative.width(); x += 5) {
        std::array<std::uint8_t, 25> near;
        for (int i = 0; i < 25; ++i) near[i] = negative.pixel(x + i % 5, y + i / 5)[color];
        // Element 12 of 25 is the median, so a speck that covers less than half of a tile cannot
        // set its level.
        std::ranges::nth_element(near, near.begin() + 12);
        levels.push_back(near[12]);
      }
    }
    std::ranges::sort(levels);
    // Half a percent at either end. A picture of 900 x 675 has 180 * 135 = 24,300 tiles, so 121
    // are skipped and the levels number 121 and 24,178 are taken.
    const std::size_t share = levels.size() / 200;
    conversion.frame.filmParameters[color + 1] = {levels[share] / 255.0F,
                                                  levels[levels.size() - 1 - share] / 255.0F};
  }
  return conversion.positiveOf(negative);
}

// Mean colour differences of one case. The first two are taken from the photograph, the last two
// from our own undisturbed result.
struct Distances {
  double ours, percentiles, bySpecks, byEdge;
};

Distances tryCase(const Bitmap& photograph, unsigned seed) {
  const TestFilm film = TestFilm::fromSeed(seed);
  const Bitmap clean = film.negativeOf(photograph);
  const auto scanned = [&](const Bitmap& negative) {
    // Two of three seeds pass through JPEG, at a quality of 80 to 96.
    return seed % 3 ? throughJpeg(negative, 80 + seed % 17) : negative;
  };
  const Bitmap negative = scanned(clean);
  // Measures on `measured` within the cut, but converts `negative` every time. Two results
  // therefore differ only through what was measured, not through the specks themselves.
  const auto converted = [&](const Bitmap& measured, DoubleRect cut = {}) {
    TestConversion conversion(measured);
    conversion.frame.setUprightRect(
        {cut.x, cut.y, measured.width() - cut.width, measured.height() - cut.height});
    conversion.measure();
    return conversion.positiveOf(negative);
  };
  // The specks are laid on the clean negative and compressed afterwards, as those of a real scan
  // would be.
  Bitmap specked = clean;
  addSpecks(specked, {250, 240, 230}, seed);
  addSpecks(specked, {40, 20, 5}, seed + 1);
  const double across = 0.03 * clean.width(), down = 0.03 * clean.height();
  // The first two numbers move the origin, the last two are taken off the size, so each cut moves
  // a single edge. At a width of 900 the first gives x = 27 and a width of 873: the left edge
  // moves and the right one stays.
  const std::array<DoubleRect, 4> cuts{
      {{across, 0, across, 0}, {0, 0, across, 0}, {0, down, 0, down}, {0, 0, 0, down}}};

  const Bitmap ours = converted(negative);
  return {meanDeltaE(ours, photograph), meanDeltaE(byPercentiles(negative), photograph),
          meanDeltaE(ours, converted(scanned(specked))),
          meanDeltaE(ours, converted(negative, cuts[seed / 7 % 4]))};
}

// Averages the largest `share` of the cases: 1 takes all, 0.1 takes 24 of 240, and 0 still takes
// one, the worst. The vector is a copy, as it is sorted and cut.
double meanOfWorst(std::vector<Distances> cases, double Distances::*distance, double share) {
  std::ranges::sort(cases, std::greater(), distance);
  cases.resize(std::max(std::size_t(share * double(cases.size())), std::size_t(1)));
  double sum = 0;
  for (const Distances& each : cases) sum += each.*distance;
  return sum / double(cases.size());
}

}  // namespace

int main() {
  std::vector<Bitmap> photographs = readPhotographs();
  if (photographs.empty()) {
    for (unsigned seed = firstSeed(); seed < firstSeed() + 20; ++seed)
      photographs.push_back(madePhotograph(seed));
  }
  std::vector<Distances> cases(240);
  // Each index writes only its own element, and its seed comes from the index, so the result does
  // not depend on the order of the threads.
  parallelRows(int(cases.size()), [&](int index) {
    cases[index] = tryCase(photographs[index % photographs.size()], firstSeed() + index);
  });

  // The third argument is the goal, here the result of the plain way on the same cases.
  goal("from the photograph, mean; the goal is what percentiles give",
       meanOfWorst(cases, &Distances::ours, 1), meanOfWorst(cases, &Distances::percentiles, 1), "dE");
  goal("the same in the worst tenth", meanOfWorst(cases, &Distances::ours, 0.1),
       meanOfWorst(cases, &Distances::percentiles, 0.1), "dE");
  goal("change by specks, at worst", meanOfWorst(cases, &Distances::bySpecks, 0), 1, "dE");
  goal("change by an edge that moves 3 %, mean", meanOfWorst(cases, &Distances::byEdge, 1), 1, "dE");
  goal("the same at worst", meanOfWorst(cases, &Distances::byEdge, 0), 3, "dE");

  Bitmap large(1732, 1155, 24);
  stretchDibIntoDib(photographs[0], photographs[0].bounds(), large, large.bounds());
  TestConversion conversion(TestFilm().negativeOf(large));
  goal("measuring two million pixels", bestMilliseconds([&] { conversion.measure(); }), 20, "ms");
  return goalsResult();
}
