#pragma once

#include <QPainter>
#include <QPdfWriter>
#include <functional>
#include <memory>
#include <string>

#include "imaging/row_source.h"
#include "platform/progress.h"
#include "print/job/printer_setup.h"
#include "print/painter/page_painter.h"

/// Paints pages into a PDF file that exists only after `finish`. All operations throw `WorkFailed` or
/// `WorkCancelled`.
class PageWriter {
 public:
  /// With a `printer`, which must outlive this, landscape pages are turned upright.
  PageWriter(const std::string& path, const std::string& title, const PrinterSetup* printer,
             Progress& progress);
  ~PageWriter();

  /// The result is null for a file that the user keeps.
  const PrinterSetup* printer() const { return printer_; }
  /// The pixels per inch that a picture gets here when it has `own` itself.
  double resolutionFor(double own) const;

  void addPage(const Page& page, PagePainter& painter);
  /// `paint` counts in millimetres from the sheet's corner.
  void addPage(const Paper& paper, const std::function<void(QPainter&)>& paint);
  /// Draws RGB rows of 8 bits over `place`, for `PageSources::drawPicture`. Only one strip is in memory.
  void drawRows(QPainter& painter, Rows rows, const QRectF& place);
  void finish();

 private:
  class File;
  void check() const;

  const PrinterSetup* printer_;
  Progress& progress_;
  std::unique_ptr<File> file_;
  QPdfWriter pdf_;
  QPainter painter_;
};

/// Where the part of a picture lies, whose sides count as 1, in `PageSources::drawPicture`.
inline QRectF placeOfPart(const DoubleRect& fractions, const VisiblePart& visible) {
  return {fractions.x * visible.width, fractions.y * visible.height, fractions.width * visible.width,
          fractions.height * visible.height};
}
