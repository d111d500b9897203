#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QToolTip>
#include <algorithm>
#include <ranges>

#include "browser/grid_selection.h"
#include "browser/thumbnail_grid.h"
#include "platform/files/paths.h"
#include "platform/text.h"

// What the user does in a `CblThumbnailGrid`.

Qt::ArrowType arrowOfKey(int key) {
  switch (key) {
    case Qt::Key_Left:
      return Qt::LeftArrow;
    case Qt::Key_Right:
      return Qt::RightArrow;
    case Qt::Key_Up:
      return Qt::UpArrow;
    case Qt::Key_Down:
      return Qt::DownArrow;
    default:
      return Qt::NoArrow;
  }
}

void CblThumbnailGrid::select(EblItemFilter filter) {
  changeElements([&](CblRotatableElement& element) { element.isSelected = passesFilter(element, filter); });
}

void CblThumbnailGrid::deselectAll() {
  if (count(EblItemFilter::selected) > 0)
    changeElements([](CblRotatableElement& element) { element.isSelected = false; });
}

void CblThumbnailGrid::selectElementByPath(const std::string& path) {
  const CblRotatableElement* chosen = findItemByPath(path);
  if (!chosen) return;
  scrollToCell(*chosen);
  changeElements([&](CblRotatableElement& element) { element.isSelected = &element == chosen; });
}

void CblThumbnailGrid::pick(const CblRotatableElement& element) {
  changeElements([&](CblRotatableElement& other) { other.isSelected = &other == &element; });
}

void CblThumbnailGrid::moveSelection(Qt::ArrowType arrow) {
  emit touched();
  const auto isSelected = &CblRotatableElement::isSelected;
  const auto first = std::ranges::find_if(elements_, isSelected);
  std::optional<std::size_t> target;
  if (first == elements_.end()) {
    target =
        std::size_t(std::ranges::find(elements_, false, &CblRotatableElement::isHidden) - elements_.begin());
  } else if (isOrdered() && arrow == Qt::LeftArrow) {
    target = std::size_t(first - elements_.begin()) - 1;
  } else if (isOrdered() && arrow == Qt::RightArrow) {
    target = std::size_t(elements_.rend() -
                         std::ranges::find_if(elements_.rbegin(), elements_.rend(), isSelected));
  } else {
    target = findElementInDirection(elements_, {shape_.width(), shape_.height()}, arrow);
  }
  if (!target || *target >= elements_.size()) return;
  scrollToCell(elements_[*target]);
  pick(elements_[*target]);
}

const CblRotatableElement* CblThumbnailGrid::elementAt(QPoint place) const {
  if (!viewport()->rect().contains(place)) return nullptr;
  const QPoint onSheet = toSheet(place);
  for (const CblRotatableElement& element : elements_ | std::views::reverse) {
    if (!element.isHidden && QRect(element.place, QSize(shape_.width(), shape_.height())).contains(onSheet))
      return &element;
  }
  return nullptr;
}

void CblThumbnailGrid::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  emit touched();
  const bool hasShift = event->modifiers() & Qt::ShiftModifier,
             hasControl = event->modifiers() & Qt::ControlModifier;
  const CblRotatableElement* hit = elementAt(event->pos());
  trackHover(event->pos());
  gesture_ = {toSheet(event->pos()), hit ? hit->file.path : std::string()};
  if (!hit) {
    if (!hasShift && !hasControl) deselectAll();
  } else if (hasShift && isOrdered()) {
    selectRange(elements_, std::size_t(hit - elements_.data()));
    noteChange();
  } else if (hasControl) {
    changeElement(hit->file.path,
                  [](CblRotatableElement& element) { element.isSelected = !element.isSelected; });
  } else if (hit->isSelected) {
    // The others stay selected, since they may be about to be dragged.
    gesture_->picksOnRelease = true;
  } else {
    pick(*hit);
  }
}

void CblThumbnailGrid::mouseMoveEvent(QMouseEvent* event) {
  // A menu or dialog that opened during the gesture has got the release.
  if (gesture_ && !(event->buttons() & Qt::LeftButton)) {
    gesture_.reset();
    viewport()->update();
  }
  if (!gesture_) return trackHover(event->pos());
  if (gesture_->path.empty()) return trackBand(event->pos());
  const QPoint way = toSheet(event->pos()) - gesture_->start;
  if (way.manhattanLength() >= QApplication::startDragDistance()) startItemDrag();
}

void CblThumbnailGrid::mouseReleaseEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton || !gesture_) return;
  const Gesture gesture = *std::exchange(gesture_, {});
  if (const CblRotatableElement* pressed = findItemByPath(gesture.path)) {
    if (gesture.picksOnRelease) pick(*pressed);
    return;
  }
  changeElements([&](CblRotatableElement& element) {
    element.isSelected |= !element.isHidden && gesture.band.intersects(partsOf(element).cell);
  });
}

