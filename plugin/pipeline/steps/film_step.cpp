/*
 * Finds the conversion of a negative by measuring a small picture of just the frame, and returns
 * it in a copy of the frame's settings. The first `measureFilm` sorts out the frames that need no
 * measurement, reads the samples with the camera's colours developed and passes them to the
 * second. That one may first settle on a monochrome film and then computes the conversion.
 */
#include "pipeline/steps/film_step.h"

#include <algorithm>
#include <cmath>

#include "film/factory_films.h"
#include "film/negative_conversion.h"
#include "pipeline/source/read_area.h"
#include "pipeline/steps/color_steps.h"
#include "pipeline/steps/raw_steps.h"

namespace {

constexpr int filmSampleSide = 600;

PreviewPictures readFilmSamples(const RunOrder& order, const DoubleRect& area, Progress& progress) {
  // Enlarging would blur the holder's edge into tones that the film doesn't have.
  const double scale =
      std::min<double>(filmSampleSide / std::max(area.width, area.height), order.image.info.xResolution);
  // An area of 1.2 by 0.9 inches at 2400 pixels per inch gets a scale of 500 and becomes 600 by
  // 450 pixels; a square of 0.1 inches keeps 2400 and has 240 a side. A very thin area still gets
  // one pixel.
  const auto pixels = [scale](double inches) { return std::max(1, int(std::lround(inches * scale))); };
  const PixelSize size{pixels(area.width), pixels(area.height)};
  const Rows rows =
      developCameraColors(readPictureArea(order.image, area, size, AreaQuality::preview, &progress), order);
  PreviewPictures pictures;
  pictures.geometry.area = {0, 0, size.width, size.height};
  pictures.geometry.shown = area;
  pictures.source = std::make_shared<const Image<std::uint16_t>>(readAllRows<std::uint16_t>(*rows));
  return pictures;
}

}  // namespace

FrameSettings measureFilm(const RunOrder& order, Progress& progress) {
  if (!order.image.mode.negative || !hasAutomaticExpansion(order.frame) || isUnprocessed(order.frame))
    return order.frame;
  // The user has judged the picture by that measurement, and another size would give a slightly different
  // one.
  if (isFilmMeasured(order.frame)) return order.frame;
  // The scale divides by the longer side, which must not be zero.
  const DoubleRect area = frameGeometry(order.frame, order.image.device).area;
  if (area.width <= 0 || area.height <= 0) return order.frame;

  return measureFilm(order, readFilmSamples(order, area, progress));
}

FrameSettings measureFilm(RunOrder order, const PreviewPictures& pictures) {
  if (!order.image.mode.negative || isFilmMeasured(order.frame)) return order.frame;
  FrameSettings& frame = order.frame;
  // `frame` refers into `order`, so a film chosen here already counts when `negativeOf` is called
  // again below.
  if (frame.filmProfileId == 0 && lacksAColor(frame, negativeOf(order, pictures)))
    frame.filmProfileId = monochromeFilmId;
  updateNegativeConversion(frame, negativeOf(order, pictures));
  return frame;
}
