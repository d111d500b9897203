#include "autodetect/finder/prints/print_search.h"

#include <algorithm>
#include <numbers>
#include <optional>

#include "autodetect/finder/background.h"
#include "autodetect/finder/side_probes.h"
#include "imaging/parallel_rows.h"

namespace {

/// The search works on a copy whose longer side has so many pixels at most.
constexpr double searchedSide = 900;
/// A side must have an unbroken edge of this share of the shortest side.
constexpr double shortestEdgeShare = 0.4;

/// Colours are compared as means of stretches along the sides, so that a page's pattern counts as one colour.
constexpr int stretchesPerSide = 5, probesPerStretch = 12, cellsPerSide = 6;
constexpr float likeColor = 13;
/// Bands along a side are looked at between these depths in pixels: the narrow one fits into a white border,
/// and the wide one evens out stripes.
constexpr std::array<DoublePoint, 2> bandDepths{{{2.5, 3.5}, {4, 24}}};
/// A clear rectangle lies on a ground when so much of its outer band has one colour.
constexpr double evenShareOfBand = 0.75, leastClearnessOnGround = 0.55;
/// A rectangle only carries such a one when so much of its own inner band has a ground's colour.
constexpr double groundShareOfBand = 0.5;
constexpr double leastCarriedShare = 0.03, mostCarriedShare = 0.97;
/// A rectangle of which so much has the colour of a ground is a bare place on it.
constexpr double bareShare = 0.8, groundShareOfCells = 0.5;
constexpr double doubtlessClearness = 0.85;

/// With an exponent below 1, two prints are worth more than the one rectangle around them.
constexpr double worthOfArea = 0.85;
/// Longer shapes are rare among prints, and common among the parts that a horizon cuts a picture into.
constexpr double longestUsualShape = 1.9, worthOfLongShape = 0.6;
constexpr double worthWithGroundInside = 0.87;
constexpr double mostOverlap = 0.16;
/// A rectangle is split only into parts that are nearly as clear as itself and fill most of it.
constexpr double clearnessOfPart = 0.85, largestPart = 0.85, partWithin = 0.75, leastPartShare = 0.6;
/// A rectangle reaches beyond an area that stands out only when it is so clear, as around a white sky.
constexpr double clearBeyondArea = 0.75;
/// An outline that is so clear has no step where two prints would meet.
constexpr double flushClearness = 0.92, flushWithin = 2, likeFormat = 1.1;
/// Of what no print covers, so much must have a few colours. Otherwise the scan is one photograph.
constexpr double calmShareOfRest = 0.6;

using MeanColors = std::vector<ProbedColor>;

/// Adds the means of `count` stretches of a line. The probes of each spread over `spread` beside the line.
void addStretches(const Bitmap& scan, DoublePoint from, DoublePoint to, int count, MeanColors& colors,
                  DoublePoint spread = {}) {
  for (int stretch = 0; stretch < count; ++stretch) {
    ProbedColor sum{};
    int probe = 0;
    for (; probe < probesPerStretch; ++probe) {
      const double along = (stretch + (probe + 0.5) / probesPerStretch) / count;
      const double beside = double(probe * 5 % probesPerStretch) / probesPerStretch;
      const auto [x, y] = from + along * (to - from) + beside * spread;
      if (x < 0 || y < 0 || x >= scan.width() || y >= scan.height()) break;
      const std::uint8_t* pixel = scan.data() + int(y) * scan.rowBytes() + int(x) * scan.bytesPerPixel();
      for (int channel = 0; channel < 3; ++channel) sum[channel] += float(pixel[channel]) / probesPerStretch;
    }
    if (probe == probesPerStretch) colors.push_back(sum);
  }
}

/// The narrow band and the wide one.
using Bands = std::array<MeanColors, 2>;

/// `way` is 1 for the bands inside the box, and -1 for those outside it.
Bands bandsOf(const Bitmap& scan, const TurnedBox& box, double way) {
  Bands bands;
  for (std::size_t band = 0; band < bands.size(); ++band) {
    const auto [near, far] = bandDepths[band];
    const Quad corners = box.inset(way * near).corners();
    for (std::size_t side = 0; side < 4; ++side) {
      const DoublePoint from = corners[side], to = corners[(side + 1) % 4];
      const DoublePoint spread = way * (far - near) / vectorLength2(to - from) * crosswise(to - from);
      addStretches(scan, from, to, stretchesPerSide, bands[band], spread);
    }
  }
  return bands;
}

MeanColors colorsWithin(const Bitmap& scan, const TurnedBox& box) {
  const Quad corners = box.corners();
  MeanColors colors;
  for (int row = 0; row < cellsPerSide; ++row) {
    const DoublePoint down = (row + 0.5) / cellsPerSide * (corners[3] - corners[0]);
    addStretches(scan, corners[0] + down, corners[1] + down, cellsPerSide, colors);
  }
  return colors;
}

double shareLike(std::span<const ProbedColor> colors, const ProbedColor& wanted,
                 float tolerance = likeColor) {
  const auto like = std::ranges::count_if(
      colors, [&](const ProbedColor& color) { return colorDifference(color, wanted) <= tolerance; });
  return double(like) / double(std::max<std::size_t>(colors.size(), 1));
}

/// Gives the colour that most of them are like, when at least `share` of them are.
std::optional<ProbedColor> commonColor(const MeanColors& colors, double share, float tolerance = likeColor) {
  const auto most = std::ranges::max_element(
      colors, {}, [&](const ProbedColor& color) { return shareLike(colors, color, tolerance); });
  if (most == colors.end() || shareLike(colors, *most, tolerance) < share) return std::nullopt;
  return *most;
}

/// A candidate with all that the choice asks about it.
struct Rectangle {
  TurnedBox box;
  double clearness = 0;
  DoublePoint centre{}, axis{};
  Bands inside{};
  MeanColors cells{};
  std::optional<ProbedColor> liesOn{};
  double worth = 0;

