#include "widgets/picture/picture_view.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

#include "widgets/input/held_keys.h"
#include "widgets/input/modal_scope.h"
#include "widgets/look/look.h"
#include "widgets/picture/scaled_picture.h"

static constexpr double largestZoom = 32;
static constexpr double zoomPerNotch = 1.25;

PictureView::PictureView(QSize smallest) : ground_(pictureGround) {
  setMinimumSize(smallest);
  setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
  setAttribute(Qt::WA_OpaquePaintEvent);
  setMouseTracking(true);
  setFocusPolicy(Qt::ClickFocus);
  watchHeldKeys(*this, [this](Qt::Key, bool) {
    modifiers_ = heldModifiers();
    if (underMouse()) showToolState();
  });
}

void PictureView::setPicture(const QImage& picture, const OrientationEntry& orientation) {
  QSize before = pictureSize();
  picture_ = picture;
  orientation_ = orientation;
  scaled_ = {};
  if (pictureSize() != before) zoomToFit();
  update();
}

QSize PictureView::pictureSize() const {
  return orientation_.turn ? picture_.size().transposed() : picture_.size();
}

void PictureView::setOverlay(Overlay paint) {
  overlay_ = std::move(paint);
  update();
}

void PictureView::setTool(PictureTool* tool) {
  if (tool != tool_) held_ = Qt::NoButton;
  tool_ = tool;
  showToolState();
}

void PictureView::setMargin(int margin) {
  margin_ = margin;
  changeView();
}

void PictureView::setGround(const QColor& color) {
  ground_ = color;
  update();
}

double PictureView::fittingZoom() const {
  if (picture_.isNull()) return 1;
  QSizeF room = QSizeF(size() - QSize(2 * margin_, 2 * margin_)).expandedTo({1, 1}) * devicePixelRatio();
  return std::min(room.width() / pictureSize().width(), room.height() / pictureSize().height());
}

double PictureView::zoom() const {
  return zoom_.value_or(fittingZoom());
}

void PictureView::setZoom(double zoom, std::optional<QPointF> fixed) {
  QPointF middle = pictureToView().inverted().map(QRectF(rect()).center());
  QPointF anchor = fixed.value_or(middle);
  double before = this->zoom();
  zoom_ = std::clamp(zoom, std::min(fittingZoom(), 1.0) / 16, std::max(largestZoom, fittingZoom()));
  centreOn(anchor + (middle - anchor) * before / *zoom_);
}

void PictureView::zoomToFit() {
  zoom_.reset();
  changeView();
}

void PictureView::centreOn(QPointF place) {
  centre_ = place;
  changeView();
}

/// Keeps the picture in the view: in its middle along a side that fits, without a gap along one that doesn't.
void PictureView::changeView() {
  QSizeF seen = QSizeF(sizeOnScreen()) / zoom();
  auto limited = [](double centre, double view, double whole) {
    return view >= whole ? whole / 2 : std::clamp(centre, view / 2, whole - view / 2);
  };
  centre_ = {limited(centre_.x(), seen.width(), pictureSize().width()),
             limited(centre_.y(), seen.height(), pictureSize().height())};
  update();
  emit viewChanged();
}

QSize PictureView::sizeOnScreen() const {
  return size() * devicePixelRatio();
}

QRect PictureView::placeOnScreen() const {
  QPointF centre = zoom_ ? centre_ : QRectF({}, pictureSize()).center();
  QPointF corner = QRectF({}, sizeOnScreen()).center() - centre * zoom();
  return {corner.toPoint(), (pictureSize() * zoom()).expandedTo({1, 1})};
}

QTransform PictureView::pictureToView() const {
  if (picture_.isNull()) return {};
  QRectF place = placeOnScreen();
  double ratio = devicePixelRatio();
  return QTransform::fromTranslate(place.x() / ratio, place.y() / ratio)
      .scale(place.width() / pictureSize().width() / ratio, place.height() / pictureSize().height() / ratio);
}

void PictureView::resizeEvent(QResizeEvent*) {
  changeView();
}

void PictureView::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  if (picture_.isNull()) return painter.fillRect(rect(), ground_);

  QRect place = placeOnScreen();
  QRect part = place & QRect({}, sizeOnScreen());
  // A picture that was made for this place goes to the screen without a copy in between.
  bool isReady = orientation_ == OrientationEntry() && place.size() == picture_.size() &&
                 picture_.devicePixelRatio() == 1;
  if (!isReady && (scaled_.isNull() || place != scaledPlace_ || part != scaledPart_)) {
    scaled_ = scalePicturePart(picture_, orientation_, place.size(), part.translated(-place.topLeft()));
    scaled_.setDevicePixelRatio(1);
    scaledPlace_ = place;
    scaledPart_ = part;
  }
  painter.scale(1 / devicePixelRatio(), 1 / devicePixelRatio());
  QRegion ground = QRect({}, sizeOnScreen() + QSize(1, 1));
  if (isReady || !scaled_.isNull()) ground -= part;
  for (const QRect& piece : ground) painter.fillRect(piece, ground_);
  painter.setCompositionMode(QPainter::CompositionMode_Source);
  painter.drawImage(isReady ? place.topLeft() : part.topLeft(), isReady ? picture_ : scaled_);
  painter.setCompositionMode(QPainter::CompositionMode_SourceOver);

  painter.setRenderHint(QPainter::Antialiasing);
  painter.setTransform(pictureToView());
  double pixelsPerPoint = pointer().pixelsPerPoint;
  painter.save();
  if (overlay_) overlay_(painter, pixelsPerPoint);
  painter.restore();
  if (tool_) tool_->paint(painter, pixelsPerPoint);
}

