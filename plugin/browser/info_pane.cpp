#include "browser/info_pane.h"

#include <QPainter>
#include <algorithm>

#include "browser/oriented_image.h"
#include "thumbnails/file_facts.h"
#include "thumbnails/thumbnail_sizes.h"

CblImageInfoPane::CblImageInfoPane(const PictureSupply* supply) : supply_(*supply) {
  setMinimumSize(96, 96);
}

void CblImageInfoPane::setMode(EblInfoPaneMode mode) {
  if (std::exchange(mode_, mode) != mode && !path_.empty()) read(ThumbnailQuality::quick);
  update();
}

void CblImageInfoPane::showItem(const std::string& path, std::optional<PreviewOrientation> orientation,
                                QPointF spot) {
  const bool followsSpot = mode_ < EblInfoPaneMode::wholePicture;
  if (path != path_ || orientation != orientation_ || !piece_.isNull() || (followsSpot && spot != spot_))
    update();
  constexpr QPointF unpointed(0.5, 0.5);
  const bool hasOnlyMoved = path == path_ && spot != spot_ && spot != unpointed && spot_ != unpointed;
  orientation_ = orientation;
  spot_ = spot;
  piece_ = {};
  if (hasOnlyMoved) return;  // Disks of other computers are too slow to be asked at each movement.
  const std::optional<PictureFile> before = std::exchange(file_, findPictureFile(path));
  if (std::exchange(path_, path) == path && file_ == before) return;
  facts_ = {};
  emit sizeTextChanged();
  if (path.empty()) return reading_.cancel();
  read(ThumbnailQuality::quick);
}

void CblImageInfoPane::showPiece(const QImage& piece) {
  piece_ = piece;
  update();
}

void CblImageInfoPane::read(ThumbnailQuality quality) {
  const auto work = [supply = supply_, path = path_, quality,
                     wantsExif = mode_ == EblInfoPaneMode::exifSummary](Progress&) {
    Facts facts;
    if (const auto size = readImageSize(resolveShortcut(path))) facts.sizeText = describeImageSize(*size);
    if (wantsExif) {
      facts.exif = readExifLines(path, ExifChoice::summary);
      return std::pair(facts, true);
    }
    const Thumbnail thumbnail = supply.thumbnails.loadThumbnail(path, storedThumbnailSide, quality);
    if (thumbnail.pixels) facts.picture = supply.colors.toScreen(*thumbnail.pixels);
    facts.exifOrientation = thumbnail.exifOrientation;
    return std::pair(facts, thumbnail.isFinal);
  };
  reading_.start(work, [this](std::pair<Facts, bool> result) {
    facts_ = std::move(result.first);
    if (!result.second) read(ThumbnailQuality::full);
    update();
    emit sizeTextChanged();
  });
}

void CblImageInfoPane::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.fillRect(rect(), palette().base());
  if (mode_ == EblInfoPaneMode::exifSummary) {
    QFont small = font();
    small.setPointSizeF(small.pointSizeF() * 0.85);
    painter.setFont(small);
    renderExifLines(painter, facts_.exif, rect(), 2 * width() / 5, palette());
  } else if (!piece_.isNull()) {
    QRectF place({}, QSizeF(piece_.size()) / devicePixelRatio());
    place.moveCenter(QRectF(rect()).center());
    painter.drawImage(place, piece_);
  } else if (!facts_.picture.isNull()) {
    paintPicture(painter);
  }
}

void CblImageInfoPane::paintPicture(QPainter& painter) const {
  const PreviewOrientation orientation =
      orientation_.value_or(orientationFromExifCode(facts_.exifOrientation));
  const int side = thumbnailSizeForStep(int(mode_));
  const QSizeF room = mode_ == EblInfoPaneMode::wholePicture ? size() : QSize(side, side);
  const QSizeF shown =
      QSizeF(orientedSize(facts_.picture.size(), orientation)).scaled(room, Qt::KeepAspectRatio);
  // The spot comes to the middle as far as that leaves no gap at an edge.
  const auto start = [](double pane, double picture, double spot) {
    return picture <= pane ? (pane - picture) / 2
                           : std::clamp(pane / 2 - spot * picture, pane - picture, 0.0);
  };
  const QPointF corner(start(width(), shown.width(), spot_.x()), start(height(), shown.height(), spot_.y()));
  // The painter alone would leave out most pixels of a picture that it shrinks much.
  const QSize pixels = orientedSize((shown * devicePixelRatio()).toSize(), orientation).expandedTo({1, 1});
  const bool shrinks = pixels.width() < facts_.picture.width();
  drawOrientedImage(painter,
                    shrinks ? facts_.picture.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                            : facts_.picture,
                    orientation, QRectF(corner.toPoint(), shown.toSize()));
}

void CblThumbnailInfoPane::setPlaceholderBitmap(const QIcon& symbol) {
  placeholder_ = symbol;
  update();
}

void CblThumbnailInfoPane::paintEvent(QPaintEvent* event) {
  constexpr int symbolSide = 48;
  CblImageInfoPane::paintEvent(event);
  if (!path().empty()) return;
  QPainter painter(this);
  QRect place(0, 0, symbolSide, symbolSide);
  place.moveCenter(rect().center());
  placeholder_.paint(&painter, place, Qt::AlignCenter, QIcon::Disabled);
}
