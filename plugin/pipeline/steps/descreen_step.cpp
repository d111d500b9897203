/*
 * Removes a printing screen in one of two ways and chooses the size at which the file has to be
 * read for it. Manual descreening works on the rows as they are pulled through and delivers the
 * final size directly. The other way filters the whole picture by way of the scratch folder and
 * scales it afterwards. Rows given to `descreen` must have the size that `sizeToRead` returned for
 * the same order and geometry.
 */
#include "pipeline/steps/descreen_step.h"

#include <cmath>

#include "pipeline/source/read_ahead.h"
#include "pipeline/source/read_area.h"
#include "pipeline/steps/band_steps.h"
#include "sharpen/descreen/descreening.h"
#include "sharpen/descreen_reader.h"
#include "sharpen/filter_settings.h"

namespace {

template <class Sample>
Rows descreenWhileReading(std::shared_ptr<RowSource> source, PixelSize size) {
  const RowFormat from = source->format();
  RowFormat format = from;
  format.width = size.width;
  format.height = size.height;
  // The reader may ask for more rows than are left; it then gets a smaller count, and 0 at the
  // end. The captured pointer keeps the source alive as long as the reader.
  const auto readRows = [source](ImageView<Sample> rows) {
    const int count = std::min(rows.rows, source->rowsLeft());
    if (count > 0) source->read(rows.band(0, count));
    return count;
  };
  DescreenReader<Sample> reader(readRows, {from.width, from.height}, {size.width, size.height},
                                from.channels());
  return makeRowsOf<Sample>(
      format, [reader = std::move(reader)](auto band, int) mutable { reader.readDescreenBand(band); });
}

PixelSize ownSize(const FrameGeometry& geometry) {
  return {rectWidth(geometry.pixels), rectHeight(geometry.pixels)};
}

}  // namespace

bool descreens(const FrameSettings& frame) {
  if (isLineArt(frame) || isUnprocessed(frame)) return false;
  return descreensWholePicture(frame) || isManualDescreening(frame.filterMode);
}

PixelSize sizeToRead(const RunOrder& order, const FrameGeometry& geometry) {
  if (!descreens(order.frame)) return ownSize(geometry);
  if (descreensWholePicture(order.frame)) {
    const int resolution = DescreenSettings(order.frame, order.image.device).resolution;
    const auto pixels = [&](double inches) { return std::max(int(inches * resolution + 0.5), 1); };
    return {pixels(geometry.area.width), pixels(geometry.area.height)};
  }
  // Two pixels for each dot of the screen, which the filter makes one. The file holds no finer screen than
  // its own resolution.
  const int screen = std::clamp<int>(order.frame.inputScreen, 1, order.image.device.pictureResolution);
  // A screen of 133 over 2 inches gives 2 * 266 = 532 pixels. However small the area, 4 pixels are
  // read.
  const auto pixels = [&](double inches) { return 2 * std::max(int(inches * screen + 0.5), 2); };
  return {pixels(geometry.area.width), pixels(geometry.area.height)};
}

Rows descreen(Rows rows, const RunOrder& order, const FrameGeometry& geometry, Progress& progress) {
  if (!descreens(order.frame)) return rows;
  if (!descreensWholePicture(order.frame)) {
    return withSampleType(rows->format(), [&]<class Sample>(Sample) {
      return descreenWhileReading<Sample>(std::move(rows), ownSize(geometry));
    });
  }
  // Taken before the rows are moved away, and used again for the filtered picture.
  const int bandRows = rows->format().bandRows();
  rows = descreenPicture(readAhead(std::move(rows), bandRows), {order.frame, order.image.device},
                         order.settings.scratchFolder, progress);
  // Each band filters a margin too, which small ones would do over and over.
  return resampleRows(readAhead(std::move(rows), bandRows), ownSize(geometry), true, true);
}
