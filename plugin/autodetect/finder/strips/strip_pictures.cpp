#include "autodetect/finder/strips/strip_pictures.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "autodetect/finder/side_probes.h"
#include "autodetect/finder/strips/perforated_strip.h"
#include "imaging/numbers/ranking.h"
#include "imaging/parallel_rows.h"

namespace {

/// A strip is searched as a straightened copy with so many samples to the millimetre.
constexpr int samplesPerMm = 8;
constexpr int samplesOf(double millimetres) {
  return int(millimetres * samplesPerMm + 0.5);
}

/// The copy reaches so far beyond the outer holes, and from the strip's middle to either side.
constexpr int copyOverhang = samplesOf(8), halfWidth = samplesOf(13.5);
/// An edge is the difference between the samples so far to both its sides.
constexpr int edgeReach = samplesOf(0.25);
/// A camera doesn't wind evenly: a picture may lie so far from its place.
constexpr int windingSlack = samplesOf(1.5), lengthSlack = samplesOf(0.4);
constexpr double shortestWinding = 37.2, longestWinding = 38.8;
constexpr int lowestHeight = samplesOf(23), highestHeight = samplesOf(24.9), offMiddle = samplesOf(0.9);

struct FilmFormat {
  int perWinding;  ///< So many pictures stand beside eight holes.
  int shortest, longest;
};
constexpr FilmFormat wholeFrames{1, samplesOf(35), samplesOf(37.4)};
constexpr FilmFormat halfFrames{2, samplesOf(16.5), samplesOf(18.5)};
/// Half frames have twice as many ends. They are believed when most of those show.
constexpr double gainOfHalves = 1.5, leastGainOfHalves = 0.5;

/// So much of a picture's length must show; less will do where no picture shows so much.
constexpr std::array leastVisibleLengths{0.88, 0.7};
constexpr double leastVisibleHeight = 0.6;
/// A frame whose levels differ less than this is blank or fogged.
constexpr double faintestPicture = 5;

/// The straightened copy, and the level of the film's base along it.
class FlatStrip {
 public:
  FlatStrip(const PerforatedStrip& strip, const Bitmap& bitmap)
      : length(samplesOf(strip.length()) + 2 * copyOverhang),
        strip_(strip),
        levels_(std::size_t(length) * (2 * halfWidth + 1)) {
    parallelRows(length, [&](int x) {
      const DoublePoint middle = toPixels(x, 0), down = toPixels(x, 1) - middle;
      for (int y = -halfWidth; y <= halfWidth; ++y)
        levels_[indexOf(x, y)] = lightnessBetweenPixels(bitmap, middle + y * down).value_or(unseen);
    });
    measureBase();
  }

  DoublePoint toPixels(double x, double y) const {
    return strip_.toPixels((x - copyOverhang) / samplesPerMm, y / samplesPerMm);
  }
  /// It is negative beyond the copy and the bitmap.
  float at(int x, int y) const {
    return x < 0 || x >= length || std::abs(y) > halfWidth ? unseen : levels_[indexOf(x, y)];
  }

  /// The film goes on for less than a pitch behind its last hole, and a holder may cover it before that.
  bool showsFilm(int x) const {
    constexpr int filmStart = copyOverhang - samplesOf(PerforatedStrip::pitch);
    return x >= filmStart && x < length - filmStart && at(x, 0) >= 0 &&
           std::max(at(x, -halfWidth), at(x, halfWidth)) > base_[x] / 2;
  }

  /// Tells how clearly the base at one sample gives way to a picture at another, up to 1. Faint edges count
  /// nearly as much as strong ones, since a picture's side differs from others by its length.
  double edgeBetween(int x, float outer, float inner) const {
    if (outer < 0 || inner < 0) return 0;
    const double base = base_[std::clamp(x, 0, length - 1)];
    const double fall = isNegative_ ? outer - inner : inner - outer;
    const double offBase = (outer - base) / (0.22 * base + 8), square = offBase * offBase;
    return fall / (std::abs(fall) + 0.04 * base + 2) / (1 + square * square);
  }

  const int length;

 private:
  static constexpr float unseen = -1;
  std::size_t indexOf(int x, int y) const { return std::size_t(x) * (2 * halfWidth + 1) + (y + halfWidth); }

