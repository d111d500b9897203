#pragma once

#include <QAbstractScrollArea>
#include <cstdint>
#include <string>
#include <vector>

#include "widgets/background_work.h"

struct ExifLine {
  std::string label, value;
  std::uint16_t directory = 0;  ///< as in `ExifField`; it decides the line's colour
};
using ExifLines = std::vector<ExifLine>;

enum class ExifChoice { all, summary };

/// The fields that the file has, in the order of the table. The summary has short labels.
ExifLines readExifLines(const std::string& path, ExifChoice choice = ExifChoice::all);
int exifLineHeight(const QFontMetrics& font);
/// Paints from the top of `area` as many lines as there is room for.
void renderExifLines(QPainter& painter, const ExifLines& lines, const QRect& area, int labelWidth,
                     const QPalette& palette);

/// Lists the EXIF, GPS and Print Image Matching fields of a file. It reads on a worker.
class CblExifInfoPane : public QAbstractScrollArea {
 public:
  CblExifInfoPane();

  /// An empty path empties the pane.
  void setExifFile(const std::string& path);
  const ExifLines& lines() const { return lines_; }

  QSize sizeHint() const override { return {520, 400}; }

 protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  void updateScrollBars();

  ExifLines lines_;
  bool isRead_ = false;
  BackgroundWork reading_;
};
