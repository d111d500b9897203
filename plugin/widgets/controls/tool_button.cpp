#include "widgets/controls/tool_button.h"

#include <QMouseEvent>
#include <QPainter>
#include <QTimer>
#include <algorithm>
#include <chrono>

#include "widgets/look/look.h"

using namespace std::chrono_literals;

static constexpr int symbolSize = 24;
/// The corner takes at most this share of a side, so that the middle of a small button is no part of it.
static constexpr double cornerShare = 0.375;

CblToolButton::CblToolButton(const QIcon& symbol) {
  setIcon(symbol);
  setIconSize({symbolSize, symbolSize});
  setFocusPolicy(Qt::TabFocus);
  setAttribute(Qt::WA_Hover);
}

void CblToolButton::setInUse(bool inUse) {
  isInUse_ = inUse;
  update();
}

void CblToolButton::setOpensMenu(bool opensMenu) {
  if (std::exchange(opensMenu_, opensMenu) != opensMenu) update();
}

QSize CblToolButton::sizeHint() const {
  int padding = iconSize().height() < symbolSize ? 6 : 8;
  return iconSize() + QSize(padding, padding);
}

void CblToolButton::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  QColor accent = palette().highlight().color();
  QColor fill = Qt::transparent;
  if (isChecked() || isDown()) {
    fill = palette().base().color();
  } else if (underMouse() && isEnabled()) {
    fill = palette().button().color();
  }
  painter.setBrush(fill);
  bool isReachedByKey = hasFocus() && window()->testAttribute(Qt::WA_KeyboardFocusChange);
  painter.setPen(isReachedByKey ? QPen(palette().text(), 1) : isChecked() ? QPen(accent, 1) : Qt::NoPen);
  painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), cornerRadius, cornerRadius);

  QRect symbol({}, iconSize());
  symbol.moveCenter(rect().center());
  icon().paint(&painter, symbol, Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
  painter.setPen(Qt::NoPen);
  if (opensMenu_) {
    painter.setBrush(palette().brush(isEnabled() ? QPalette::Dark : QPalette::Mid));
    const QPointF corner(width() - 2, height() - 2);
    painter.drawPolygon(QPolygonF({corner, corner - QPointF(5, 0), corner - QPointF(0, 5)}));
  }
  if (!isInUse_) return;
  painter.setBrush(accent.lighter(130));
  painter.drawRoundedRect(QRectF(width() / 2.0 - 7, height() - 3, 14, 2), 1, 1);
}

CblStateButton::CblStateButton(std::vector<QIcon> symbols)
    : CblToolButton(symbols.at(0)), symbols_(std::move(symbols)) {}

void CblStateButton::setState(int state) {
  state_ = std::clamp(state, 0, static_cast<int>(symbols_.size()) - 1);
  setIcon(symbols_[state_]);
}

CblSplitButton::CblSplitButton(MenuEntries entries) {
  setOpensMenu(true);
  setEntries(std::move(entries));
  setContextMenuPolicy(Qt::PreventContextMenu);
  auto* longPress = new QTimer(this);
  longPress->setSingleShot(true);
  connect(this, &QAbstractButton::pressed, longPress, [=] { longPress->start(400ms); });
  connect(longPress, &QTimer::timeout, this, [this] {
    if (isDown()) offerEntries();
  });
}

void CblSplitButton::setEntries(MenuEntries entries) {
  entries_ = std::move(entries);
  bool keepsChoice = choice_ != 0 && std::ranges::count(entries_, choice_, &MenuEntry::id) != 0;
  if (!entries_.empty()) setChoice(keepsChoice ? choice_ : entries_[0].id);
}

void CblSplitButton::setChoice(int id) {
  choice_ = id;
  for (MenuEntry& entry : entries_) {
    entry.checked = entry.id == id;
    if (entry.checked && !entry.icon.isNull()) setIcon(entry.icon);
  }
}

void CblSplitButton::offerEntries() {
  setDown(false);
  int chosen = choosePopupEntry(*this, entries_);
  if (chosen == 0) return;
  setChoice(chosen);
  emit clicked();
}

void CblSplitButton::mousePressEvent(QMouseEvent* event) {
  const double cornerSize = height() * cornerShare;
  bool isInCorner =
      event->position().x() > width() - cornerSize && event->position().y() > height() - cornerSize;
  if (isInCorner || event->button() == Qt::RightButton) return offerEntries();
  CblToolButton::mousePressEvent(event);
}

void CblSplitButton::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Down) return offerEntries();
  CblToolButton::keyPressEvent(event);
}
