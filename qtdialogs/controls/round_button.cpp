/*
 * Draws an icon inside a rounded outline and accepts clicks only there. Painting and hit test both
 * take the outline from `shape`, which follows the present size, so they can't drift apart.
 */
#include "qtdialogs/controls/round_button.h"

#include <QPainter>
#include <algorithm>

#include "widgets/look/look.h"

// The comparison with 1 comes before the clamp: 1 becomes 0, while 1.5 becomes 1, a full ellipse.
CblRoundButton::CblRoundButton(double roundness, QWidget* parent)
    : QAbstractButton(parent), roundness_(roundness == 1 ? 0 : std::clamp(roundness, 0.0, 1.0)) {
  // Makes Qt repaint when the mouse enters or leaves, which the lighter ground in `paintEvent`
  // depends on.
  setAttribute(Qt::WA_Hover);
  setFocusPolicy(Qt::TabFocus);
}

QPainterPath CblRoundButton::shape() const {
  QPainterPath path;
  // One pixel less on each side leaves room for the border's pen.
  path.addRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), 100 * roundness_, 100 * roundness_,
                      Qt::RelativeSize);
  return path;
}

bool CblRoundButton::hitButton(const QPoint& place) const {
  // Tests the middle of the pixel, not its upper left corner.
  return shape().contains(place + QPointF(0.5, 0.5));
}

void CblRoundButton::paintEvent(QPaintEvent*) {
  constexpr int hoverLightness = 125;
  QPainter painter(this);
  painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
  if (!isEnabled()) painter.setOpacity(disabledOpacity);
  const QPainterPath outline = shape();
  const QColor ground = palette().color(isDown() ? QPalette::Base : QPalette::Button);
  painter.fillPath(outline, isEnabled() && underMouse() ? ground.lighter(hoverLightness) : ground);
  painter.setClipPath(outline);
  painter.drawPixmap(rect(), icon().pixmap(iconSize(), devicePixelRatio()));
  // The clip would cut off the outer half of the border.
  painter.setClipping(false);
  painter.strokePath(outline, QPen(hasFocus() ? palette().highlight() : palette().mid(), 1));
}

Node roundButton(int id, const Art& art, double roundness, int side) {
  // Captures by value, because `make` runs after the arguments are gone.
  return {.id = id, .make = [=] {
            auto* button = new CblRoundButton(roundness);
            button->setIcon(art.icon());
            button->setIconSize({side, side});
            button->setFixedSize(side, side);
            return button;
          }};
}