void CblThumbnailGrid::mouseDoubleClickEvent(QMouseEvent* event) {
  const CblRotatableElement* hit = elementAt(event->pos());
  const bool isPlain = !(event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier));
  if (event->button() != Qt::LeftButton || !isPlain || !hit || !hit->isSelected)
    return mousePressEvent(event);
  emit activated(pictureOf(*hit));
}

/// The menu is the owner's. What it does to the selected pictures must be done to the one that was clicked.
void CblThumbnailGrid::contextMenuEvent(QContextMenuEvent* event) {
  const CblRotatableElement* hit = elementAt(event->pos());
  if (event->reason() == QContextMenuEvent::Mouse && hit && !hit->isSelected) {
    emit touched();
    pick(*hit);
  }
  event->ignore();
}

void CblThumbnailGrid::keyPressEvent(QKeyEvent* event) {
  const int key = event->key();
  const auto selected = std::ranges::find_if(elements_, &CblRotatableElement::isSelected);
  if (arrowOfKey(key) != Qt::NoArrow) {
    moveSelection(arrowOfKey(key));
  } else if ((key == Qt::Key_Home || key == Qt::Key_End) && count(EblItemFilter::all) > 0) {
    emit touched();
    const ListedPictures shown = pictures();
    selectElementByPath((key == Qt::Key_Home ? shown.front() : shown.back()).path);
  } else if ((key == Qt::Key_Return || key == Qt::Key_Enter) && selected != elements_.end()) {
    emit activated(pictureOf(*selected));
  } else {
    QAbstractScrollArea::keyPressEvent(event);
  }
}

bool CblThumbnailGrid::viewportEvent(QEvent* event) {
  if (event->type() == QEvent::Leave) emit hovered({}, {});
  if (event->type() != QEvent::ToolTip) return QAbstractScrollArea::viewportEvent(event);
  const auto& request = *static_cast<QHelpEvent*>(event);
  const CblRotatableElement* element = elementAt(request.pos());
  event->setAccepted(element != nullptr);
  if (!element) return true;
  QString text = QString::fromStdString(textFromBytes(getFileNamePart(element->file.path))).toHtmlEscaped();
  if (element->readability == Readability::damaged) text += "<br>Die Datei ist beschädigt.";
  if (element->readability == Readability::refused) text += "<br>Die Datei lässt sich hier nicht öffnen.";
  if (!element->caption.empty()) text += "<br>" + QString::fromStdString(element->caption).toHtmlEscaped();
  QToolTip::showText(request.globalPos(), "<p style='white-space:pre'>" + text + "</p>", viewport(),
                     toViewport(partsOf(*element).cell));
  return true;
}

void CblThumbnailGrid::trackHover(QPoint place) {
  const CblRotatableElement* element = elementAt(place);
  if (!element) return emit hovered({}, {});
  const QRectF picture = partsOf(*element).picture(*element, thumbnailOf(element->file.path));
  const QPointF inside = QPointF(toSheet(place)) - picture.topLeft();
  emit hovered(pictureOf(*element), {std::clamp(inside.x() / picture.width(), 0.0, 1.0),
                                     std::clamp(inside.y() / picture.height(), 0.0, 1.0)});
}

void CblThumbnailGrid::trackBand(QPoint place) {
  const QPoint corner = toSheet(place);
  gesture_->band = QRect::span(gesture_->start, corner);
  scrollTo({corner, QSize(1, 1)});
  viewport()->update();
}

void CblThumbnailGrid::startItemDrag() {
  constexpr double imageOpacity = 0.6;
  const Gesture gesture = *std::exchange(gesture_, {});
  changeElement(gesture.path, [](CblRotatableElement& element) { element.isSelected = true; });
  PictureDrag drag{dragKind_, {}};
  QRect area;
  for (const CblRotatableElement* element : inReadingOrder()) {
    if (!passesFilter(*element, EblItemFilter::selected)) continue;
    const QRect cell = partsOf(*element).cell;
    const QPoint offset = gesture.start - cell.topLeft() - QPoint(cell.width() / 2, cell.height() / 2);
    drag.pictures.push_back({element->file.path, element->orientation, {offset.x(), offset.y()}});
    if (cell.intersects(seenArea())) area |= cell;
  }
  if (area.isEmpty()) return;
  QPixmap image(area.size() * devicePixelRatio());
  image.setDevicePixelRatio(devicePixelRatio());
  image.fill(Qt::transparent);
  QPainter painter(&image);
  painter.setOpacity(imageOpacity);
  painter.translate(-area.topLeft());
  paintCells(painter, area, EblItemFilter::selected);
  painter.end();
  startPictureDrag(*this, drag, image, gesture.start - area.topLeft());
}
