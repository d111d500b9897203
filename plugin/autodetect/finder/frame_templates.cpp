/*
 * Supplies the layouts a user can choose from, either by the size of the scanned area or by the
 * scanner's maker and model. holderTemplates() picks a maker's table, which builds its entries
 * from slides(), strips(), medium() and sheets(), with slots laid out by at(), columns() and
 * rows(). The sizes and slots set here steer the search later: isSearchedBySize() decides between
 * the line finder and the region search, and the order of the slots is the order in which they are
 * searched.
 */
#include "autodetect/finder/frame_templates.h"

#include <algorithm>
#include "platform/string_table.h"

namespace {

/// The window of a slide's mount, in mm.
constexpr int windowWidth = 35, windowHeight = 23;

using Slots = std::vector<DoubleRect>;
using Places = std::initializer_list<double>;

/// Slots of one size with these top left corners.
Slots at(double width, double height, std::initializer_list<DoublePoint> corners) {
  Slots all;
  for (const auto [x, y] : corners) all.push_back({x, y, width, height});
  return all;
}

// Goes down the first column before it starts the next: xs {11, 68} and ys {22, 87} give (11, 22),
// (11, 87), (68, 22), (68, 87).
Slots columns(double width, double height, Places xs, Places ys) {
  Slots all;
  for (const double x : xs) {
    for (const double y : ys) all.push_back({x, y, width, height});
  }
  return all;
}

Slots rows(double width, double height, Places xs, Places ys) {
  Slots all = columns(width, height, xs, ys);
  // The sort has to be stable to keep the xs in order within a row: the same four come out as (11,
  // 22), (68, 22), (11, 87), (68, 87).
  std::ranges::stable_sort(all, {}, &DoubleRect::y);
  return all;
}

Slots operator+(Slots first, const Slots& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

// The height is a parameter because the tables differ between 23 and 24 mm.
FrameTemplate slides(int height, Slots places) {
  return {Text::findSlideHolder35, 35, height, true, false, std::move(places)};
}
FrameTemplate strips(Slots places) {
  return {Text::findStripHolder35, 36, 24, false, true, std::move(places)};
}
// The height 0 makes searchParams() try each medium format length in the slots. Without places the
// layout isn't searched by size at all, as 56 mm isn't the width of the slide window.
FrameTemplate medium(Slots places = {}) {
  return {Text::findMediumFormatHolder, 56, 0, false, false, std::move(places)};
}
// With both sizes 0, isSearchedBySize() is false whatever the places are, so these layouts go to
// the region search.
FrameTemplate sheets(Slots places = {}) {
  return {Text::findSheetHolder, 0, 0, false, false, std::move(places)};
}

using Holders = std::vector<FrameTemplate>;

// Makers that sell the same scanners share a table, which is named after the first of their ids.

Holders holdersOfMaker2(int model) {
  switch (model) {
    case 8700:
      return {slides(24, columns(42, 42, {12, 81, 150}, {7, 75, 143, 211})),
              strips(columns(29, 230, {57, 118}, {11})), medium(columns(66, 92, {19, 120}, {17, 155}))};
    case 9800:
      // These strips lie across the bed: their slots are 240 mm wide and 35 mm high, where the
      // model above has 29 x 230.
      return {slides(24, columns(65, 65, {0, 81, 161, 241}, {8})), strips(columns(240, 35, {33}, {0, 46})),
              medium(at(244, 68, {{39, 6}})), sheets(at(150, 135, {{77, 15}}))};
    default:
      // An unknown model gets an empty list, which the caller has to expect.
      return {};
  }
}

Slots sixteenShortStrips(double left, double right) {
  // Two columns of eight slots, entered as an upper and a lower block. Within a block the tops are
  // 52 mm apart, but from 168 to 226 it is 58, so one regular step wouldn't fit.
  return columns(117, 34, {left, right}, {12, 64, 116, 168}) +
         columns(117, 34, {left, right}, {226, 278, 330, 382});
}

Holders holdersOfMaker8(int model) {
  switch (model) {
    case 100:
      return {slides(24, columns(29, 41, {2.5}, {18, 76, 134, 192})), strips(at(30, 231, {{1.5, 8}}))};
    case 200:
    // These three models share one set of slots, so a change here applies to all of them.
    case 300:
    case 330:
      return {slides(24, columns(28.5, 41, {3}, {18, 76, 134, 192})), strips(at(29.5, 231, {{2, 8}}))};
    case 350:
      return {slides(24, columns(30, 41, {5}, {20.5, 78})), strips(at(36.5, 122, {{0, 0}}))};
    case 501:
    case 600:
      return {slides(24, columns(41, 41, {12}, {24, 79, 134, 189})), strips(columns(30, 230, {0, 36}, {7})),
              medium(model == 501 ? at(61, 127, {{3, 68}}) : at(61, 224, {{2, 18}}))};
    case 700:
      return {slides(24, columns(40, 40, {2, 54, 107}, {30, 88.5, 148, 206})),
              strips(columns(33, 231, {0, 37, 80, 115}, {15})), sheets(columns(121, 97, {13}, {26, 150}))};
    case 1640:
    case 10001:
      // Thirty slots in rows of five. Their tops are 65 mm apart, except for the step of 84 from
      // 152 to 236.
      return {slides(23, rows(44, 42, {11, 68, 125, 182, 239}, {22, 87, 152, 236, 301, 366})),
              strips(sixteenShortStrips(19, 136)),
              medium(rows(69, 191, {15, 109, 203}, {15, 228})),
              {Text::findSheetHolder, 101, 127}};
    case 1680:
      // The top slots of the second and third columns sit 1 mm further right than those below, so
      // they are added singly. Each goes in ahead of the rest of its column, which keeps the order
      // from top to bottom through all 15 slots.
      return {slides(24, columns(44, 44, {20}, {9, 67, 125, 183, 241}) + at(44, 44, {{87, 9}}) +
                             columns(44, 44, {86}, {67, 125, 183, 241}) + at(44, 44, {{152, 9}}) +
                             columns(44, 44, {151}, {67, 125, 183, 241})),
              strips(columns(32, 234, {13, 65, 117, 169}, {18})),
              medium(columns(189, 69, {12}, {14, 108, 203})), sheets(rows(105, 130, {2, 108}, {6, 156}))};
    case 4490:
      return {slides(24, columns(42, 42, {12.7}, {22.7, 77.7, 132.7, 187.7})),
              strips(columns(31, 231, {0, 37}, {7})), medium(at(61, 129, {{3, 68}}))};
    case 4870:
    case 4990:
      return {slides(24, columns(45, 44, {20, 79}, {7, 64, 123, 181})),
              strips(columns(33, 231, {0, 37, 75, 110}, {0})), medium(columns(131, 65, {7}, {18, 92.5, 168})),
              sheets(columns(130, 104, {7}, {4, 125.5}))};
    case 12000:
      return {slides(23, rows(44, 42, {8, 66, 123, 180, 237}, {21, 86, 151, 236, 301, 366})),
              strips(sixteenShortStrips(16, 133))};
    default:
      return {};
  }
}

Holders holdersOfMaker68(int model) {
  switch (model) {
    case 3004:
      return {slides(24, columns(42, 42, {12.5, 82.5, 152.5}, {6, 74, 142, 210})),
              strips(columns(37, 240, {54, 116}, {18})), medium(columns(66, 95, {19, 123}, {12, 149})),
              sheets(columns(135, 101, {36}, {14, 150}))};
    case 3006:
      // The sheet layout has no places here and so covers the whole preview.
      return {slides(24, columns(42, 42, {1, 66}, {14, 73, 131, 190})),
              strips(columns(35, 236, {7, 67}, {6})), medium(at(67, 191, {{22, 29}})), sheets()};
    case 3008:
    case 3012:
      return {slides(24, columns(65, 65, {0, 81, 161, 241}, {35})), strips(columns(240, 35, {33}, {26, 72})),
              medium(at(244, 68, {{39, 32}}))};
    case 3009:
      return {slides(24, columns(42, 42, {15, 81, 147}, {32, 106, 180, 254})),
              strips(columns(34, 238, {5, 57, 114, 165}, {34}))};
    case 3010:
      return {slides(24, columns(42, 42, {14, 80, 146}, {3, 72, 141, 210})),
              strips(columns(35, 238, {1, 55, 113, 167}, {0})), medium(at(68, 231, {{68, 12}})),
              sheets(columns(135, 108, {34}, {10, 148.5}))};
    case 3011:
      return {slides(24, columns(40, 40, {9.5, 79.5, 149.5}, {8, 77, 145, 213})),
              strips(columns(29, 234, {54, 116}, {18}))};
    case 3013:
      return {slides(24, columns(65, 65, {0, 81, 161, 241}, {8})), strips(columns(240, 35, {33}, {0, 46}))};
    case 3014:
      return {slides(24, columns(42, 42, {17, 83, 149}, {30, 104, 178, 252})),
              strips(columns(34, 238, {6, 58, 115, 166}, {34}))};
    default:
      return {};
  }
}

Holders holdersOfMaker70(int model) {
  switch (model) {
    case 4000:
      // In this table medium() is called without places, so medium format is left to the region
      // search on the whole preview.
      return {slides(23, columns(42, 42, {19.5, 89.5}, {6, 63, 120, 177})), medium()};
    case 4003:
      return {slides(23, columns(42, 42, {4, 68, 133}, {10, 71, 131.5, 192.5})),
              strips(columns(28, 230, {1, 38, 75, 112, 149}, {10})), medium()};
    case 4004:
      return {slides(23, columns(42, 42, {13}, {23, 80, 137, 194})), strips(columns(31, 234, {0, 36}, {5})),
              medium()};
    case 4005:
      return {slides(23, columns(42, 42, {14}, {20, 77, 133, 190})), strips(columns(29.5, 232, {1, 40}, {3})),
              medium()};
    case 4006:
      return {slides(23, columns(42, 42, {14}, {12, 68, 124, 179})),
              strips(columns(29.5, 231, {1, 39.5}, {3})), medium()};
    case 4007:
      // One strip slot is all this model has; there is no slide or medium format layout to offer.
      return {strips(at(33, 232, {{1, 0}}))};
    case 4009:
      return {slides(23, columns(42, 42, {14}, {19, 75, 131, 186})),
              strips(columns(29.5, 231, {1, 39.5}, {10})), medium()};
    default:
      return {};
  }
}

Holders holdersOfMaker73(int model) {
  // The table knows a single model, and others get no holders.
  if (model != 5007) return {};
  return {slides(24, columns(50, 53, {0, 57}, {0, 59, 119, 179})), strips(columns(32, 235, {0, 37, 74}, {0})),
          sheets()};
}

}  // namespace

bool FrameTemplate::isSearchedBySize() const {
  // With slots, one given dimension is enough. Without them only the exact 35 x 23 window counts,
  // so the 35 x 24 strip and the 50 x 50 mount from formatTemplates() go to the region search.
  return holderSlots.empty() ? width == windowWidth && height == windowHeight : width > 0 || height > 0;
}

FrameTemplate allFramesTemplate() {
  return {Text::findAllFrames};
}

std::vector<FrameTemplate> formatTemplates(double width, double height) {
  // The limits are in inches and ignore which way round the scan lies. An area of 9 x 2 gets the
  // slide window, the strip, 56 x 42 and 56 x 69, but not 56 x 56, which needs a shorter side
  // above 2.3.
  const double longer = std::max(width, height), shorter = std::min(width, height);
  std::vector<FrameTemplate> formats;
  // A mount of 50 mm measures 1.97 inches, so it needs slightly more than that both ways. Smaller
  // scans can only hold the window, 1.38 x 0.91 inches.
  if (shorter > 2.0) {
    formats = {allFramesTemplate(), {Text::findSlide35, 50, 50, true}};
  } else if (longer > 1.4 && shorter > 0.9) {
    formats = {{Text::findSlide35, windowWidth, windowHeight}};
  }
  if (longer > 8.6) formats.push_back({Text::findStrip35, 35, 24, false, true});
  if (longer > 2.2) formats.push_back({Text::findSlide645, 56, 42});
  if (shorter > 2.3) formats.push_back({Text::findSlide66, 56, 56});
  if (longer > 2.8) formats.push_back({Text::findSlide67, 56, 69});
  // So small a scan has a wrong resolution more often than no pictures.
  if (formats.empty()) formats = {allFramesTemplate()};
  return formats;
}

// An id stands in one list at most, so the order of the tests doesn't matter. Unlike
// formatTemplates(), this may return nothing.
std::vector<FrameTemplate> holderTemplates(int makerId, int modelNumber) {
  const auto isAmong = [&](std::initializer_list<int> ids) { return std::ranges::count(ids, makerId) != 0; };
  if (isAmong({2, 21, 22, 85})) return holdersOfMaker2(modelNumber);
  if (isAmong({8, 9, 10, 11, 40, 67, 82})) return holdersOfMaker8(modelNumber);
  if (isAmong({68, 86})) return holdersOfMaker68(modelNumber);
  if (makerId == 70) return holdersOfMaker70(modelNumber);
  if (makerId == 73) return holdersOfMaker73(modelNumber);
  return {};
}
