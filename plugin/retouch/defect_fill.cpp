/*
 * Closes defects by giving each marked pixel a weighted mean of the known pixels around it. A
 * status image, shared by all steps, says which pixels may serve as sources. First come the pixels
 * that have known neighbours from the start, sorted by how many; then up to `innerPasses` rings,
 * each made of the waiting pixels next to those just filled. A group becomes known only when all
 * of it is done, so it can be filled in parallel and the result doesn't depend on the threads.
 */
#include "retouch/defect_fill.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "imaging/parallel_rows.h"

namespace {

// `waiting` and `queued` pixels are both still to be filled; `queued` only keeps one from entering
// a ring twice. `excluded` ones are neither filled nor used as a source.
enum class Status : std::uint8_t { known, waiting, queued, excluded };
using Pixels = std::vector<Point>;

template <class Sample>
class DefectFill {
 public:
  DefectFill(ImageView<Sample> image, DefectMapView map, const FillRule& rule)
      : image_(image), map_(map), rule_(rule), status_(map.rows, map.width, 1) {
    parallelRows(map.rows, [&](int y) {
      std::ranges::transform(map.row(y), status_.view().row(y).begin(), [](DefectCode code) {
        return isToFill(code)                 ? Status::waiting
               : code == DefectCode::excluded ? Status::excluded
                                              : Status::known;
      });
    });
  }

  void run(const Progress& progress) {
    const std::vector<Pixels> rims = rimsByKnownNeighbours();
    // The lists follow the counts made before any filling, but each fill also uses the pixels
    // known by then. The centre never counts itself, so radius 2 gives at most 24 of 25.
    for (int known = rule_.windowPixels() - 1; known > 0; --known) {
      progress.throwIfCancelled();
      fillTogether(rims[known], 0);
    }
    Pixels ring;
    // What still waits now had no known neighbour at the start. The ring stays empty where defects
    // are narrow.
    for (const Pixels& rim : rims) queueWaitingNeighbours(rim, ring);
    for (int pass = 0; pass < rule_.innerPasses && !ring.empty(); ++pass) {
      progress.throwIfCancelled();
      // The limit is given for 8 bits and scaled to the sample: 20 stays 20 for one byte and
      // becomes 5120 for two.
      fillTogether(ring, rule_.blendLimit << (8 * (sizeof(Sample) - 1)));
      queueWaitingNeighbours(std::exchange(ring, {}), ring);
    }
  }

 private:
  template <class Use>
  void forEachToFill(int y, Use use) {
    for (const DefectCode code : {DefectCode::defect, DefectCode::whitened})
      forEachCode(map_.row(y), code, use);
  }

  template <class Use>
  void forWindow(Point centre, Use use) {
    // A square of one pixel grown by the radius and cut at the map's edges: with radius 2, the
    // corner pixel has a window of 3 by 3.
    const Rect window =
        clipRectTo(insetRect({centre.x, centre.y, centre.x + 1, centre.y + 1}, -rule_.radius, -rule_.radius),
                   {0, 0, map_.width, map_.rows});
    for (int y = window.top; y < window.bottom; ++y) {
      Status* row = status_.view().row(y).data();
      for (int x = window.left; x < window.right; ++x) use(Point{x, y}, row[x]);
    }
  }

  /// A list for each number of known neighbours; that for none stays empty.
  std::vector<Pixels> rimsByKnownNeighbours() {
    Image<std::uint8_t> counts(map_.rows, map_.width, 1);
    parallelRows(map_.rows, [&](int y) {
      forEachToFill(y, [&](int x) {
        int count = 0;
        forWindow({x, y}, [&](Point, Status status) { count += status == Status::known; });
        counts.view().row(y)[x] = std::uint8_t(count);
      });
    });
    std::vector<Pixels> rims(rule_.windowPixels());
    // Not parallel like the counting, because all rows append to the same lists.
    for (int y = 0; y < map_.rows; ++y) {
      forEachToFill(y, [&](int x) {
        if (const int count = counts.view().row(y)[x]) rims[count].push_back({x, y});
      });
    }
    return rims;
  }

  void queueWaitingNeighbours(const Pixels& filled, Pixels& queue) {
    for (const Point pixel : filled) {
      forWindow(pixel, [&](Point neighbour, Status& status) {
        if (status != Status::waiting) return;
        status = Status::queued;
        queue.push_back(neighbour);
      });
    }
  }

  /// None of the pixels serves another, so their order doesn't matter.
  void fillTogether(const Pixels& pixels, int blendLimit) {
    parallelRowGroups(int(pixels.size()), 256, [&](int first, int end) {
      for (int i = first; i < end; ++i) fillPixel(pixels[i], blendLimit);
    });
    // Must wait until the whole group is filled; otherwise threads could read pixels that others
    // are writing.
    for (const Point pixel : pixels) status_.view().row(pixel.y)[pixel.x] = Status::known;
  }

  void fillPixel(Point pixel, int blendLimit) {
    // A limit of 0 makes the share 1 below, so that the white is replaced completely.
    if (rule_.isDirtWhite && isWhite<Sample>(image_, pixel.y, pixel.x)) blendLimit = 0;
    const std::array<int, 3> mean = meanOfKnownNeighbours(pixel);
    const bool isWhitened = map_.row(pixel.y)[pixel.x] == DefectCode::whitened;
    double difference = 0;
    for (int c = 0; c < image_.channels; ++c) difference += mean[c] - sampleAt(pixel, c);
    // Differences of opposite sign cancel out across the channels, and the 1 keeps the share above
    // 0. With a limit of 20, differences of 6, 9 and 12 give 27 / 3 + 1 = 10, so half of each is
    // made up: 100 with a mean of 106 becomes 103.
    const int distance = int(std::abs(difference) / image_.channels + 1);
    const double share = distance < blendLimit ? double(distance) / blendLimit : 1;
    for (int c = 0; c < image_.channels; ++c) {
      Sample& sample = sampleAt(pixel, c);
      sample =
          isWhitened ? Sample(std::max<int>(sample, mean[c])) : Sample(sample + (mean[c] - sample) * share);
    }
  }

  /// From the outer ring inwards the weights are 1, 4, 9.
  std::array<int, 3> meanOfKnownNeighbours(Point pixel) {
    std::array<int, 3> sums{};
    int weights = 0;
    forWindow(pixel, [&](Point neighbour, Status status) {
      if (status != Status::known) return;
      const int nearness =
          rule_.radius + 1 - std::max(std::abs(neighbour.x - pixel.x), std::abs(neighbour.y - pixel.y));
      weights += nearness * nearness;
      for (int c = 0; c < image_.channels; ++c) sums[c] += nearness * nearness * sampleAt(neighbour, c);
    });
    // Never a division by zero: a pixel gets here only with a known neighbour, either counted at
    // the start or filled in the group before.
    for (int& sum : sums) sum /= weights;
    return sums;
  }

  Sample& sampleAt(Point pixel, int channel) const { return image_.plane(pixel.y, channel)[pixel.x]; }

  ImageView<Sample> image_;
  DefectMapView map_;
  FillRule rule_;
  Image<Status> status_;
};

}  // namespace

template <class Sample>
void fillDefects(ImageView<Sample> image, DefectMapView map, const FillRule& rule, const Progress& progress) {
  DefectFill(image, map, rule).run(progress);
}

// The template's body is seen only in this source, so these are the sample types that callers can
// link with.
template void fillDefects(ImageView<std::uint8_t>, DefectMapView, const FillRule&, const Progress&);
template void fillDefects(ImageView<std::uint16_t>, DefectMapView, const FillRule&, const Progress&);
