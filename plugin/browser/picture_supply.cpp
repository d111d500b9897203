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
  Bitmap converted = convertBitmapDepth(bitmap, 32);
  parallelRows(converted.height(), [&](int y) { monitor_->convertRow(converted.row(y)); });
  return imageOfBitmap(converted).convertToFormat(QImage::Format_RGB32);
}
