/*
 * Turns, mirrors and straightens a picture that arrives as rows. A mirror from left to right
 * alters the rows as they pass; any other change takes source pixels out of order, so the whole
 * picture is first copied to a scratch file. The result is then made band by band, in blocks that
 * threads fill independently: each block is traced back to its rectangle in the straightened
 * picture, fetched or resampled from there, and only then turned and mirrored into place.
 */
#include "pipeline/steps/reorient.h"

#include <oneapi/tbb/enumerable_thread_specific.h>
#include <oneapi/tbb/task_arena.h>

#include <algorithm>
#include <cmath>

#include "imaging/parallel_rows.h"
#include "imaging/resampling/free_rotation.h"
#include "imaging/resampling/orient_rows.h"
#include "pipeline/source/read_ahead.h"
#include "pipeline/steps/band_steps.h"
#include "pipeline/steps/strip_picture.h"
#include "platform/string_table.h"

namespace {

/// The result is made in blocks that fit a processor's cache, with what they take from the scratch file.
constexpr int blockRows = 128, blockColumns = 256;

Rows mirrorRows(Rows rows) {
  return changeRows(std::move(rows), [](auto band, int) {
    parallelRows(band.rows, [&](int y) {
      for (int channel = 0; channel < band.channels; ++channel) std::ranges::reverse(band.plane(y, channel));
    });
  });
}

/// Tells how the straightened picture lies in the rows; the rest is filled in for each block.
RotatedBlock rotationOf(const FrameSettings& frame, const FrameGeometry& geometry) {
  const DoubleRect& rect = frame.frameRect;
  const PixelSize size = geometry.straightened;
  // Finds the first pixel of a span of `length` around `middle`. The added quarter absorbs
  // rounding errors: 499.9999 - 1000 / 2.0 + 0.25 still floors to 0, and the half left by an odd
  // length goes down too. The clamp must precede the cast, since converting a double beyond int's
  // range is undefined.
  const auto offset = [](double middle, int length) {
    return int(std::clamp(std::floor(middle - length / 2.0 + 0.25), -1e6, 1e6));
  };
  RotatedBlock rotation;
  rotation.radians = geometry.angle;
  // Scales of 300 across and 150 down give 2, a pixel twice as high as wide.
  rotation.pixelHeight = float(geometry.xScale / geometry.yScale);
  rotation.centre = {size.width / 2, size.height / 2};
  rotation.offset = {offset((rect.x + rect.width / 2 - geometry.area.x) * geometry.xScale, size.width),
                     offset((rect.y + rect.height / 2 - geometry.area.y) * geometry.yScale, size.height)};
  return rotation;
}

/// The pixels of the source that a block is made of; the nearest ones for a block outside it.
Rect windowUnder(const RotatedBlock& block, const Rect& source) {
  constexpr int margin = 3;
  const Rect& target = block.target;
  const auto corner = [&](int x, int y) {
    return rotatePointAround({x, y}, block.centre, block.offset, block.radians, block.pixelHeight);
  };
  const Point a = corner(target.left, target.top), b = corner(target.right, target.top);
  const Point c = corner(target.left, target.bottom), d = corner(target.right, target.bottom);
  const auto [left, right] = std::minmax({a.x, b.x, c.x, d.x});
  const auto [top, bottom] = std::minmax({a.y, b.y, c.y, d.y});
  // Corners from 10 to 50 need columns 7 to 53 with the margin, so the exclusive right edge is 54.
  // Pinning both points keeps the window inside the source.
  const Point first = pinPointInRect({left - margin, top - margin}, source);
  const Point last = pinPointInRect({right + margin, bottom + margin}, source);
  return {first.x, first.y, last.x + 1, last.y + 1};
}

// Makes a band of the result on demand. `source` is shared, so a copy of this object doesn't copy
// the picture, and `rooms` gives each thread its own buffers.
template <class Sample>
struct Reorientation {
  struct Room {
    ReusedRows<Sample> strip, window, block;
  };

  std::shared_ptr<const StripPicture<Sample>> source;
  RotatedBlock rotation;
  Rect straightened;
  OrientationEntry steps;
  tbb::enumerable_thread_specific<Room> rooms = {};

  void operator()(ImageView<Sample> band, int firstRow) {
    // Rounds up: 600 columns make 3 blocks, the last 88 wide.
    parallelRows((band.width - 1) / blockColumns + 1, [&](int index) {
      // A thread that waits within its block must not begin another in the same room.
      tbb::this_task_arena::isolate([&] { fillBlock(band, firstRow, index * blockColumns, rooms.local()); });
    });
  }

  void fillBlock(ImageView<Sample> band, int firstRow, int left, Room& room) const {
    const int width = std::min(blockColumns, band.width - left);
    // A quarter turn swaps the sides: 256 columns by 128 rows come from a rectangle 128 wide and
    // 256 high. The buffer is therefore sized from `rect`, not from the band.
    const Rect rect = unorientRect({left, firstRow, left + width, firstRow + band.rows}, straightened, steps);
    const auto block = room.block.view(rectHeight(rect), rectWidth(rect), band.channels);
    if (rotation.radians == 0)
      source->read({rect.left, rect.top}, block, room.strip);
    else
      straighten(rect, block, room);
    for (int channel = 0; channel < band.channels; ++channel) {
      orientImageRows<Sample>(channelColumns(block, channel, 0, block.width),
                              channelColumns(band, channel, left, width), steps, SampleLayout::linePlanar);
    }
  }

  void straighten(const Rect& rect, ImageView<Sample> pixels, Room& room) const {
    // Copied because threads share `rotation`. `target` must be set before `windowUnder`, which
    // reads it.
    RotatedBlock block = rotation;
    block.target = rect;
    const Rect under = windowUnder(block, source->bounds());
    block.destinationOrigin = {rect.left, rect.top};
    block.sourceOrigin = {under.left, under.top};
    const auto window = room.window.view(rectHeight(under), rectWidth(under), pixels.channels);
    source->read(block.sourceOrigin, window, room.strip);
    resampleRotated<Sample>(window, pixels, block, SampleLayout::linePlanar);
  }
};

}  // namespace

Rows reorient(Rows rows, const RunOrder& order, const FrameGeometry& geometry, Progress& progress) {
  const FrameSettings& frame = order.frame;
  const OrientationEntry steps = orientationEntry(frame.flipX, frame.flipY, frame.quarterTurns);
  if (geometry.angle == 0 && !steps.turn && !steps.mirrorY)
    return steps.mirrorX ? mirrorRows(std::move(rows)) : std::move(rows);

  RowFormat format = rows->format();
  format.width = geometry.delivered.width;
  format.height = geometry.delivered.height;
  const Rect straightened{0, 0, geometry.straightened.width, geometry.straightened.height};
  return withSampleType(format, [&]<class Sample>(Sample) {
    // Taken before `rows` is moved from; `format` already holds the delivered size.
    const int bandRows = rows->format().bandRows();
    auto kept = std::make_shared<const StripPicture<Sample>>(*readAhead(std::move(rows), bandRows),
                                                             order.settings.scratchFolder, progress);
    progress.setMessage(
        stringText(steps.turn || geometry.angle != 0 ? Text::turningPicture : Text::mirroringPicture));
    const Reorientation<Sample> fill{std::move(kept), rotationOf(frame, geometry), straightened, steps};
    return readAhead(makeRowsOf<Sample>(format, fill), blockRows);
  });
}
