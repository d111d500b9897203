#include "retouch/ui/clone/wet_paint.h"

#include <QPainter>

#include "imaging/parallel_rows.h"

namespace {

constexpr int colorChannels = 3;

}  // namespace

WetPaint::WetPaint(const Workbench& workbench)
    : workbench_(workbench), geometry_(workbench.preview().geometry) {
  const Bitmap& preview = *workbench.preview().corrected;
  pixels_ = Image<std::uint8_t>(preview.height(), preview.width(), colorChannels);
  parallelRows(preview.height(), [&](int y) {
    const std::uint8_t* from = preview.row(y).data();
    for (int channel = 0; channel < colorChannels; ++channel) {
      const auto plane = pixels_.view().plane(y, channel);
      for (int x = 0; x < preview.width(); ++x) plane[x] = from[x * preview.bytesPerPixel() + channel];
    }
  });
  screen_ = QImage(preview.width(), preview.height(), QImage::Format_ARGB32_Premultiplied);
  screen_.fill(Qt::transparent);
}

void WetPaint::paint(const CloneDab& dab, const BrushMask& mask) {
  blendCloneRect(dab, mask, colorChannels,
                 [&](Point place, int channel) { return &pixels_.view().plane(place.y, channel)[place.x]; });
  unshown_ |= QRect(dab.target.left, dab.target.top, rectWidth(dab.target), rectHeight(dab.target));
}

void WetPaint::show() {
  const QRect area = std::exchange(unshown_, {});
  if (area.isEmpty()) return;
  shown_ |= area;
  Bitmap part(area.width(), area.height(), 32);
  parallelRows(part.height(), [&](int y) {
    std::uint8_t* to = part.row(y).data();
    for (int channel = 0; channel < colorChannels; ++channel) {
      const auto plane = pixels().plane(area.top() + y, channel).subspan(area.left());
      for (int x = 0; x < part.width(); ++x) to[x * part.bytesPerPixel() + channel] = plane[x];
    }
  });
  QPainter(&screen_).drawImage(area.topLeft(), workbench_.toScreen(part));
}

void WetPaint::draw(QPainter& painter) const {
  if (!shown_.isEmpty()) painter.drawImage(shown_, screen_, shown_);
}
