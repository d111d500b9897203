/*
 * Paints the strokes of a record into rows that arrive as a stream. First the strokes become pixel
 * dabs, and those that can't affect the rows are dropped. Then the pixels that the dabs read or
 * write are copied to memory, while the rows themselves go to a scratch picture. The dabs are
 * blended in memory in their order, and the returned rows are the scratch picture with the painted
 * pixels put back as they pass.
 */
#include "retouch/clone/clone_replay.h"

#include <algorithm>
#include <ranges>

#include "imaging/geometry/region.h"
#include "imaging/scratch_picture.h"
#include "platform/string_table.h"
#include "retouch/clone/clone_dab.h"

namespace {

// The dabs stand in painting order and share one brush size and tip, so one mask serves them all.
struct PlacedStroke {
  Point brushSize;
  BrushTip tip;
  std::vector<CloneDab> dabs = {};
};

/// Strokes paint and copy only within their frame. An edge that rounding has put beside that of the rows is
/// the same edge.
Rect allowedArea(Rect frame, const CloneCanvas& canvas) {
  constexpr int rounding = 2;
  for (const auto edge : {&Rect::left, &Rect::top, &Rect::right, &Rect::bottom}) {
    if (std::abs(frame.*edge - canvas.rows.*edge) <= rounding) frame.*edge = canvas.rows.*edge;
  }
  // Cut to the picture and not to the rows, as strokes may copy from outside the rows.
  return clipRectTo(frame, canvas.picture);
}

/// The dabs that show in the rows, and those that painted what they copy.
std::vector<PlacedStroke> placeStrokes(const CloneRecord& record, const CloneCanvas& canvas) {
  const CloneGrid grid(record, {}, canvas.scale);
  const Rect allowed = allowedArea(grid.frame, canvas);
  std::vector<PlacedStroke> placed;
  // Pixels whose final or intermediate state matters. Going backwards, a dab counts if its target
  // meets them, and then its source matters to all earlier dabs. If the rows show a dab that
  // copies from 105, 40, an earlier one that painted there is kept too, though it lies outside the
  // rows.
  Region seen(canvas.rows);
  for (const CloneStroke& stroke : record.strokes | std::views::reverse) {
    PlacedStroke kept{grid.brushInPixels(stroke), stroke.tip};
    if (kept.brushSize.x > rectWidth(canvas.picture) || kept.brushSize.y > rectHeight(canvas.picture))
      continue;
    for (const ClonePoint& point : stroke.points | std::views::reverse) {
      const auto dab = clipClonePair(point, kept.brushSize, grid, allowed);
      if (!dab || (seen & dab->target).isEmpty()) continue;
      kept.dabs.push_back(*dab);
      if (!rectInsideRect(dab->source(), canvas.rows)) seen |= dab->source();
    }
    // Gathered backwards, but later dabs may copy earlier ones, so the painting order must be
    // restored.
    std::ranges::reverse(kept.dabs);
    if (!kept.dabs.empty()) placed.push_back(std::move(kept));
  }
  std::ranges::reverse(placed);
  return placed;
}

Region pixelsTouchedBy(const std::vector<PlacedStroke>& strokes) {
  std::vector<Rect> rects;
  for (const PlacedStroke& stroke : strokes) {
    for (const CloneDab& dab : stroke.dabs) rects.insert(rects.end(), {dab.target, dab.source()});
  }
  return Region(rects);
}

/// The pixels of a region, as runs along its rows.
template <class Sample>
class RegionPixels {
 public:
  // Memory is taken per run, with the channels one after another inside it. The search in `at`
  // needs the runs of a row from left to right without overlap.
  RegionPixels(const Region& region, int channels)
      : bounds_(region.bounds()), channels_(channels), rows_(std::size_t(rectHeight(bounds_))) {
    for (const Rect& rect : region.rects()) {
      for (int y = rect.top; y < rect.bottom; ++y)
        rows_[y - bounds_.top].push_back(
            {rect.left, rect.right, std::vector<Sample>(rectWidth(rect) * channels)});
    }
  }

  Sample* at(Point place, int channel) {
    // Finds the first run that ends beyond the place: with runs 0 to 10 and 20 to 30, x = 10 skips
    // the first, as `right` is exclusive. The place must belong to the region, and the pointer is
    // good only up to the end of its run.
    return std::ranges::upper_bound(rows_[place.y - bounds_.top], place.x, {}, &Run::right)
        ->at(place.x, channel);
  }

