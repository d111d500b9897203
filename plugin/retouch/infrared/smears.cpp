/*
 * Walks in straight lines from the rims of wide opaque blots through the dimmed infrared beside
 * them, then raises that stretch to the clearest level met and multiplies the visible light to
 * match. `SmearSearch` only reads, row by row in parallel, and collects places with their target
 * levels. `liftSmears` joins and sorts these lists and makes its changes in one thread. The search
 * must be over before the first change, since walks cross each other's rows.
 */
#include "retouch/infrared/smears.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "imaging/parallel_rows.h"

namespace {

/// A smear is followed for this many of the filter's window radii, while it still becomes clearer within one.
constexpr int smearRadii = 12;

struct SmearedPixel {
  int y, x, clearInfrared;
  auto operator<=>(const SmearedPixel&) const = default;
};

/// Walks outwards from the rims of blots until the infrared is clear.
template <class Sample>
class SmearSearch {
 public:
  SmearSearch(ImageView<const Sample> infrared, const Rect& area, const DefectEngineTuning& tuning)
      : infrared_(infrared), area_(area), radius_(tuning.windowRadius()) {}

  std::vector<SmearedPixel> smearsFromRow(int y) const {
    std::vector<SmearedPixel> found;
    const auto row = infrared_.row(y);
    for (int x = area_.left; x < area_.right; ++x) {
      if (row[x] > opaque) continue;
      // This gives 32 different steps, which end on the rim of a square 8 quarters wide. Leaving
      // out `side == quarters` keeps its corners from coming twice.
      for (int side = -quarters; side < quarters; ++side) {
        for (const Point step :
             {Point{quarters, side}, {-quarters, -side}, {-side, quarters}, {side, -quarters}})
          if (leavesBlot({x, y}, step)) followSmear({x, y}, step, found);
      }
    }
    return found;
  }

 private:
  static constexpr int opaque = scaledLevel<Sample>(opaqueInfraredLevel), unknown = -1;
  /// Steps are in quarters of a pixel. With fewer directions, the walks would leave gaps in a wide smear.
  static constexpr int quarters = 4;

  static Point placeAfter(Point from, Point step, int count) {
    // The shift rounds to the nearest pixel for negative ways too: -7 quarters give -2, where a
    // division would give -1.
    const auto rounded = [](int way) { return (way + quarters / 2) >> 2; };
    return {from.x + rounded(count * step.x), from.y + rounded(count * step.y)};
  }

  // `unknown` lies below every sample, so a place outside the area passes for opaque and ends a
  // walk.
  int levelAt(Point from, Point step, int count) const {
    const Point place = placeAfter(from, step, count);
    return pointInRect(area_, place) ? infrared_.row(place.y)[place.x] : unknown;
  }

  /// Dust that is smaller than the window is no blot.
  bool leavesBlot(Point rim, Point step) const {
    if (levelAt(rim, step, 1) <= opaque) return false;
    for (int back = 1; back <= radius_; ++back) {
      if (const int level = levelAt(rim, step, -back); level == unknown || level > opaque) return false;
    }
    return true;
  }

  void followSmear(Point rim, Point step, std::vector<SmearedPixel>& found) const {
    constexpr int evened = 4, noise = scaledLevel<Sample>(2);
    std::vector<int> levels;
    int clear = 0, sum = 0, lastRise = 0, risenTo = 0;
    // `lastRise` moves when the gain since the last noted rise exceeds the noise, so that a slow
    // brightening adds up over several pixels instead of being missed.
    for (int i = 0; i < smearRadii * radius_ && i <= lastRise + radius_; ++i) {
      const int level = levelAt(rim, step, i + 1);
      if (level <= opaque) break;
      levels.push_back(level);
      // The sum covers the last four levels. Before four are there the mean comes out too low, so
      // a very short walk finds nothing: three levels of 100 give 75, and none of them is darker
      // than that.
      sum += level - (i >= evened ? levels[i - evened] : 0);
      clear = std::max(clear, sum / evened);
      if (clear > risenTo + noise) risenTo = clear, lastRise = i;
    }
    // The smear ends at the first pixel that comes within the noise of the clear level, even if
    // darker ones follow.
    for (int i = 0; i < std::ssize(levels) && levels[i] < clear - noise; ++i) {
      const auto [x, y] = placeAfter(rim, step, i + 1);
      found.push_back({y, x, clear});
    }
  }

  ImageView<const Sample> infrared_;
  Rect area_;
  int radius_;
};

}  // namespace

int reachOfSmears(const DefectEngineTuning& tuning) {
  // A smeared pixel lies up to 12 radii from its rim, and the rim depends on the opaque pixels one
  // radius behind it.
  return (smearRadii + 1) * tuning.windowRadius();
}

template <class Sample>
void liftSmears(ImageView<Sample> visible, ImageView<Sample> infrared, const Rect& area,
                const DefectEngineTuning& tuning, const InfraredScan& scan, DefectMap& map) {
  const SmearSearch<Sample> search(infrared, area, tuning);
  std::vector<std::vector<SmearedPixel>> byRow(std::max(rectHeight(area), 0));
  parallelRows(int(byRow.size()), [&](int row) { byRow[row] = search.smearsFromRow(area.top + row); });
  std::vector<SmearedPixel> smeared;
  for (const auto& found : byRow) smeared.insert(smeared.end(), found.begin(), found.end());
  // Of several walks over one pixel, that which reached the clearest film comes first and counts.
  std::ranges::sort(smeared, std::greater());

  for (const auto& [y, x, clear] : smeared) {
    Sample& own = infrared.row(y)[x];
    DefectCode& code = map.view().row(y)[x];
    if (own >= clear || code != DefectCode::clean) continue;
    // `own` is not 0 here, because walks stop at opaque levels.
    const double gain = std::pow(double(clear) / own, scan.lightExponent);
    own = Sample(clear);
    if (hasLostItsLight<Sample>(visible, y, x, scan)) code = DefectCode::whitened;
    for (int c = 0; c < visible.channels; ++c) {
      Sample& sample = visible.plane(y, c)[x];
      // The gain applies to the values of the inverse table. The cap keeps the index inside the
      // forward table: at 8 bits and a gain of 2, 90 becomes 180, but 150 becomes 255.
      const double light = throughTable<Sample>(scan.inverse[c], sample) * gain + 0.5;
      sample = Sample(throughTable<Sample>(scan.forward[c],
                                           int(std::min<double>(light, std::numeric_limits<Sample>::max()))));
    }
  }
}

template void liftSmears(ImageView<std::uint8_t>, ImageView<std::uint8_t>, const Rect&,
                         const DefectEngineTuning&, const InfraredScan&, DefectMap&);
template void liftSmears(ImageView<std::uint16_t>, ImageView<std::uint16_t>, const Rect&,
                         const DefectEngineTuning&, const InfraredScan&, DefectMap&);
