#include "widgets/standard/image_file_preview.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QLocale>
#include <QPointer>
#include <QThreadPool>
#include <QVBoxLayout>
#include <utility>

#include "platform/outcome.h"
#include "widgets/picture/draw_bitmap.h"
#include "widgets/standard/choosers.h"

static constexpr int pictureSide = 200;

static std::function<Bitmap(const std::string&, int)>& previewReader() {
  static std::function<Bitmap(const std::string&, int)> read = [](const std::string&, int) {
    return Bitmap();
  };
  return read;
}

void setPreviewReader(std::function<Bitmap(const std::string& path, int side)> read) {
  previewReader() = std::move(read);
}

/// One thread, so that quick browsing doesn't pile up work. Closing a chooser doesn't wait for it, but the
/// end of the application does.
static QThreadPool& readingThread() {
  static QPointer<QThreadPool> pool;
  if (!pool) pool = new QThreadPool(qApp);
  pool->setMaxThreadCount(1);
  return *pool;
}

static QString describeSize(qint64 bytes) {
  constexpr qint64 megabyte = 1 << 20;
  if (bytes < megabyte) return QString("%1K").arg((bytes + 512) / 1024);
  return QLocale(QLocale::German).toString(static_cast<double>(bytes) / megabyte, 'f', 1) + "M";
}

ImageFilePreview::ImageFilePreview() : picture_(new QLabel), size_(new QLabel) {
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(size_);
  layout->addWidget(picture_);
  layout->addStretch(1);
  picture_->setFixedSize(pictureSide, pictureSide);
  picture_->setAlignment(Qt::AlignTop | Qt::AlignHCenter);
}

void ImageFilePreview::showFile(const QString& path) {
  path_ = path;
  picture_->clear();
  QFileInfo file(path);
  size_->setText(file.isFile() ? "Dateigröße: " + describeSize(file.size()) : QString());
  readingThread().clear();
  if (!file.isFile()) return;

  int side = qRound(pictureSide * devicePixelRatio());
  readingThread().start([=, self = QPointer(this), read = previewReader()] {
    Bitmap bitmap;
    if (!attempt([&] { bitmap = read(path.toStdString(), side); }).isDone()) return;
    QImage picture = imageOfBitmap(bitmap).copy();
    QMetaObject::invokeMethod(qApp, [=] {
      if (self) self->showPicture(path, picture);
    });
  });
}

void ImageFilePreview::showPicture(const QString& path, const QImage& picture) {
  if (path != path_ || picture.isNull()) return;
  QPixmap pixmap = QPixmap::fromImage(picture);
  pixmap.setDevicePixelRatio(devicePixelRatio());
  picture_->setPixmap(pixmap);
}
