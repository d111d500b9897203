#include "autodetect/finder/line_finder.h"

#include <algorithm>

#include "autodetect/finder/edge_lines.h"
#include "autodetect/finder/film_strip.h"
#include "autodetect/finder/frame_quads.h"
#include "autodetect/finder/side_probes.h"
#include "imaging/parallel_rows.h"
#include "platform/lengths.h"

namespace {

/// Finer previews are reduced to about this, where edges are sharp and grain is gone.
constexpr double workingPixelsPerInch = 100;
constexpr int turnsEitherWay = 20;
constexpr double turnStep = degreesToRadians(0.25);
constexpr double sizeTolerance = 0.06, smallestSideMm = 15;
constexpr std::size_t linesPerSide = 32, linesPerSideOfAnySize = 12, candidatesPerTurn = 64;
constexpr double lowestScore = 0.5;
/// Scores closer than this are as good as each other.
constexpr double scoreMargin = 0.1;
/// Pixels of the plane. A strip may be cut off less than a millimetre from its picture.
constexpr double probedOutside = 1.5, probedInside = 2.5;

/// Its places are pixels of the plane.
struct Candidate {
  TurnedBox box;
  double score = 0;  ///< the share of its outline that lies on edges
  double rank = 0;
};

struct LinePair {
  const EdgeLine *first, *second;
  double distance;
};

bool isAbout(double length, double expected) {
  return std::abs(length - expected) <= sizeTolerance * expected;
}

bool is35mmStrip(const FrameSearchParams& params) {
  if (!params.filmStrip || params.sizes.size() != 1) return false;
  const auto [width, height] = params.sizes.front();
  return width >= 34 && width <= 36 && height >= 22 && height <= 24;
}

/// The rectangles that the lines of a plane form.
class RectangleSearch {
 public:
  RectangleSearch(const LightnessPlane& plane, double pixelsPerMm, const FrameSearchParams& params)
      : level_(plane, params.isOnClearBase),
        upright_(plane.transposed(), params.isOnClearBase),
        centre_{plane.width / 2.0, plane.height / 2.0},
        pixelsPerMm_(pixelsPerMm),
        sizes_(params.sizes) {}

  /// The best first.
  std::vector<Candidate> candidates() const {
    std::vector<std::vector<Candidate>> byTurn(2 * turnsEitherWay + 1);
    parallelRows(int(byTurn.size()),
                 [&](int i) { byTurn[i] = candidatesAt((i - turnsEitherWay) * turnStep); });
    std::vector<Candidate> all;
    for (const auto& some : byTurn) all.insert(all.end(), some.begin(), some.end());
    std::ranges::stable_sort(all, std::greater(), &Candidate::rank);
    return all;
  }

 private:
  bool isExpectedSide(double length) const {
    if (sizes_.empty()) return length >= smallestSideMm * pixelsPerMm_;
    return std::ranges::any_of(sizes_, [&](PictureSize size) {
      return isAbout(length / pixelsPerMm_, size.width) || isAbout(length / pixelsPerMm_, size.height);
    });
  }

  /// What a size adds to the score in the ranking; nothing when it isn't expected. Of two rectangles that
  /// are about as good, a smaller format ends at a horizon within the picture, and a less exact one at the
  /// film's edge.
  std::optional<double> bonusOfSize(double width, double height) const {
    const auto [shorter, longer] = std::minmax({width / pixelsPerMm_, height / pixelsPerMm_});
    if (sizes_.empty()) return scoreMargin * std::log2(shorter * longer);
    std::optional<double> best;
    for (const PictureSize size : sizes_) {
      const auto [a, b] = std::minmax(size.width, size.height);
      if (!isAbout(shorter, a) || !isAbout(longer, b)) continue;
      const double bonus =
          scoreMargin * std::log2(a * b) - std::abs(shorter / a - 1) - std::abs(longer / b - 1);
      best = std::max(best.value_or(bonus), bonus);
    }
    return best;
  }

  std::vector<LinePair> pairsOf(const std::vector<EdgeLine>& firsts,
                                const std::vector<EdgeLine>& seconds) const {
    std::vector<LinePair> pairs;
    for (const EdgeLine& first : firsts) {
      for (const EdgeLine& second : seconds) {
        const double distance = second.offset - first.offset;
        if (isExpectedSide(distance)) pairs.push_back({&first, &second, distance});
      }
    }
    return pairs;
  }

  /// Measures both lines of `pair`, between those of `ends`.
  static double lengthOnEdges(const LinePair& pair, const LinePair& ends, double slope) {
    double length = 0;
    for (const EdgeLine* line : {pair.first, pair.second})
      length += line->lengthOnEdges(ends.first->offset - slope * line->offset,
                                    ends.second->offset - slope * line->offset);
    return length;
  }

