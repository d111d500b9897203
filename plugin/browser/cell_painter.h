#pragma once

#include <QFont>
#include <QImage>
#include <QPalette>
#include <QRect>

#include "browser/grid_element.h"
#include "thumbnails/thumbnail_sizes.h"

class QPainter;

/// Where the parts of an element's cell lie.
struct CellParts {
  CellParts(const CblRotatableElement& element, const CellShape& shape);

  /// The picture keeps its shape in the middle of the square.
  QRect picture(const CblRotatableElement& element, const QImage& thumbnail) const;

  QRect cell, badge, square, nameLine, captionLine;
};

/// Paints cells. It keeps the fonts and colours that all of them share.
class CellPainter {
 public:
  CellPainter(QPainter& painter, const CellShape& shape, const QPalette& palette);

  /// `thumbnail` is unturned, and null while there is none.
  void draw(const CblRotatableElement& element, const QImage& thumbnail) const;

 private:
  void drawTypeBadge(const CblRotatableElement& element, const QRect& badge) const;
  void drawPlaceholder(const CblRotatableElement& element, const QRect& square) const;
  void drawProgress(float fraction, const QRect& square) const;
  void drawLine(const std::string& text, const QRect& line, const QColor& color) const;

  QPainter& painter_;
  CellShape shape_;
  QPalette palette_;
  QFont lineFont_, badgeFont_;
};
