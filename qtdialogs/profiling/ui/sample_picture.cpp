#include "qtdialogs/profiling/ui/sample_picture.h"

#include <QPainterPath>
#include <QRadialGradient>
#include <algorithm>

#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/image_files.h"
#include "imaging/image.h"
#include "widgets/look/look.h"

namespace {

void drawSky(QPainter& painter, const QRect& place) {
  QLinearGradient sky(place.topLeft(), place.bottomLeft());
  sky.setStops({{0, QColor(0x3F6FB5)}, {0.55, QColor(0x8DB4DE)}, {1, QColor(0xE2EAF0)}});
  painter.fillRect(place, sky);
  const auto at = [&](double x, double y) { return QPointF(x * place.width(), y * place.height()); };
  for (const QPointF centre :
       {at(0.2, 0.42), at(0.31, 0.34), at(0.4, 0.44), at(0.74, 0.25), at(0.83, 0.31)}) {
    QRadialGradient cloud(QPointF(), 1);
    cloud.setStops(
        {{0, QColor(255, 255, 255, 230)}, {0.45, QColor(255, 255, 255, 170)}, {1, QColor(255, 255, 255, 0)}});
    QBrush brush(cloud);
    brush.setTransform(
        QTransform::fromTranslate(centre.x(), centre.y()).scale(0.13 * place.width(), 0.13 * place.height()));
    painter.fillRect(brush.transform().mapRect(QRectF(-1, -1, 2, 2)), brush);
  }
  QPainterPath hills(at(0, 0.86));
  hills.cubicTo(at(0.3, 0.62), at(0.55, 1.05), at(1, 0.76));
  hills.lineTo(at(1, 1));
  hills.lineTo(at(0, 1));
  QLinearGradient grass(at(0, 0.75), at(0, 1));
  grass.setStops({{0, QColor(0x7C9650)}, {1, QColor(0x34502A)}});
  painter.fillPath(hills, grass);
}

/// Each tone is a lit ball, since a cast shows first where skin turns into shade.
void drawSkinTones(QPainter& painter, const QRect& place) {
  constexpr std::array<QRgb, 6> tones{0xF3D6C4, 0xE4B79C, 0xC9977C, 0xAC7757, 0x7F543B, 0x553726};
  painter.fillRect(place, QColor(0x777777));
  const double pitch = place.width() / double(tones.size()), radius = 0.4 * pitch;
  for (QPointF centre(pitch / 2, place.center().y()); const QColor tone : tones) {
    QRadialGradient light(centre - QPointF(radius, radius) / 3, 1.5 * radius);
    light.setStops({{0, tone.lighter(108)}, {0.45, tone}, {1, tone.darker(190)}});
    painter.setBrush(light);
    painter.drawEllipse(centre, radius, radius);
    centre.rx() += pitch;
  }
}

void drawGreys(QPainter& painter, const QRect& place) {
  constexpr int steps = 16;
  painter.fillRect(place, evenGradient({Qt::black, Qt::white}, place.left(), place.right()));
  for (int i = 0; i < steps; ++i) {
    const int level = 255 * i / (steps - 1);
    painter.fillRect(i * place.width() / steps, place.center().y(), place.width() / steps, place.height(),
                     QColor(level, level, level));
  }
}

ImageView<std::uint8_t> viewOfRgb888(QImage& image) {
  if (!image.bits()) throw std::bad_alloc();
  return {image.bits(), image.height(), image.width(), 3, image.bytesPerLine()};
}

CblIcmProfile profileOfSample(CblImageReader& reader) {
  const auto bytes = reader.getProfileData();
  const CblIcmProfile own(std::vector(bytes.begin(), bytes.end()));
  const auto kind = readProfileKind(own);
  return kind && kind->space == ProfileSpace::rgb ? own : standardProfile(StandardProfile::adobeRgb);
}

}  // namespace

SamplePicture drawSamplePicture() {
  constexpr int width = 1200, height = 1500;
  QImage picture(width, height, QImage::Format_RGB32);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  drawSky(painter, {0, 0, width, 760});
  drawSkinTones(painter, {0, 760, width, 280});
  drawGreys(painter, {0, 1040, width, 460});
  painter.end();
  return {picture.convertToFormat(QImage::Format_RGB888), standardProfile(StandardProfile::sRgb)};
}

SamplePicture readSamplePicture(const std::string& path, Progress& progress) {
  const auto reader = openImageReader(path);
  const auto require = [&](bool holds) {
    if (!holds) throw WorkFailed("Das Bild \"" + path + "\" kann nicht gelesen werden.");
  };
  require(reader && reader->isOpen() && reader->readInfo() == ReaderResult::done &&
          reader->beginReading() == ReaderResult::done);
  QImage picture(reader->info().width, reader->info().height, QImage::Format_RGB888);
  const ImageView<std::uint8_t> pixels = viewOfRgb888(picture);
  Image<std::uint8_t> planes(1, pixels.width, 3);
  for (int y = 0; y < pixels.rows; ++y) {
    require(reader->readRows(y, 0, planes.view()) == ReaderResult::done);
    for (int channel = 0; channel < 3; ++channel) {
      std::uint8_t* sample = pixels.row(y).data() + channel;
      for (int x = 0; const std::uint8_t value : planes.view().plane(0, channel)) sample[3 * x++] = value;
    }
    progress.report(y + 1, pixels.rows);
  }
  reader->endReading();
  return {picture, profileOfSample(*reader)};
}

Sheet sampleSheet(const SamplePicture& sample, const NeutralityEdit& edit) {
  return [sample, edit, date = dateAndTimeText()](QPainter& painter, const QRect& page) {
    QImage converted = sample.pixels;
    ColorTransform(sample.profile, CblIcmProfile(edit.editedProfile().serialize()), edit.shownIntent())
        .convert(viewOfRgb888(converted), SampleLayout::interleaved);

    constexpr int dateHeight = 20;
    const QRect area = insetSheetArea(page);
    const QRectF room = area.adjusted(0, 0, 0, -dateHeight);
    QRectF place({}, QSizeF(converted.size()).scaled(room.size(), Qt::KeepAspectRatio));
    place.moveCenter(room.center());
    painter.drawImage(place, converted);
    painter.setPen(Qt::black);
    setSheetFont(painter, 8);
    painter.drawText(area, Qt::AlignLeft | Qt::AlignBottom, date);
  };
}
