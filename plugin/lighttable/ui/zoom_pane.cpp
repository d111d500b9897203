#include "lighttable/ui/zoom_pane.h"

#include <QApplication>
#include <QMouseEvent>

#include "browser/oriented_image.h"
#include "browser/thumbnail_grid.h"
#include "platform/text.h"

namespace {

ZoomItem zoomItemOf(const CblThumbnailGrid& grid, const CblRotatableElement* element) {
  return element ? ZoomItem{element->file, element->shownOrientation(), grid.thumbnailOf(element->file.path)}
                 : ZoomItem();
}

}  // namespace

CblPreviewZoomPane::CblPreviewZoomPane(const PictureSupply* supply)
    : PictureView({100, 50}), supply_(*supply), feed_(supply), magnified_(supply) {
  constexpr int restMilliseconds = 100;
  setZoomable(false);
  resizing_.setSingleShot(true);
  resizing_.setInterval(restMilliseconds);
  connect(&resizing_, &QTimer::timeout, this, &CblPreviewZoomPane::read);
  feed_.onChange = [this] { present(); };
  feed_.onConverted = [this](const std::string& path) { emit converted(path); };
  magnified_.onChange = [this] { emit magnifierReady(); };
}

void CblPreviewZoomPane::showItemInZoom(const CblThumbnailGrid& grid, const std::string& path,
                                        int direction) {
  const ZoomItem item = zoomItemOf(grid, grid.findItemByPath(path));
  if (item.file.path.empty()) return clear();
  ahead_ = zoomItemOf(grid, grid.getNextElement(path, direction));
  item_.orientation = item.orientation;
  if (item.file != item_.file) {
    item_ = item;
    thumbnailOrientation_.reset();
    centre_ = {0.5, 0.5};
    magnified_.clear();
    readThumbnail();
  }
  read();
}

void CblPreviewZoomPane::showPixels(std::shared_ptr<const LargePicture> pixels) {
  pixels_ = std::move(pixels);
  read();
}

void CblPreviewZoomPane::clear() {
  item_ = ahead_ = {};
  feed_.clear();
  magnified_.clear();
  thumbnailReading_.cancel();
  present();
}

PreviewOrientation CblPreviewZoomPane::orientation() const {
  for (const auto& known : {item_.orientation, feed_.current().fileOrientation, thumbnailOrientation_}) {
    if (known) return *known;
  }
  return {};
}

void CblPreviewZoomPane::read() {
  const PixelSize pixels{room().width(), room().height()};
  if (pixels_ && size_ != ZoomSize::full) {
    thumbnailReading_.start(
        [picture = pixels_, pixels, colors = supply_.colors](Progress&) {
          return colors.toScreen(fitPreviewInto(picture->rows(), pixels));
        },
        [this](const QImage& fitted) {
          fittedPixels_ = fitted;
          present();
        });
  } else if (!item_.file.path.empty() && size_ != ZoomSize::thumbnail) {
    feed_.want(item_, ahead_.file.path.empty() ? nullptr : &ahead_,
               size_ == ZoomSize::full ? std::nullopt : std::optional(pixels));
  }
  present();
}

void CblPreviewZoomPane::readThumbnail() {
  const ThumbnailQuality quality =
      size_ == ZoomSize::thumbnail ? ThumbnailQuality::full : ThumbnailQuality::quick;
  thumbnailReading_.start(
      [supply = supply_, path = item_.file.path, quality](Progress&) {
        const Thumbnail thumbnail = supply.thumbnails.loadThumbnail(path, storedThumbnailSide, quality);
        return ScreenThumbnail{thumbnail,
                               thumbnail.pixels ? supply.colors.toScreen(*thumbnail.pixels) : QImage()};
      },
      [this](const ScreenThumbnail& read) {
        if (read.image.width() <= item_.thumbnail.width()) return;
        item_.thumbnail = read.image;
        thumbnailOrientation_ = orientationFromExifCode(read.thumbnail.exifOrientation);
        present();
      });
}

const LargePicture* CblPreviewZoomPane::pannedPicture() const {
  if (size_ != ZoomSize::full) return nullptr;
  return pixels_ ? pixels_.get() : feed_.current().whole.get();
}

void CblPreviewZoomPane::present() {
  const ZoomFeed::Picture& read = feed_.current();
  const QImage& fitted = pixels_ ? fittedPixels_ : read.fitted;
  isSharp_ = pannedPicture() || (!fitted.isNull() && !read.isDraft);
  if (const LargePicture* whole = pannedPicture()) {
    presentImage(pieceAround(*whole, centre_, room()), false);
  } else if (isSharp_ || fitted.width() > item_.thumbnail.width()) {
    presentImage(fitted, !isSharp_);
  } else {
    presentImage(item_.thumbnail, size_ != ZoomSize::thumbnail);
  }
  setCursor(pannedPicture() ? Qt::OpenHandCursor : Qt::ArrowCursor);
}

