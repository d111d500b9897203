#pragma once

#include <QTimer>

#include "lighttable/light_table_layout.h"
#include "lighttable/ui/zoom_feed.h"
#include "widgets/picture/picture_view.h"

class CblThumbnailGrid;

/// Shows one picture large, in a pane or on the whole screen: its thumbnail at once, then the sharp picture.
class CblPreviewZoomPane : public PictureView {
  Q_OBJECT

 public:
  explicit CblPreviewZoomPane(const PictureSupply* supply);

  void setZoomSize(ZoomSize size) { size_ = size; }
  /// Shows an element of the grid, and reads the next one in `direction` ahead. A path that the grid doesn't
  /// have empties the pane.
  void showItemInZoom(const CblThumbnailGrid& grid, const std::string& path, int direction = 1);
  /// Shows pixels that come from no file.
  void showPixels(std::shared_ptr<const LargePicture> pixels);
  /// Forgets all that was read, since files have changed.
  void clear();

  const ZoomItem& item() const { return item_; }
  bool isSharp() const { return isSharp_; }
  bool isReading() const { return feed_.isBusy(); }
  /// The picture around a place of the view, pixel for pixel. It is null until all pixels have been read,
  /// which the first call begins; `magnifierReady` follows.
  QImage drawMagnifier(QPointF place, QSize pixels);

 signals:
  /// The left button was let go where it was pressed.
  void clicked();
  void doubleClicked();
  void magnifierReady();
  void converted(const std::string& path);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent*) override { emit doubleClicked(); }

 private:
  QSize room() const { return size() * devicePixelRatio(); }
  PreviewOrientation orientation() const;
  void read();
  void readThumbnail();
  void present();
  void presentImage(const QImage& image, bool mayEnlarge);
  /// Moves `centre`, from 0 to 1 of the shown picture, as far as is needed to keep the piece inside.
  QImage pieceAround(const LargePicture& picture, QPointF& centre, QSize pixels) const;
  const LargePicture* pannedPicture() const;

  const PictureSupply& supply_;
  ZoomSize size_ = ZoomSize::fitted;
  ZoomItem item_, ahead_;
  std::optional<PreviewOrientation> thumbnailOrientation_;
  std::shared_ptr<const LargePicture> pixels_;
  QImage fittedPixels_;
  qint64 shownImage_ = 0;
  PreviewOrientation shownOrientation_;
  bool isSharp_ = false;
  QPointF centre_{0.5, 0.5};
  std::optional<QPointF> pressed_;
  QPointF lastPointer_;
  QTimer resizing_;
  ZoomFeed feed_, magnified_;
  BackgroundWork thumbnailReading_;
};
