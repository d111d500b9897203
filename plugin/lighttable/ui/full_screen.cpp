#include "lighttable/ui/full_screen.h"

#include <QKeyEvent>
#include <QLayout>
#include <QScreen>

#include "browser/thumbnail_grid.h"

FullScreenView::FullScreenView(QWidget* owner, const PictureSupply& supply, const LightTableLayout& layout)
    : CblDialog(owner, "Ganzer Bildschirm"), userColor_(layout.userColor) {
  constexpr int viewItem = 1523;
  setWindowFlags(Qt::Window);
  setContent(control<CblPreviewZoomPane>(viewItem, &supply));
  QWidget::layout()->setContentsMargins({});
  view_ = item<CblPreviewZoomPane>(*this, viewItem);
  view_->setZoomSize(layout.zoomSize);
  view_->setAccessibleName(windowTitle());
  setBackground(layout.background);
  connect(view_, &CblPreviewZoomPane::clicked, this, [this] { endDialog(0); });
  // The first picture is read for this size, before the window is there.
  setGeometry((owner ? owner : this)->screen()->geometry());
  view_->resize(size());
  setWindowState(Qt::WindowFullScreen);
}

std::string FullScreenView::showFullScreen(const CblThumbnailGrid& grid, const std::string& path) {
  grid_ = &grid;
  view_->showItemInZoom(grid, path);
  runModal();
  return view_->item().file.path;
}

void FullScreenView::showFullScreen(std::shared_ptr<const LargePicture> pixels) {
  view_->showPixels(std::move(pixels));
  runModal();
}

void FullScreenView::keyPressEvent(QKeyEvent* event) {
  const int key = event->key();
  const Qt::ArrowType arrow = arrowOfKey(key);
  if (arrow != Qt::NoArrow) {
    stepZoomImage(arrow == Qt::LeftArrow || arrow == Qt::UpArrow ? -1 : 1);
  } else if (event->modifiers() & Qt::ControlModifier && key >= Qt::Key_5 && key <= Qt::Key_8) {
    setBackground(EblBackgroundChoice(int(EblBackgroundChoice::white) + key - Qt::Key_5));
  } else {
    CblDialog::keyPressEvent(event);
  }
}

void FullScreenView::stepZoomImage(int direction) {
  if (!grid_ || grid_->elements().empty()) return;
  const std::string& shown = view_->item().file.path;
  // The shown file may have left its folder meanwhile.
  const CblRotatableElement* next =
      grid_->findItemByPath(shown) ? grid_->getNextElement(shown, direction) : &grid_->elements().front();
  if (next) view_->showItemInZoom(*grid_, next->file.path, direction);
}

void FullScreenView::setBackground(EblBackgroundChoice choice) {
  const RgbColor color = backgroundColor(choice, userColor_);
  view_->setGround({color.red, color.green, color.blue});
}
