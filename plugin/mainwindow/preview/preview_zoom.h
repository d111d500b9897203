#pragma once

#include <QObject>
#include <QSize>
#include <optional>

#include "imaging/geometry/preview_geometry.h"
#include "mainwindow/preview/zoom_steps.h"

class Session;

/// Which part of the picture the preview is to show, and with how many pixels. Areas are inches.
class PreviewZoom : public QObject {
  Q_OBJECT
 public:
  explicit PreviewZoom(const Session& session) : session_(session) {}

  /// Pixels of the screen that the preview may fill.
  void setRoom(QSize room);
  /// It has no pixels while there is no room.
  PreviewGeometry geometry() const { return geometryOf(area_); }
  bool isZoomed() const { return area_.has_value(); }
  /// What was asked to be shown; the whole picture has none.
  const std::optional<DoubleRect>& area() const { return area_; }
  int percent() const { return percentOf(geometry()); }
  ZoomRange range() const { return {.base = percentOf(geometryOf({}))}; }

  /// What the preview would show around `centre` at this zoom.
  DoubleRect areaAt(DoublePoint centre, int percent) const;
  /// Shows at least `area`, as far as the largest zoom allows.
  void zoomToImageRect(const DoubleRect& area);
  void zoomPreviewToFrame();
  void zoomInAtPoint(DoublePoint centre);
  /// About the middle of what is shown; without `percent` by one step.
  void zoomPreviewOut(std::optional<int> percent = {});
  /// One step in or out, with `place` staying where it is on the screen.
  void stepAround(DoublePoint place, bool inwards);
  /// Shows another part at the same zoom.
  void centreOn(DoublePoint centre);
  void leaveZoomToFrame() { change({}); }

 signals:
  void changed();
  void roomChanged();

 private:
  PreviewGeometry geometryOf(const std::optional<DoubleRect>& area) const;
  int percentOf(const PreviewGeometry& geometry) const;
  DoubleRect picture() const;
  /// Gives an area of this size, as far as the picture has it.
  DoubleRect areaAround(DoublePoint centre, DoublePoint size) const;
  /// Before the picture is turned.
  QSize unturnedRoom() const;
  void change(const std::optional<DoubleRect>& area);

  const Session& session_;
  QSize room_{0, 0};
  std::optional<DoubleRect> area_;
};
