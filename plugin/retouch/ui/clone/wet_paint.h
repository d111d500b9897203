#pragma once

#include <QImage>

#include "retouch/clone/clone_dab.h"
#include "workbench/workbench.h"

/// Dabs on a copy of the preview, which stand on the screen until the preview has the strokes itself. Places
/// are preview pixels before the picture is mirrored and turned.
class WetPaint {
 public:
  /// The workbench has a preview.
  explicit WetPaint(const Workbench& workbench);

  /// Tells whether it still lies on the same part of the picture.
  bool fits(const PreviewGeometry& preview) const {
    return preview.area == geometry_.area && preview.shown == geometry_.shown;
  }

  /// The pixels show the dabs, and are line-planar.
  ImageView<const std::uint8_t> pixels() const { return pixels_.view(); }
  /// Covers the preview only where it was painted on.
  void draw(QPainter& painter) const;

  void paint(const CloneDab& dab, const BrushMask& mask);
  /// Brings the dabs since the last call into what `draw` draws.
  void show();

 private:
  const Workbench& workbench_;
  const PreviewGeometry geometry_;
  Image<std::uint8_t> pixels_;
  QImage screen_;
  QRect shown_, unshown_;
};
