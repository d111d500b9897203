/*
 * Chains the single steps into three stretches: the reduction to grey, the corrections of the
 * whole picture, and last the colours with the sharpening. Each stretch lays its steps over the
 * rows one after the other, so the order of the calls is the order in which a pixel is changed.
 * Line art, grey and unprocessed frames leave the chain at different places.
 */
#include "pipeline/steps/frame_steps.h"

#include "pipeline/steps/band_steps.h"
#include "pipeline/steps/clone_step.h"
#include "pipeline/steps/color_steps.h"
#include "pipeline/steps/descreen_step.h"
#include "pipeline/steps/dust_step.h"
#include "pipeline/steps/filter_steps.h"
#include "pipeline/steps/output_space.h"

namespace {

Point firstPixelOf(const FrameGeometry& geometry) {
  return {geometry.pixels.left, geometry.pixels.top};
}

}  // namespace

Rows reduceToGrey(Rows rows, const RunOrder& order) {
  if (isColorFrame(order.frame)) return rows;
  return withSampleType(rows->format(), [&]<class Sample>(Sample) {
    return convertRows<Sample, Sample>(
        std::move(rows), outputColorOf(order),
        [reduction = GreyReduction(order)](auto rgb, auto grey) { reduction.apply(rgb, grey); });
  });
}

Rows correctWholePicture(Rows rows, const RunOrder& order, const FrameGeometry& geometry,
                         Progress& progress) {
  // Line art leaves before the dust removal as well, unlike an unprocessed frame, which skips only
  // the four corrections below.
  if (isLineArt(order.frame)) return rows;
  if (!isUnprocessed(order.frame)) {
    rows = descreen(std::move(rows), order, geometry, progress);
    rows = replayCloneStrokes(std::move(rows), order, geometry, progress);
    rows = liftShadows(std::move(rows), order, geometry, progress);
    rows = removeRedEyes(std::move(rows), order, maskPlacementOf(order, geometry.picture),
                         firstPixelOf(geometry));
  }
  return removeDustAndScratches(std::move(rows), order, geometry, progress);
}

Rows correctAndSharpen(Rows rows, const RunOrder& order, const FrameGeometry& geometry,
                       std::shared_ptr<const FrameCorrections> corrections) {
  // `sharpen` returns an unprocessed frame's rows as they are, so only a grey frame can be
  // sharpened by this call.
  if (!isColorFrame(order.frame) || isUnprocessed(order.frame)) return sharpen(std::move(rows), order);
  // For Lab output the rows stay unsharpened here; `sharpen` accepts Lab rows too, so it can
  // follow the conversion.
  return correctColors(std::move(rows), order, std::move(corrections), firstPixelOf(geometry),
                       outputColorOf(order) != PixelColor::lab);
}