  /// The base shows between the holes, where nothing is printed on it.
  void measureBase() {
    constexpr int pitch = samplesOf(PerforatedStrip::pitch), holesAround = 3;
    const int holes = int(strip_.upper.size());
    std::vector<double> pictures;
    for (int x = 0; x < length; ++x) {
      std::vector<double> near;
      const int nearest = std::clamp((x - copyOverhang) / pitch, 0, holes - 2);
      for (int hole = std::max(nearest - holesAround, 0); hole <= std::min(nearest + holesAround, holes - 2);
           ++hole) {
        for (const int y : {-halfWidth, halfWidth}) {
          if (const float level = at(copyOverhang + hole * pitch + pitch / 2, y); level >= 0)
            near.push_back(level);
        }
      }
      base_.push_back(median(near));
      if (at(x, 0) >= 0) pictures.push_back(at(x, 0) - base_.back());
    }
    // Uneven light can make a thin negative seem clearer than its base, but a slide's base is black.
    constexpr double darkBase = 60;
    isNegative_ = median(pictures) < 0 || median(base_) > darkBase;
  }

  const PerforatedStrip& strip_;
  std::vector<float> levels_;
  std::vector<double> base_;
  bool isNegative_ = true;
};

/// Tells for every place how clearly a picture begins there, and how clearly one ends.
struct PictureEnds {
  int origin = 0;  ///< The index of the place 0.
  std::vector<double> begins{}, ends{};

  double of(int begin, int end) const { return valueAt(begins, begin) + valueAt(ends, end); }

