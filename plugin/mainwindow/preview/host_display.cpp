#include "mainwindow/preview/host_display.h"

#include "session/session.h"

namespace {

HostPixelMap pixelMapOf(const QImage& image) {
  return {.bottom = image.height(),
          .right = image.width(),
          .rowBytes = std::int32_t(image.bytesPerLine()),
          .columnBytes = 4,
          .planeBytes = 1,
          .base = const_cast<uchar*>(image.constBits())};
}

}  // namespace

QImage displayThroughHost(const Session& session, const QImage& picture) {
  const HostDisplayPixels display = session.host().displayPixels;
  if (!display || picture.isNull() || session.preferences().CMS_Internal_to_Monitor != MonitorMatching::host)
    return picture;
  const QImage source = picture.convertToFormat(QImage::Format_RGBX8888);
  const QImage drawn = source.copy();
  const HostPixelMap from = pixelMapOf(source);
  HostPixelMap to = pixelMapOf(drawn);
  const ShortRect whole{.bottom = toShort(source.height()), .right = toShort(source.width())};
  return display(&from, &whole, 0, 0, &to) == 0 ? drawn : picture;
}