  /// Gives the share of the other that lies in this one. For turned ones it is an estimate.
  double covers(const Rectangle& other) const {
    const DoublePoint apart = other.centre - centre;
    const double along = std::abs(dot(axis, other.axis)), across = std::abs(dot(crosswise(axis), other.axis));
    const auto shared = [](double distance, double own, double others) {
      return std::clamp((own + others) / 2 - std::abs(distance), 0.0, std::min(own, others)) / others;
    };
    const bool isUpright = along >= across;
    return shared(dot(apart, axis), box.width(), isUpright ? other.box.width() : other.box.height()) *
           shared(dot(apart, crosswise(axis)), box.height(),
                  isUpright ? other.box.height() : other.box.width());
  }
  bool overlaps(const Rectangle& other) const {
    return std::max(covers(other), other.covers(*this)) > mostOverlap;
  }
  bool holds(const Rectangle& other) const {
    return other.box.area() < mostCarriedShare * box.area() && covers(other) > mostCarriedShare;
  }
};
using Rectangles = std::vector<Rectangle>;

std::optional<ProbedColor> groundAround(const Bitmap& scan, const Rectangle& rectangle) {
  if (rectangle.clearness < leastClearnessOnGround) return std::nullopt;
  for (const MeanColors& band : bandsOf(scan, rectangle.box, -1)) {
    const auto ground =
        std::ssize(band) > 2 * stretchesPerSide ? commonColor(band, evenShareOfBand) : std::nullopt;
    if (ground && shareLike(rectangle.inside[0], *ground) < groundShareOfBand) return ground;
  }
  return std::nullopt;
}

Rectangles described(const Bitmap& scan, const std::vector<PrintCandidate>& candidates) {
  Rectangles all(candidates.size());
  parallelRows(int(all.size()), [&](int index) {
    const auto& [box, clearness] = candidates[index];
    all[index] = {box, clearness, box.centre(), box.axisX(), bandsOf(scan, box, 1), colorsWithin(scan, box)};
    all[index].liesOn = groundAround(scan, all[index]);
  });
  return all;
}

/// Lists the colours of lid, pages and borders.
MeanColors groundsOf(const Bitmap& scan, const Rectangles& all) {
  constexpr double lidShareOfRim = 0.5;
  MeanColors grounds;
  const auto add = [&](const std::optional<ProbedColor>& color) {
    if (color && shareLike(grounds, *color, likeColor / 3) == 0) grounds.push_back(*color);
  };
  const TurnedBox whole = TurnedBox::upright({0, 0, double(scan.width()), double(scan.height())});
  if (const auto lanes = backgroundOfLanes(scan))
    add(ProbedColor{float(lanes->color.red), float(lanes->color.green), float(lanes->color.blue)});
  for (const Rectangle& rectangle : all) {
    if (rectangle.box.area() > leastCarriedShare * whole.area() / 2) add(rectangle.liesOn);
  }
  // Dark prints that fill the scan would pass for a lid, were they asked first.
  if (const auto lid =
          commonColor(bandsOf(scan, whole, 1)[0], grounds.empty() ? lidShareOfRim : evenShareOfBand))
    add(lid);
  return grounds;
}

double shareOfGround(std::span<const ProbedColor> colors, const MeanColors& grounds) {
  const auto like =
      std::ranges::count_if(colors, [&](const ProbedColor& color) { return shareLike(grounds, color) > 0; });
  return double(like) / double(std::max<std::size_t>(colors.size(), 1));
}

bool isRimmedByGround(const Rectangle& rectangle, const MeanColors& grounds) {
  return std::ranges::any_of(rectangle.inside, [&](const MeanColors& band) {
    return shareOfGround(band, grounds) >= groundShareOfBand;
  });
}

/// Tells a page, a mount or a border, and a blank place on one.
bool isCarrier(const Rectangle& rectangle, const Rectangles& all, const MeanColors& grounds) {
  constexpr float darkPrint = 100;
  const auto blank = commonColor(rectangle.cells, bareShare, likeColor / 2);
  const auto liesOnIt = [&](const Rectangle& other) {
    return other.liesOn && other.box.area() >= leastCarriedShare * rectangle.box.area() &&
           rectangle.holds(other);
  };
  return (blank && (*blank)[1] > darkPrint) ||
         (isRimmedByGround(rectangle, grounds) && std::ranges::any_of(all, liesOnIt));
}

/// Tells a rectangle that the edges of several things form by chance.
bool isAccidental(const Rectangle& rectangle, const Rectangles& all, const MeanColors& grounds) {
  const double inCells = shareOfGround(rectangle.cells, grounds);
  // A dark print on a black page has the ground's colour too, but it has clear sides all round.
  if (rectangle.clearness < doubtlessClearness && inCells >= groundShareOfCells &&
      isRimmedByGround(rectangle, grounds))
    return true;
  return inCells >= bareShare || std::ranges::any_of(all, [&](const Rectangle& other) {
           const double share = other.box.area() / rectangle.box.area();
           return other.liesOn && share >= leastCarriedShare && share < largestPart &&
                  other.clearness > std::max(doubtlessClearness, rectangle.clearness + 0.1) &&
                  rectangle.covers(other) > mostOverlap;
         });
}

double worthOf(const Rectangle& rectangle, const MeanColors& grounds) {
  double worth = rectangle.clearness * std::pow(rectangle.box.area(), worthOfArea);
  if (elongation(rectangle.box) > longestUsualShape) worth *= worthOfLongShape;
  for (const MeanColors& band : rectangle.inside) {
    for (std::size_t first = 0; first + stretchesPerSide <= band.size(); first += stretchesPerSide) {
      if (shareOfGround(std::span(band).subspan(first, stretchesPerSide), grounds) > evenShareOfBand)
        worth *= worthWithGroundInside;
    }
  }
  return worth;
}

/// Takes the worthiest first, and then those that find room beside them.
std::vector<const Rectangle*> packed(std::vector<const Rectangle*> offered) {
  std::ranges::stable_sort(offered, std::greater(), &Rectangle::worth);
  std::vector<const Rectangle*> taken;
  for (const Rectangle* next : offered) {
    const auto isInTheWay = [&](const Rectangle* other) { return other->overlaps(*next); };
    if (std::ranges::none_of(taken, isInTheWay)) taken.push_back(next);
  }
  return taken;
}

bool haveOneFormat(const std::vector<const Rectangle*>& prints) {
  const auto [least, most] =
      std::ranges::minmax(prints, {}, [](const Rectangle* print) { return print->box.area(); });
  return most->box.area() <= likeFormat * least->box.area();
}

/// Tells whether smaller rectangles explain this one better, as two prints that touch do.
bool fallsApart(const Rectangle& whole, const std::vector<const Rectangle*>& smaller) {
  std::vector<const Rectangle*> within;
  std::ranges::copy_if(smaller, std::back_inserter(within), [&](const Rectangle* part) {
    return part->box.area() < largestPart * whole.box.area() && whole.covers(*part) > partWithin &&
           part->clearness > clearnessOfPart * whole.clearness;
  });
  const std::vector<const Rectangle*> parts = packed(within);
  if (parts.size() < 2) return false;
  // Prints that lie flush have one format. Otherwise the line between the parts belongs to a picture.
  if (whole.clearness > flushClearness && !haveOneFormat(parts)) return false;
  double worth = 0, area = 0;
  for (auto part = parts.begin(); part != parts.end(); ++part) {
    double share = whole.covers(**part);
    for (auto earlier = parts.begin(); earlier != part; ++earlier) share -= (*earlier)->covers(**part);
    worth += share * (*part)->worth;
    area += (*part)->box.area();
  }
  return worth > whole.worth && area > leastPartShare * whole.box.area();
}

std::vector<const Rectangle*> choosePrints(Rectangles& all, const MeanColors& grounds) {
  std::ranges::stable_sort(all, {}, [](const Rectangle& rectangle) { return rectangle.box.area(); });
  std::vector<const Rectangle*> single;
  for (Rectangle& rectangle : all) {
    rectangle.worth = worthOf(rectangle, grounds);
    if (!fallsApart(rectangle, single)) single.push_back(&rectangle);
  }
  return packed(single);
}

/// A straight line within a picture can pass for its side. Then picture is left over in the area around it.
bool goesOnBeyond(const Bitmap& scan, const Rectangle& chosen, const Rectangle& area,
                  const MeanColors& grounds) {
  constexpr int places = 40;
  constexpr double mostGround = 0.35;
  const TurnedBox taken = chosen.box.inset(-1.5);
  const Quad corners = area.box.inset(1.5).corners();
  MeanColors leftOver;
  for (int place = 0; place < places * places; ++place) {
    const DoublePoint point = corners[0] + place % places / (places - 1.0) * (corners[1] - corners[0]) +
                              place / places / (places - 1.0) * (corners[3] - corners[0]);
    if (!taken.contains(point)) addStretches(scan, point, point, 1, leftOver);
  }
  return std::ssize(leftOver) >= 1.5 * places && shareOfGround(leftOver, grounds) < mostGround;
}

/// Tells whether an area that stands out from the ground is a better frame than the prints chosen in its
/// place.
bool isBetterFrame(const Bitmap& scan, const Rectangle& area, const std::vector<const Rectangle*>& rivals,
                   const MeanColors& grounds) {
  if (elongation(area.box) > longestUsualShape) return false;
  if (rivals.empty()) return shareOfGround(area.cells, grounds) < bareShare;
  const auto spansIt = [&](const Rectangle* part) {
    return std::min(std::abs(part->box.width() - area.box.width()),
                    std::abs(part->box.height() - area.box.height())) < flushWithin;
  };
  if (rivals.size() > 1) return std::ranges::all_of(rivals, spansIt) && !haveOneFormat(rivals);
  const Rectangle& rival = *rivals.front();
  if (rival.holds(area)) return rival.clearness < clearBeyondArea;
  constexpr double mostSkewOfRival = 0.05;
  const double skew = std::remainder(rival.box.angle - area.box.angle, std::numbers::pi / 2);
  return std::abs(skew) < mostSkewOfRival &&
         goesOnBeyond(scan, rival, area, rival.liesOn ? MeanColors{*rival.liesOn} : grounds);
}

void takeIfBetter(const Bitmap& scan, const Rectangle& area, const MeanColors& grounds,
                  std::vector<const Rectangle*>& prints) {
  const auto isRival = [&](const Rectangle* print) { return area.overlaps(*print); };
  std::vector<const Rectangle*> rivals;
  std::ranges::copy_if(prints, std::back_inserter(rivals), isRival);
  if (!isBetterFrame(scan, area, rivals, grounds)) return;
  std::erase_if(prints, isRival);
  prints.push_back(&area);
}

bool isRestCalm(const Bitmap& scan, const std::vector<const Rectangle*>& prints) {
  constexpr int cells = 24, groundColors = 2;
  constexpr float tolerance = 1.5F * likeColor;
  MeanColors rest;
  const DoublePoint step{double(scan.width()) / cells, 0};
  for (int cell = 0; cell < cells * cells; ++cell) {
    const DoublePoint from{cell % cells * step.x, (cell / cells + 0.5) * scan.height() / cells};
    const auto touchesIt = [&](const Rectangle* print) {
      return print->box.contains(from) || print->box.contains(from + step);
    };
    if (std::ranges::none_of(prints, touchesIt)) addStretches(scan, from, from + step, 1, rest);
  }
  const double restless = (1 - calmShareOfRest) * double(rest.size());
  for (int round = 0; round < groundColors && !rest.empty(); ++round) {
    const ProbedColor ground = *commonColor(rest, 0, tolerance);
    std::erase_if(rest,
                  [&](const ProbedColor& color) { return colorDifference(color, ground) <= tolerance; });
  }
  return double(rest.size()) <= std::max(restless, 0.05 * cells * cells);
}

}  // namespace