 private:
  double valueAt(const std::vector<double>& values, int place) const {
    return place + origin < 0 || place + origin >= std::ssize(values) ? 0 : values[place + origin];
  }
};

PictureEnds endsAlong(const FlatStrip& strip) {
  constexpr int reach = lowestHeight / 2 - offMiddle;
  PictureEnds found{0, std::vector<double>(strip.length), std::vector<double>(strip.length)};
  parallelRows(strip.length, [&](int x) {
    for (int y = -reach; y < reach; ++y) {
      const float before = strip.at(x - edgeReach, y), behind = strip.at(x + edgeReach, y);
      found.begins[x] += strip.edgeBetween(x, before, behind) / (2 * reach);
      found.ends[x] += strip.edgeBetween(x, behind, before) / (2 * reach);
    }
  });
  return found;
}

PictureEnds endsAcross(const FlatStrip& strip, int first, int last) {
  PictureEnds found{halfWidth, std::vector<double>(2 * halfWidth), std::vector<double>(2 * halfWidth)};
  for (int x = first; x < last; ++x) {
    for (int y = lowestHeight / 2 - offMiddle; y < halfWidth; ++y) {
      found.begins[halfWidth - y] +=
          strip.edgeBetween(x, strip.at(x, -y - edgeReach), strip.at(x, -y + edgeReach)) / (last - first);
      found.ends[halfWidth + y] +=
          strip.edgeBetween(x, strip.at(x, y + edgeReach), strip.at(x, y - edgeReach)) / (last - first);
    }
  }
  return found;
}

struct Stretch {
  int first = 0, last = 0;
  double clearness = -std::numeric_limits<double>::infinity();
};

/// Gives the clearest stretch near an expected one. Where no edge shows, that is the expected one.
Stretch clearestNear(const PictureEnds& ends, int middle, int slack, int size, int sizeSlack) {
  constexpr double costPerSample = 0.004;
  Stretch best;
  for (int tried = size - sizeSlack; tried <= size + sizeSlack; ++tried) {
    for (int shift = -slack; shift <= slack; ++shift) {
      const int first = middle + shift - tried / 2;
      const double clearness =
          ends.of(first, first + tried) - costPerSample * (std::abs(shift) + 2 * std::abs(tried - size));
      if (clearness > best.clearness) best = {first, first + tried, clearness};
    }
  }
  return best;
}

/// Pictures of one length at one pitch.
struct Winding {
  int size = 0;
  double firstMiddle = 0, pitch = 1, clearness = -std::numeric_limits<double>::infinity();
};

Winding clearestWinding(const PictureEnds& ends, int length, const FilmFormat& format) {
  Winding best;
  // Pictures that are cut off count with the one end that shows.
  const int before = format.longest / 2;
  std::vector<double> clearnessAt(length + 2 * before);
  for (int size = format.shortest; size <= format.longest; ++size) {
    for (int x = 0; x < std::ssize(clearnessAt); ++x)
      clearnessAt[x] = clearestNear(ends, x - before, windingSlack, size, 0).clearness;
    for (double winding = shortestWinding; winding < longestWinding; winding += 0.1) {
      const double pitch = winding * samplesPerMm / format.perWinding;
      for (int first = 0; first < pitch && size < pitch; ++first) {
        double sum = 0;
        for (double x = first; x < double(clearnessAt.size()); x += pitch) sum += clearnessAt[int(x)];
        if (sum > best.clearness) best = {size, double(first - before), pitch, sum};
      }
    }
  }
  return best;
}

/// Cuts a stretch to the part of it that can be seen.
template <class IsSeen>
Stretch seenPart(Stretch stretch, IsSeen isSeen) {
  while (stretch.first < stretch.last && !isSeen(stretch.first)) ++stretch.first;
  while (stretch.first < stretch.last && !isSeen(stretch.last)) --stretch.last;
  return stretch;
}

/// Looks at squares of a millimetre, so that grain doesn't count, and only at steps between neighbours, so
/// that uneven light doesn't.
bool showsSomething(const FlatStrip& strip, const Stretch& along, const Stretch& across) {
  constexpr int side = samplesPerMm, margin = 2 * side;
  const auto meanAt = [&](int left, int top) {
    double sum = 0;
    for (int i = 0; i < side * side; ++i) sum += strip.at(left + i / side, top + i % side);
    return sum / (side * side);
  };
  std::vector<double> steps;
  for (int x = along.first + margin; x + 3 * side < along.last - margin; x += side) {
    for (int y = across.first + margin; y + 3 * side < across.last - margin; y += side) {
      const double here = meanAt(x, y);
      steps.push_back(
          std::max(std::abs(meanAt(x + 2 * side, y) - here), std::abs(meanAt(x, y + 2 * side) - here)));
    }
  }
  return kthSmallestDouble(steps, int(0.98 * double(steps.size()))) >= faintestPicture;
}

std::optional<TurnedBox> pictureAt(const FlatStrip& strip, const Stretch& whole, double leastVisibleLength) {
  const int middle = (whole.first + whole.last) / 2;
  const Stretch height = clearestNear(endsAcross(strip, whole.first, whole.last), 0, offMiddle,
                                      (lowestHeight + highestHeight) / 2, (highestHeight - lowestHeight) / 2);
  const Stretch along = seenPart(whole, [&](int x) { return strip.showsFilm(x); });
  const Stretch across = seenPart(height, [&](int y) { return strip.at(middle, y) >= 0; });
  if (along.last - along.first < leastVisibleLength * (whole.last - whole.first) ||
      across.last - across.first < leastVisibleHeight * (height.last - height.first) ||
      !showsSomething(strip, along, across))
    return std::nullopt;

  const DoublePoint left = strip.toPixels(along.first, 0), right = strip.toPixels(along.last, 0);
  const std::array sides{left, right, strip.toPixels(middle, across.first),
                         strip.toPixels(middle, across.last)};
  return boxAround(sides, std::atan2(right.y - left.y, right.x - left.x)).levelled();
}

void addPicturesOf(const FlatStrip& strip, double leastVisibleLength, std::vector<TurnedBox>& pictures) {
  const PictureEnds ends = endsAlong(strip);
  const Winding whole = clearestWinding(ends, strip.length, wholeFrames);
  const Winding halves = clearestWinding(ends, strip.length, halfFrames);
  const Winding& winding =
      halves.clearness > gainOfHalves * whole.clearness + leastGainOfHalves ? halves : whole;
  for (double middle = winding.firstMiddle; middle < strip.length; middle += winding.pitch) {
    const Stretch stretch = clearestNear(ends, int(middle), windingSlack, winding.size, lengthSlack);
    const auto picture = pictureAt(strip, stretch, leastVisibleLength);
    const auto holdsIt = [&](const TurnedBox& other) { return other.contains(picture->centre()); };
    if (picture && std::ranges::none_of(pictures, holdsIt)) pictures.push_back(*picture);
  }
}

}  // namespace

std::vector<TurnedBox> findPicturesOnStrips(const Bitmap& bitmap) {
  const std::vector<PerforatedStrip> strips = findPerforatedStrips(bitmap);
  std::vector<TurnedBox> pictures;
  for (const double leastVisibleLength : leastVisibleLengths) {
    for (const PerforatedStrip& strip : strips)
      addPicturesOf(FlatStrip(strip, bitmap), leastVisibleLength, pictures);
    if (!pictures.empty()) break;
  }
  for (TurnedBox& picture : pictures) {
    // Where the bitmap is finer than the copy, it tells the sides more exactly.
    const double pixelsPerSample = std::max(picture.width(), picture.height()) / wholeFrames.longest;
    const double reach = edgeReach * pixelsPerSample + 1;
    if (pixelsPerSample > 1.5)
      picture = refineSides(bitmap, picture, {.outside = reach, .inside = reach, .smallestShare = 0.5}).box;
  }
  return pictures;
}