  std::vector<Candidate> candidatesAt(double angle) const {
    const double slope = std::tan(angle), cosine = std::cos(angle);
    const std::size_t count = sizes_.empty() ? linesPerSideOfAnySize : linesPerSide;
    const auto tops = level_.strongest(EdgeLines::upper, slope, count),
               bottoms = level_.strongest(EdgeLines::lower, slope, count);
    const auto lefts = upright_.strongest(EdgeLines::upper, -slope, count),
               rights = upright_.strongest(EdgeLines::lower, -slope, count);
    const std::vector<LinePair> uprightPairs = pairsOf(lefts, rights);

    std::vector<Candidate> found;
    for (const LinePair& y : pairsOf(tops, bottoms)) {
      for (const LinePair& x : uprightPairs) {
        const double outline = 2 * (x.distance + y.distance);
        const double score = (lengthOnEdges(y, x, slope) + lengthOnEdges(x, y, -slope)) / outline;
        const auto bonus = score > lowestScore ? bonusOfSize(x.distance, y.distance) : std::nullopt;
        if (!bonus) continue;
        const TurnedBox box{centre_,
                            angle,
                            {x.first->offset * cosine, y.first->offset * cosine, x.second->offset * cosine,
                             y.second->offset * cosine}};
        found.push_back({box, score, score + *bonus});
      }
    }
    std::ranges::stable_sort(found, std::greater(), &Candidate::rank);
    found.resize(std::min(found.size(), candidatesPerTurn));
    return found;
  }

  EdgeLines level_, upright_;
  DoublePoint centre_;
  double pixelsPerMm_;
  std::vector<PictureSize> sizes_;
};

/// Two pictures with their gap may be as large as one of another format.
bool spansTwoPictures(const Candidate& outer, const std::vector<Candidate>& all) {
  const TurnedBox around = outer.box.inset(-2);
  std::vector<const Candidate*> inner;
  for (const Candidate& other : all) {
    if (other.score < outer.score - scoreMargin || other.box.angle != outer.box.angle) continue;
    if (!std::ranges::all_of(other.box.corners(),
                             [&](DoublePoint corner) { return around.contains(corner); }))
      continue;
    const auto isApart = [&](const Candidate* third) {
      return !boxesOverlap(other.box.inset(-2), third->box);
    };
    if (std::ranges::any_of(inner, isApart)) return true;
    inner.push_back(&other);
  }
  return false;
}

std::vector<TurnedBox> bestApart(const std::vector<Candidate>& candidates, bool onlyOne) {
  std::vector<TurnedBox> boxes;
  for (const Candidate& candidate : candidates) {
    const TurnedBox core = candidate.box.inset(1);
    if (std::ranges::any_of(boxes, [&](const TurnedBox& taken) { return boxesOverlap(taken, core); }))
      continue;
    if (spansTwoPictures(candidate, candidates)) continue;
    boxes.push_back(candidate.box);
    if (onlyOne) break;
  }
  return boxes;
}

}  // namespace

CblHoughLineFinder::CblHoughLineFinder(const Bitmap& preview, double pixelsPerInch)
    : preview_(preview), pixelsPerInch_(pixelsPerInch) {}

std::vector<Quad> CblHoughLineFinder::findFrames(const Rect& region, const FrameSearchParams& params,
                                                 bool oneFrame) const {
  const Rect pixels = clipRectTo(region, preview_.bounds());
  const int shorterSide = std::min(rectWidth(pixels), rectHeight(pixels));
  if (!preview_.hasColor() || !(pixelsPerInch_ > 0) || shorterSide <= 0) return {};
  const int factor = int(std::clamp<double>(pixelsPerInch_ / workingPixelsPerInch, 1, shorterSide));
  const double pixelsPerMm = pixelsPerInch_ / millimetresPerInch / factor;
  const LightnessPlane plane = LightnessPlane::of(preview_, pixels, factor);
  const std::vector<TurnedBox> boxes =
      oneFrame && is35mmStrip(params)
          ? followFilmStrip(plane, pixelsPerMm)
          : bestApart(RectangleSearch(plane, pixelsPerMm, params).candidates(), oneFrame);

  const SideProbing probing{.outside = probedOutside * factor, .inside = probedInside * factor};
  std::vector<Quad> quads;
  for (TurnedBox box : boxes) {
    box.origin = factor * box.origin + DoublePoint{double(pixels.left), double(pixels.top)};
    for (double& side : box.sides) side *= factor;
    // The probes of a faint picture meet only what lies next to it.
    const RefinedBox refined = refineSides(preview_, box, probing);
    quads.push_back((refined.support > lowestScore ? refined.box : box).corners());
  }
  return orderedByRows(std::move(quads));
}
