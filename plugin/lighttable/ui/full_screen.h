#pragma once

#include "lighttable/ui/zoom_pane.h"
#include "widgets/dialog.h"

/// One picture alone on the whole screen, until Escape or a click.
class FullScreenView : public CblDialog {
 public:
  /// The layout gives the size of the picture and the colours of the ground.
  FullScreenView(QWidget* owner, const PictureSupply& supply, const LightTableLayout& layout);

  /// The arrow keys step through the grid. The answer is the path that was shown last.
  std::string showFullScreen(const CblThumbnailGrid& grid, const std::string& path);
  void showFullScreen(std::shared_ptr<const LargePicture> pixels);

  CblPreviewZoomPane& view() const { return *view_; }

 private:
  bool followsContent() const override { return false; }
  void keyPressEvent(QKeyEvent* event) override;
  void stepZoomImage(int direction);
  void setBackground(EblBackgroundChoice choice);

  CblPreviewZoomPane* view_;
  const CblThumbnailGrid* grid_ = nullptr;
  RgbColor userColor_;
};
