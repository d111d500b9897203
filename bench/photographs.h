#pragma once

#include <QDir>
#include <QImageReader>
#include <cstring>
#include <vector>

#include "imaging/bitmap.h"

/// Reads the JPEG and PNG files of the folder that BL_PHOTOGRAPHS names, at 900 pixels; none without it.
inline std::vector<Bitmap> readPhotographs() {
  std::vector<Bitmap> photographs;
  const QString folder = qEnvironmentVariable("BL_PHOTOGRAPHS");
  if (folder.isEmpty()) return photographs;
  for (const QFileInfo& file : QDir(folder).entryInfoList({"*.jpg", "*.jpeg", "*.png"}, QDir::Files)) {
    const QImage image = QImage(file.filePath())
                             .scaled(900, 900, Qt::KeepAspectRatio, Qt::SmoothTransformation)
                             .convertToFormat(QImage::Format_RGB888);
    if (image.isNull()) continue;
    Bitmap& bitmap = photographs.emplace_back(image.width(), image.height(), 24);
    for (int y = 0; y < image.height(); ++y)
      std::memcpy(bitmap.row(y).data(), image.scanLine(y), bitmap.row(y).size());
  }
  return photographs;
}

/// BL_SEED chooses other cases than those that the code was developed on.
inline unsigned firstSeed() {
  return unsigned(qEnvironmentVariableIntValue("BL_SEED")) + 1;
}
