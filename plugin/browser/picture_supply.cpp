#include "browser/picture_supply.h"

#include "colormanagement/profiles/standard_profiles.h"
#include "imaging/parallel_rows.h"
#include "pipeline/preview/preview_display.h"
#include "widgets/picture/draw_bitmap.h"

ScreenColors::ScreenColors(const CblIcmProfile& monitor, const CblIcmProfile& source) {
  if (!monitor.isValid()) return;
  monitor_ = std::make_shared<MonitorColors>(
      source.isValid() ? source : standardProfile(StandardProfile::sRgb), monitor);
}

QImage ScreenColors::toScreen(const Bitmap& bitmap) const {
  if (!monitor_) return imageOfBitmap(bitmap).convertToFormat(QImage::Format_RGB32);
  // One copy serves all steps, since fresh memory costs more than they do.
  QImage image = imageOfBitmap(bitmap).convertToFormat(QImage::Format_RGBX8888);
  std::uint8_t* const pixels = image.bits();
  const auto rowBytes = std::size_t(image.bytesPerLine());
  parallelRows(image.height(), [&](int y) { monitor_->convertRow({pixels + y * rowBytes, rowBytes}); });
  return std::move(image).convertToFormat(QImage::Format_RGB32);
}
