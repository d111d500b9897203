#pragma once

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <cstring>
#include <vector>

#include "imaging/bitmap.h"

inline Bitmap bitmapOf(QImage image) {
  image.convertTo(QImage::Format_RGB888);
  Bitmap bitmap(image.width(), image.height(), 24);
  for (int y = 0; y < image.height(); ++y)
    std::memcpy(bitmap.row(y).data(), image.scanLine(y), bitmap.row(y).size());
  return bitmap;
}

inline Bitmap throughJpeg(const Bitmap& bitmap, int quality) {
  QBuffer file;
  QImage(bitmap.data(), bitmap.width(), bitmap.height(), bitmap.rowBytes(), QImage::Format_RGB888)
      .save(&file, "JPEG", quality);
  return bitmapOf(QImage::fromData(file.data()));
}

/// Reads the JPEG and PNG files of the folder that BL_PHOTOGRAPHS names, at 900 pixels; none without it.
inline std::vector<Bitmap> readPhotographs() {
  std::vector<Bitmap> photographs;
  const QString folder = qEnvironmentVariable("BL_PHOTOGRAPHS");
  if (folder.isEmpty()) return photographs;
  for (const QFileInfo& file : QDir(folder).entryInfoList({"*.jpg", "*.jpeg", "*.png"}, QDir::Files)) {
    const QImage image(file.filePath());
    if (!image.isNull())
      photographs.push_back(bitmapOf(image.scaled(900, 900, Qt::KeepAspectRatio, Qt::SmoothTransformation)));
  }
  return photographs;
}

/// BL_SEED chooses other cases than those that the code was developed on.
inline unsigned firstSeed() {
  return unsigned(qEnvironmentVariableIntValue("BL_SEED")) + 1;
}