  // `first` is where the first pixel of the band lies.
  void takeFrom(ImageView<Sample> band, Point first) {
    forEachOverlap(band, first,
                   [](std::span<Sample> theirs, Sample* ours) { std::ranges::copy(theirs, ours); });
  }
  void putInto(ImageView<Sample> band, Point first) {
    forEachOverlap(band, first, [](std::span<Sample> theirs, Sample* ours) {
      std::copy_n(ours, theirs.size(), theirs.begin());
    });
  }

 private:
  struct Run {
    int left, right;
    std::vector<Sample> planes;

    Sample* at(int x, int channel) { return &planes[channel * (right - left) + x - left]; }
  };

  template <class Copy>
  void forEachOverlap(ImageView<Sample> band, Point first, Copy copy) {
    for (int y = std::max(first.y, bounds_.top); y < std::min(first.y + band.rows, bounds_.bottom); ++y) {
      for (Run& run : rows_[y - bounds_.top]) {
        const int left = std::max(run.left, first.x), right = std::min(run.right, first.x + band.width);
        // A run beside the band gives `left >= right`, and the loop then ends before a span of
        // negative length is formed.
        for (int channel = 0; left < right && channel < channels_; ++channel)
          copy(band.plane(y - first.y, channel).subspan(left - first.x, right - left), run.at(left, channel));
      }
    }
  }

  Rect bounds_;
  int channels_;
  std::vector<std::vector<Run>> rows_;
};

/// The same rows, after `use(band, firstPixel)` has seen or changed them.
template <class Sample, class Use>
Rows passRows(Rows rows, const Rect& place, Use use) {
  // The lambda holds copies of `place` and `use`, because it may run after this function has
  // returned.
  return changeRows(std::move(rows), [place, use](auto band, int firstRow) {
    // The lambda is compiled for every kind of band, but `use` accepts only bands of `Sample`.
    if constexpr (std::is_same_v<decltype(band), ImageView<Sample>>)
      use(band, Point{place.left, place.top + firstRow});
  });
}

template <class Sample>
Rows replay(Rows rows, const std::vector<PlacedStroke>& strokes, const CloneCanvas& canvas,
            Progress& progress) {
  const int channels = rows->format().channels();
  const Region touched = pixelsTouchedBy(strokes);
  const auto pixels = std::make_shared<RegionPixels<Sample>>(touched, channels);
  const auto take = std::bind_front(&RegionPixels<Sample>::takeFrom, pixels);
  // The bounds may also cover pixels of the rows; those are taken again from the rows below, which
  // therefore come second.
  if (const Region elsewhere = touched - canvas.rows; !elsewhere.isEmpty()) {
    const Rect bounds = elsewhere.bounds();
    forEachBand(*passRows<Sample>(canvas.readElsewhere(bounds), bounds, take),
                [&](auto, int) { progress.throwIfCancelled(); });
  }
  // A stroke can copy from rows further down, so all of them must have passed through `take`
  // before the first dab is painted.
  auto kept =
      keepWholePicture(*passRows<Sample>(std::move(rows), canvas.rows, take), canvas.scratchFolder, progress);

  for (int done = 0; const PlacedStroke& stroke : strokes) {
    progress.report(done++, std::ssize(strokes));
    const BrushMask mask = buildBrushMask(stroke.brushSize.x, stroke.brushSize.y, stroke.tip);
    // An unknown shape gives an empty mask, which has no rows to read weights from.
    if (mask.isEmpty()) continue;
    for (const CloneDab& dab : stroke.dabs) {
      progress.throwIfCancelled();
      blendCloneRect(dab, mask, channels, std::bind_front(&RegionPixels<Sample>::at, pixels.get()));
    }
  }
  // Binding the shared pointer keeps the painted pixels alive for as long as the returned rows
  // need them; the loop above could do with a plain one.
  return passRows<Sample>(rowsOfScratchPicture(std::move(kept)), canvas.rows,
                          std::bind_front(&RegionPixels<Sample>::putInto, pixels));
}

}  // namespace

Rows replayPixelCloningOnImage(Rows rows, const CloneRecord& record, const CloneCanvas& canvas,
                               Progress& progress) {
  const std::vector<PlacedStroke> strokes = placeStrokes(record, canvas);
  if (strokes.empty()) return rows;
  const ProgressLevel level(progress, {.message = stringText(Text::applyingCloning)});
  // Only the type of the lambda's argument matters, not its value.
  return withSampleType(rows->format(), [&]<class Sample>(Sample) {
    return replay<Sample>(std::move(rows), strokes, canvas, progress);
  });
}
