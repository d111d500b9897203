#include "pipeline/source/infrared_channel.h"

#include <algorithm>

#include "imaging/parallel_rows.h"
#include "pipeline/image_run.h"
#include "pipeline/source/read_area.h"
#include "pipeline/source/source_failure.h"
#include "pipeline/source/source_image.h"
#include "pipeline/steps/band_steps.h"
#include "pipeline/steps/reorient.h"
#include "platform/string_table.h"
#include "tonal/gamma_table.h"
#include "tonal/lookup_table.h"

namespace {

constexpr int infraredLevels = 65536;

[[noreturn]] void failAsCutOff(const std::string& path) {
  throw WorkFailed(fillText(Text::infraredIsCutOff, {path}));
}

Rows readStoredInfrared(const SourceImage& image, const Rect& area) {
  // A caption that was written into the file of the open picture has moved the channel.
  const std::int64_t position = openSourceReader(image)->info().scan.infraredPosition,
                     rowBytes = 2 * std::int64_t(image.info.width);
  if (image.info.scan.infraredPosition == 0 || position == 0)
    throw WorkFailed(stringText(Text::infraredIsMissing));
  auto file = std::make_shared<CblFileStream>(image.path);
  if (!file->openForReading() || !file->readByteOrderMark()) failToOpen(image.path);
  if (position < 0 || (file->size() - position) / rowBytes < image.info.height) failAsCutOff(image.path);

  const RowFormat format{rectWidth(area), rectHeight(area), PixelColor::grey, 16};
  return makeRowsOf<std::uint16_t>(format, [=](ImageView<std::uint16_t> band, int firstRow) {
    for (int y = 0; y < band.rows; ++y) {
      const auto row = band.row(y);
      file->seek(position + (area.top + firstRow + y) * rowBytes + 2 * area.left, SeekFrom::start);
      if (file->read(row.data(), row.size_bytes()) != row.size_bytes()) failAsCutOff(file->path());
      for (std::uint16_t& sample : row) sample = inByteOrder(sample, file->byteOrder());
    }
    checkSourceIsUnchanged(image);
  });
}

template <class Sample>
Rows readInfraredInGamma(const RunOrder& order, const FrameGeometry& geometry, double change) {
  Rows rows = readStoredInfrared(order.image, filePixelsOf(order.image, geometry.area));
  rows = resampleRows(std::move(rows), {rectWidth(geometry.pixels), rectHeight(geometry.pixels)},
                      order.settings.scalesSmoothly);
  auto curve = change == 1 ? buildLinearTable(infraredLevels, infraredLevels)
                           : buildGammaTable(infraredLevels, infraredLevels, change);
  return convertRows<std::uint16_t, Sample>(
      std::move(rows), PixelColor::grey, [curve = std::move(curve)](auto from, auto to) {
        parallelRows(from.rows, [&](int y) {
          std::ranges::transform(from.row(y), to.row(y).begin(), [&](std::uint16_t sample) {
            return Sample(curve[sample] >> (16 - 8 * sizeof(Sample)));
          });
        });
      });
}

}  // namespace

Rows readInfraredOfFrame(const RunOrder& order, const FrameGeometry& geometry) {
  const double change = infraredGammaChange(order);
  return order.frame.bitDepth == 16 ? readInfraredInGamma<std::uint16_t>(order, geometry, change)
                                    : readInfraredInGamma<std::uint8_t>(order, geometry, change);
}

double infraredGammaChange(const RunOrder& order) {
  const PictureSettings& settings = order.settings.picture;
  const double gamma =
      order.image.mode.negative ? settings.infraredGammaNegative : settings.infraredGammaPositive;
  return gamma / sourceGammaOf(order);
}

Rows prepareInfraredRun(const RunOrder& order, Progress& progress) {
  const FrameGeometry geometry = frameGeometry(order.frame, order.image.device);
  Rows rows = readInfraredInGamma<std::uint16_t>(order, geometry,
                                                 describeDelivery(order).gamma / sourceGammaOf(order));
  return reorient(std::move(rows), order, geometry, progress);
}
