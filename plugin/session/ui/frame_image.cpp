#include "session/ui/frame_image.h"

#include <QColorSpace>

#include "imaging/sample_kernels.h"
#include "platform/string_table.h"
#include "session/ui/run_progress.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/progress_window.h"

namespace {

QImage emptyImageFor(const RunOrder& order, const RowFormat& format) {
  constexpr double inchesPerMetre = 100 / 2.54;
  QImage image(format.width, format.height,
               format.channels() == 1 ? QImage::Format_Grayscale8 : QImage::Format_RGB888);
  if (image.isNull()) throw std::bad_alloc();
  image.setDotsPerMeterX(int(format.xResolution * inchesPerMetre));
  image.setDotsPerMeterY(int(format.yResolution * inchesPerMetre));
  const std::vector<std::byte> profile = profileToEmbed(order);
  if (format.color == PixelColor::rgb && !profile.empty()) {
    image.setColorSpace(
        QColorSpace::fromIccProfile({reinterpret_cast<const char*>(profile.data()), std::ssize(profile)}));
  }
  return image;
}

QImage render(const RunOrder& order, Progress& progress) {
  const RowFormat format = describeDelivery(order).format;
  if (format.sampleBits != 8 || format.color == PixelColor::lab || format.color == PixelColor::cmyk)
    return {};
  progress.setPrefix(colorModeName(format));
  QImage image = emptyImageFor(order, format);
  const Rows rows = prepareImageRun(order, progress, pictureInProgressWindow());
  Image<std::uint8_t> buffer(format.bandRows(), format.width, format.channels());
  while (rows->rowsLeft() > 0) {
    const int firstRow = rows->nextRow();
    progress.report(firstRow, format.height);
    const auto band = buffer.view().band(0, std::min(buffer.rows(), rows->rowsLeft()));
    rows->read(band);
    for (int y = 0; y < band.rows; ++y) {
      interleavePlanarRow<std::uint8_t>(band.row(y), band.channels,
                                        {image.scanLine(firstRow + y), band.rowSamples()});
    }
  }
  return image;
}

}  // namespace

QImage renderFrameImage(QWidget* owner, const RunOrder& order) {
  QImage image;
  const Outcome outcome = attempt([&] {
    image = runWithProgress(owner, {.message = stringText(Text::processing)},
                            [&](Progress& progress) { return render(order, progress); });
  });
  if (outcome.hasFailed()) showError(outcome.reason, owner);
  return image;
}
