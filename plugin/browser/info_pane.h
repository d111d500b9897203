#pragma once

#include <QIcon>
#include <QImage>
#include <QWidget>
#include <optional>

#include "browser/exif_pane.h"
#include "browser/picture_supply.h"
#include "imaging/geometry/orientation.h"
#include "thumbnails/folder_listing.h"
#include "widgets/background_work.h"

/// The stored layouts hold these numbers. 1 to 6 show the picture at the size of that step.
enum class EblInfoPaneMode : std::int32_t {
  size128 = 4,
  size256 = 5,
  size512 = 6,
  wholePicture = 7,
  exifSummary = 8
};

/// Shows one picture: whole, as a piece around the pointer, or by its most important EXIF fields. It reads
/// on a worker. In a dialog: `control<CblImageInfoPane>(id, &supply)`.
class CblImageInfoPane : public QWidget {
  Q_OBJECT

 public:
  explicit CblImageInfoPane(const PictureSupply* supply);

  EblInfoPaneMode getMode() const { return mode_; }
  void setMode(EblInfoPaneMode mode);

  /// `spot` is the place of the shown picture to magnify, from 0 to 1. Without an orientation the file's own
  /// counts. An empty path empties the pane.
  void showItem(const std::string& path, std::optional<PreviewOrientation> orientation = {},
                QPointF spot = {0.5, 0.5});
  /// Shows these pixels of the screen in place of the item's thumbnail, until the next `showItem`.
  void showPiece(const QImage& piece);
  const std::string& path() const { return path_; }
  /// "6000 x 4000 Pixel (7.25 MB)"; empty without a picture.
  const std::string& sizeText() const { return facts_.sizeText; }

  QSize sizeHint() const override { return {200, 200}; }

 signals:
  void sizeTextChanged();

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  struct Facts {
    QImage picture;
    int exifOrientation = 1;
    std::string sizeText;
    ExifLines exif;
  };

  void read(ThumbnailQuality quality);
  void paintPicture(QPainter& painter) const;

  const PictureSupply& supply_;
  EblInfoPaneMode mode_ = EblInfoPaneMode::wholePicture;
  std::string path_;
  std::optional<PictureFile> file_;  ///< A result may be saved again over the one that is shown.
  std::optional<PreviewOrientation> orientation_;
  QPointF spot_;
  Facts facts_;
  QImage piece_;
  BackgroundWork reading_;
};

/// The same pane for a dialog that shows one file at a time.
class CblThumbnailInfoPane : public CblImageInfoPane {
 public:
  using CblImageInfoPane::CblImageInfoPane;

  void setFile(const std::string& path) { showItem(path); }
  /// It is shown while there is no file.
  void setPlaceholderBitmap(const QIcon& symbol);

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  QIcon placeholder_;
};
