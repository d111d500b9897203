#include "pipeline/steps/clone_step.h"

#include "pipeline/image_run.h"
#include "pipeline/source/read_area.h"
#include "retouch/clone/clone_replay.h"
#include "retouch/defect_removal.h"

namespace {

Rows readTonedPixels(RunOrder order, const FrameGeometry& geometry, const Rect& pixels, Progress& progress) {
  const double x = geometry.xScale, y = geometry.yScale;
  // Keeps an edge that lies between two pixels from being rounded to the one before.
  constexpr double slack = 0.01;
  order.frame.setUprightRect(
      {(pixels.left + slack) / x, (pixels.top + slack) / y, rectWidth(pixels) / x, rectHeight(pixels) / y});
  order.frame.filterMode = EblFilterMode::none;
  order.frame.cloneStrokesActive = 0;
  // A zoomed preview shows more pixels than a small picture has.
  order.frame = frameAtFileSize(order.frame, order.image.device);
  return resampleRows(readTonedRows(order, progress), {rectWidth(pixels), rectHeight(pixels)}, true, true);
}

}  // namespace

bool hasCloneStrokes(const RunOrder& order) {
  return order.frame.cloneStrokesActive && order.records.cloneStrokes.contains(order.frame.cloneRecordId) &&
         !isLineArt(order.frame) && !isUnprocessed(order.frame);
}

Rows replayCloneStrokes(Rows rows, const RunOrder& order, const FrameGeometry& geometry, Progress& progress) {
  if (!hasCloneStrokes(order)) return rows;
  const CloneCanvas canvas{
      .scale = {geometry.xScale, geometry.yScale},
      .picture = geometry.picture,
      .rows = geometry.pixels,
      .readElsewhere = [&](const Rect& pixels) { return readTonedPixels(order, geometry, pixels, progress); },
      .scratchFolder = order.settings.scratchFolder};
  return replayPixelCloningOnImage(std::move(rows), order.records.cloneStrokes.at(order.frame.cloneRecordId),
                                   canvas, progress);
}
