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

  /// With the dabs; line-planar.
  ImageView<const std::uint8_t> pixels() const { return pixels_.view(); }
  /// Of the preview's size, and transparent where nothing was painted.
  const QImage& screenPicture() const { return screen_; }

  void paint(const CloneDab& dab, const BrushMask& mask);
  /// Brings the dabs since the last call into `screenPicture`.
  void show();

 private:
  const Workbench& workbench_;
  Image<std::uint8_t> pixels_;
  QImage screen_;
  QRect unshown_;
};