void CblPreviewZoomPane::presentImage(const QImage& image, bool mayEnlarge) {
  // The view keeps its scaled copy as long as it isn't given the picture again.
  if (std::pair(image.cacheKey(), orientation()) != std::pair(shownImage_, shownOrientation_))
    setPicture(image, orientationEntry(orientation()));
  shownImage_ = image.cacheKey();
  shownOrientation_ = orientation();
  zoomToFit();
  if (!mayEnlarge && zoom() > 1) setZoom(1);
}

QImage CblPreviewZoomPane::pieceAround(const LargePicture& picture, QPointF& centre, QSize pixels) const {
  const OrientationEntry steps = orientationEntry(orientation());
  const Rect shown = orientRect(picture.bounds(), picture.bounds(), steps);
  const QPoint corner = QPoint(qRound(centre.x() * shown.right), qRound(centre.y() * shown.bottom)) -
                        QPoint(pixels.width() / 2, pixels.height() / 2);
  const Rect piece = clipRectTo(
      moveRectInside(offsetRect({0, 0, pixels.width(), pixels.height()}, corner.x(), corner.y()), shown),
      shown);
  centre = {double(rectCenter(piece).x) / shown.right, double(rectCenter(piece).y) / shown.bottom};
  QImage image;
  // A scratch picture that can't be read leaves the ground.
  (void)attempt([&] {
    image = supply_.colors.toScreen(picture.readPreviewPiece(unorientRect(piece, picture.bounds(), steps)));
  });
  return image;
}

QImage CblPreviewZoomPane::drawMagnifier(QPointF place, QSize pixels) {
  if (!isSharp_) return {};
  magnified_.want(item_, nullptr, {});
  if (!magnified_.current().whole) return {};
  QPointF centre(place.x() / pictureSize().width(), place.y() / pictureSize().height());
  const QImage piece = pieceAround(*magnified_.current().whole, centre, pixels);
  return piece.transformed(orientingTransform(piece.size(), orientationEntry(orientation())));
}

void CblPreviewZoomPane::paintEvent(QPaintEvent* event) {
  constexpr QSize barSize(170, 5);
  constexpr int margin = 8;
  PictureView::paintEvent(event);
  const ZoomFeed::Picture& read = feed_.current();
  QPainter painter(this);
  if (read.progress) {
    QRect bar(QPoint((width() - barSize.width()) / 2, height() - 3 * margin), barSize);
    painter.fillRect(bar.adjusted(-1, -1, 1, 1), palette().base());
    bar.setWidth(qRound(float(bar.width()) * *read.progress));
    painter.fillRect(bar, palette().highlight());
  }
  if (read.failure.empty()) return;
  const QString text = QString::fromStdString(textFromBytes(read.failure)).simplified();
  constexpr int flags = int(Qt::AlignHCenter) | int(Qt::AlignBottom) | int(Qt::TextWordWrap);
  const QRect place =
      painter.boundingRect(rect().adjusted(2 * margin, 0, -2 * margin, -2 * margin), flags, text);
  painter.fillRect(place.adjusted(-margin, -margin, margin, margin), palette().base());
  painter.drawText(place, flags, text);
}

void CblPreviewZoomPane::resizeEvent(QResizeEvent* event) {
  PictureView::resizeEvent(event);
  present();
  resizing_.start();
}

void CblPreviewZoomPane::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) pressed_ = lastPointer_ = event->position();
}

void CblPreviewZoomPane::mouseMoveEvent(QMouseEvent* event) {
  const LargePicture* whole = pannedPicture();
  if (!whole || !(event->buttons() & Qt::LeftButton)) return PictureView::mouseMoveEvent(event);
  if (pressed_ && (event->position() - *pressed_).manhattanLength() < QApplication::startDragDistance())
    return;
  pressed_.reset();
  const QSizeF shown = orientedSize({whole->bounds().right, whole->bounds().bottom}, orientation());
  const QPointF step =
      (event->position() - std::exchange(lastPointer_, event->position())) * devicePixelRatio();
  centre_ -= QPointF(step.x() / shown.width(), step.y() / shown.height());
  present();
}

void CblPreviewZoomPane::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton || !std::exchange(pressed_, {})) return;
  if (!pannedPicture() || !(event->modifiers() & Qt::ShiftModifier)) emit clicked();
}
