#pragma once

#include <QImage>
#include <QLabel>

/// Shows the picture in a file and the file's size, beside the list of a file chooser.
class ImageFilePreview : public QWidget {
 public:
  ImageFilePreview();
  void showFile(const QString& path);

 private:
  void showPicture(const QString& path, const QImage& picture);

  QString path_;  ///< of the file chosen last; pictures of others arrive too late
  QLabel* picture_;
  QLabel* size_;
};