std::vector<TurnedBox> findPrints(const Bitmap& scan, double shortestSide,
                                  std::vector<PrintCandidate> known) {
  const double scale = std::min(searchedSide / std::max(scan.width(), scan.height()), 1.0);
  Bitmap small(int(std::lround(scale * scan.width())), int(std::lround(scale * scan.height())),
               scan.bitsPerPixel());
  if (small.isEmpty()) return {};
  stretchDibIntoDib(scan, scan.bounds(), small, small.bounds());

  std::vector<PrintCandidate> candidates = rectanglesOfEdges(
      findStraightEdges(small, shortestEdgeShare * scale * shortestSide), scale * shortestSide);
  const std::size_t byEdges = candidates.size();
  for (const auto& [box, clearness] : known) {
    if (elongation(box) <= longestPrintShape) candidates.push_back({box.scaled(scale), clearness});
  }
  const Rectangles all = described(small, candidates);
  const MeanColors grounds = groundsOf(small, all);
  Rectangles pictures;
  std::ranges::copy_if(all, std::back_inserter(pictures), [&](const Rectangle& rectangle) {
    return !isCarrier(rectangle, all, grounds) && !isAccidental(rectangle, all, grounds);
  });

  std::vector<const Rectangle*> chosen = choosePrints(pictures, grounds);
  for (const Rectangle& area : std::span(all).subspan(byEdges)) {
    if (!isCarrier(area, all, grounds)) takeIfBetter(small, area, grounds, chosen);
  }
  if (!isRestCalm(small, chosen)) return {};
  std::vector<TurnedBox> prints;
  const SideProbing probing{.outside = 2 / scale, .inside = 4.5 / scale, .passesShadows = true};
  for (const Rectangle* print : chosen)
    prints.push_back(refineSides(scan, print->box.scaled(1 / scale), probing).box);
  return prints;
}
