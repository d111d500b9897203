#include "session/ui/splash_picture.h"

#include <QPainter>
#include <algorithm>

#include "firstpicture/lake_scene.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"
#include "session/old_files.h"

namespace {

constexpr QSize splashSize{552, 355};
/// A sketch this much smaller is drawn at once, and shown until the picture is there.
constexpr int sketchReduction = 8;

/// The scene of the first picture, without its chart.
QImage drawScene(QSize size, const Progress* progress = nullptr) {
  const int height = int(float(size.height()) / sceneBottom) + 1;
  Painting painting(int(float(height) * sceneWidth), height, progress);
  paintDistance(painting);
  QImage image(std::min(size.width(), painting.width()), size.height(), QImage::Format_RGB32);
  const auto level = [](float part) { return int(std::clamp(part, 0.0F, 1.0F) * 255); };
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x) {
      const Paint paint = painting.pixel(x, y);
      image.setPixel(x, y, qRgb(level(paint.red), level(paint.green), level(paint.blue)));
    }
  }
  return image;
}

void drawTitle(QPainter& painter, QSize size) {
  constexpr int margin = 24;
  QFont font = painter.font();
  painter.setPen(Qt::white);
  painter.drawText(margin, size.height() - margin, QString::fromStdString(stringText(Text::motto)));
  font.setPixelSize(38);
  font.setWeight(QFont::Light);
  painter.setFont(font);
  painter.drawText(margin - 2, size.height() - 2 * margin,
                   QString::fromStdString(stringText(Text::productName)));
}

}  // namespace

SplashPicture::SplashPicture()
    : image_(QString::fromStdString(joinPath(getProductProgramFolder(), "Customize/Splash_KSTStudio.bmp"))),
      hasTitle_(image_.isNull()) {
  setFixedSize(splashSize);
  if (!hasTitle_) return;
  image_ = drawScene(splashSize / sketchReduction);
  drawing_.start(
      [size = splashSize * devicePixelRatio()](Progress& progress) { return drawScene(size, &progress); },
      [this](QImage image) {
        image_ = std::move(image);
        update();
      });
}

void SplashPicture::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  painter.drawImage(rect(), image_);
  if (hasTitle_) drawTitle(painter, size());
}
