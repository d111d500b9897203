#include "qtdialogs/profiling/ui/target_sheet.h"

#include <algorithm>

#include "qtdialogs/profiling/profiling_patches.h"

namespace {

void paintPatches(QPainter& painter, const std::vector<Vector3>& patches, const PatchLayout& layout,
                  const QRect& grid) {
  const int side = grid.width() / layout.columns;
  const auto cell = [&](int index) {
    return QRect(grid.left() + index % layout.columns * side, grid.top() + index / layout.columns * side,
                 side, side);
  };
  // A short last row ends in black, so that the scan shows all four corners.
  painter.fillRect(cell(layout.columns * layout.rows - 1), Qt::black);
  for (int index = 0; const Vector3& patch : patches) {
    const Vector3 rgb = printedColorOf(patch);
    painter.fillRect(cell(index++), QColor(qRound(255 * rgb[0]), qRound(255 * rgb[1]), qRound(255 * rgb[2])));
  }
  painter.setPen(QPen(Qt::black, 2, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
  painter.drawRect(grid);
}

void paintNotes(QPainter& painter, const TargetNotes& notes, const QRect& grid, int lineHeight) {
  const auto write = [&](const QRect& place, const QString& text, Qt::Alignment side = Qt::AlignLeft) {
    painter.drawText(place, int(side), painter.fontMetrics().elidedText(text, Qt::ElideRight, place.width()));
  };
  const auto line = [&](int number, int half, int halves = 1) {
    return QRect(grid.left() + half * grid.width() / 2, grid.bottom() + (2 + number) * lineHeight,
                 halves * grid.width() / 2, lineHeight);
  };
  painter.setPen(Qt::gray);
  write({grid.left(), grid.top() - 3 * lineHeight, grid.width(), lineHeight}, "Gedruckt mit " + notes.program,
        Qt::AlignHCenter);
  write(line(0, 0), "Drucker: " + notes.printer);
  write(line(0, 1), "Tinten: " + notes.inks);
  write(line(1, 0), "Papier: " + notes.paper);
  write(line(1, 1), "Datum: " + notes.date);
  write(line(2, 0, 2), "Einstellungen: " + notes.settings);
}

}  // namespace

Sheet targetSheet(const TargetNotes& notes, QSizeF paperSize) {
  const double scale = std::min(std::max(210 / paperSize.width(), 297 / paperSize.height()), 1.0);
  return [notes, scale](QPainter& painter, const QRect& page) {
    const std::vector<Vector3> patches = makeProfilingPatches();
    const PatchLayout layout = layOutPatches(int(patches.size()));
    setSheetFont(painter, 8);
    const int lineHeight = painter.fontMetrics().height();
    const int width = int(page.width() * scale), height = int(page.height() * scale) - 8 * lineHeight;
    const int side =
        std::max(std::min(int(width * 0.9 / layout.columns), int(height * 0.95 / layout.rows)), 1);
    const QSize size(layout.columns * side, layout.rows * side);
    const QRect grid(
        page.topLeft() + QPoint((width - size.width()) / 2, (height - size.height()) / 2 + 3 * lineHeight),
        size);
    paintPatches(painter, patches, layout, grid);
    paintNotes(painter, notes, grid, lineHeight);
  };
}
