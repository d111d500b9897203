/*
 * Lets each passing band add to a thumbnail, which is turned like the frame and shown whenever
 * `addRows` reports that it is time, or returns the rows at once when nobody listens.
 */
#include "pipeline/steps/progress_picture.h"

#include "imaging/progress_thumbnail.h"
#include "imaging/resampling/orient_rows.h"
#include "tonal/gamma_table.h"

Rows showArrivingRows(Rows rows, const RunOrder& order, double gamma, const ProgressPicture& picture) {
  if (!picture.show) return rows;
  const FrameSettings& frame = order.frame;
  const OrientationEntry steps = orientationEntry(frame.flipX, frame.flipY, frame.quarterTurns);
  // Shared, so that copies of the function below add to one picture.
  const auto thumbnail = std::make_shared<ProgressThumbnail>(rows->format().width, rows->format().height,
                                                             steps.turn, picture.width, picture.height);
  // Linear samples would look nearly black.
  const auto levels = buildGammaTable(256, 256, activeGammaOf(order) / gamma);
  const std::vector<std::uint8_t> curve(levels.begin(), levels.end());
  return changeRows(
      std::move(rows), [=, show = picture.show]<class Sample>(ImageView<Sample> band, int firstRow) {
        if (thumbnail->addRows<Sample>(band, firstRow, {.layout = SampleLayout::linePlanar, .curve = curve}))
          show(orientBitmap(thumbnail->picture(), steps));
      });
}