PicturePointer PictureView::pointer(Qt::MouseButton button) const {
  return {pictureToView().inverted().map(mouse_), devicePixelRatio() / zoom(), button, modifiers_};
}

void PictureView::followPointer(const QMouseEvent& event) {
  mouse_ = event.position();
  modifiers_ = withAltSubstitute(event.modifiers());
}

void PictureView::showToolState() {
  bool wouldPan = isZoomable_ && !isFitted() && (!tool_ || isKeyOrButtonDown(Qt::Key_Space));
  if (isPanning_ || wouldPan) {
    setCursor(isPanning_ ? Qt::ClosedHandCursor : Qt::OpenHandCursor);
  } else {
    setCursor(tool_ && !picture_.isNull() ? tool_->cursor(pointer(held_)) : Qt::ArrowCursor);
  }
  update();
}

void PictureView::mousePressEvent(QMouseEvent* event) {
  if (picture_.isNull() || held_ || isPanning_) return;
  followPointer(*event);
  bool isHand = event->button() == Qt::LeftButton && (!tool_ || isKeyOrButtonDown(Qt::Key_Space));
  if (isHand || event->button() == Qt::MiddleButton) {
    isPanning_ = isZoomable_ && !isFitted();
  } else if (tool_) {
    held_ = event->button();
    qApp->installEventFilter(this);
    tool_->press(pointer(held_));
  }
  showToolState();
}

void PictureView::mouseMoveEvent(QMouseEvent* event) {
  if (picture_.isNull()) return;
  QPointF step = event->position() - mouse_;
  followPointer(*event);
  if (isPanning_) return centreOn(centre_ - step * pointer().pixelsPerPoint);
  // A menu or dialog that a press has opened gets the release.
  if (!(event->buttons() & held_)) held_ = Qt::NoButton;
  if (tool_ && held_) {
    tool_->drag(pointer(held_));
  } else if (tool_) {
    tool_->hover(pointer());
  }
  if (tool_) showToolState();
  emit pointerMoved(pointer().position);
}

void PictureView::mouseReleaseEvent(QMouseEvent* event) {
  followPointer(*event);
  isPanning_ = false;
  if (tool_ && event->button() == held_) tool_->release(pointer(std::exchange(held_, Qt::NoButton)));
  showToolState();
}

void PictureView::mouseDoubleClickEvent(QMouseEvent* event) {
  if (!tool_ || picture_.isNull() || event->button() != Qt::LeftButton) return mousePressEvent(event);
  followPointer(*event);
  tool_->doubleClick(pointer(event->button()));
  showToolState();
}

void PictureView::wheelEvent(QWheelEvent* event) {
  if (!isZoomable_ || picture_.isNull()) return event->ignore();
  mouse_ = event->position();
  double wanted = zoom() * std::pow(zoomPerNotch, event->angleDelta().y() / 120.0);
  bool reachesFit = wanted < zoom() && wanted <= fittingZoom() * 1.01;
  if (reachesFit) {
    zoomToFit();
  } else {
    setZoom(wanted, pointer().position);
  }
  showToolState();
}

/// While the pointer is here, the tool is offered the keys of whichever window is active.
void PictureView::enterEvent(QEnterEvent*) {
  qApp->installEventFilter(this);
}

void PictureView::leaveEvent(QEvent*) {
  if (held_) return;
  qApp->removeEventFilter(this);
  if (tool_) tool_->leave();
  update();
  emit pointerLeft();
}

bool PictureView::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() != QEvent::KeyPress || !event->spontaneous() || !watched->isWidgetType()) return false;
  return watched != this && offerKey(*static_cast<QKeyEvent*>(event), *static_cast<QWidget*>(watched));
}

void PictureView::keyPressEvent(QKeyEvent* event) {
  event->setAccepted(offerKey(*event, *this));
}

bool PictureView::offerKey(const QKeyEvent& key, const QWidget& receiver) {
  if (!takesInput(*this) || QApplication::activePopupWidget()) return false;
  bool isUsed = false;
  if (key.key() == Qt::Key_Escape) {
    bool wasDragging = std::exchange(held_, Qt::NoButton);
    isUsed = (tool_ && tool_->cancel()) || wasDragging;
  } else if (bool isTyping = receiver.testAttribute(Qt::WA_InputMethodEnabled); held_ || !isTyping) {
    isUsed = (tool_ && tool_->keyPress(key)) || (key.key() == Qt::Key_Space && takesSpaceBar());
  }
  if (isUsed) showToolState();
  return isUsed;
}
