#include "widgets/look/calm_style.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QComboBox>
#include <QDockWidget>
#include <QPainter>
#include <QProxyStyle>
#include <QStackedWidget>
#include <QStyleFactory>
#include <QStyleOption>
#include <QTabBar>
#include <algorithm>
#include <string>
#include <unordered_map>

#include "widgets/input/slip_guards.h"
#include "widgets/look/artwork.h"
#include "widgets/look/look.h"
#include "widgets/windows/dock_tabs.h"

namespace {

/// Fusion with flat controls. Where nothing is drawn here, Fusion does it in the same colours.
class CalmStyle : public QProxyStyle {
 public:
  CalmStyle() : QProxyStyle(QStyleFactory::create("Fusion")) {}

  using QProxyStyle::polish;
  void polish(QApplication* application) override;
  void polish(QWidget* widget) override;
  void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
  void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                   const QWidget* widget) const override;
  void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                          const QWidget* widget) const override;
  int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
  QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                         const QWidget* widget) const override;
  QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                       const QWidget* widget) const override;
  QRect subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const override;
  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* returnData) const override;
  QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override;

 private:
  SlipGuards slipGuards_;
};

QPen borderPen(const QStyleOption& option) {
  bool isFocused = option.state & QStyle::State_HasFocus;
  return QPen(isFocused ? option.palette.highlight() : option.palette.mid(), 1);
}

/// Buttons and fields stand out by their fill alone, until the keyboard is theirs.
QPen focusPen(const QStyleOption& option) {
  return option.state & QStyle::State_HasFocus ? borderPen(option) : Qt::NoPen;
}

/// A box with a border that is sharp at every scale.
void drawBox(QPainter& painter, const QRect& rect, const QBrush& fill, const QPen& border,
             double radius = cornerRadius) {
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(border);
  painter.setBrush(fill);
  double inset = border.style() == Qt::NoPen ? 0 : 0.5;
  painter.drawRoundedRect(QRectF(rect).adjusted(inset, inset, -inset, -inset), radius, radius);
  painter.restore();
}

void drawPolyline(QPainter& painter, const QPolygonF& points, const QBrush& color, double width) {
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(color, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.drawPolyline(points);
  painter.restore();
}

QBrush buttonFill(const QStyleOption& option) {
  QColor color = option.palette.button().color();
  if (!(option.state & QStyle::State_Enabled)) return color.darker(120);
  if (option.state & (QStyle::State_Sunken | QStyle::State_On)) return option.palette.base();
  if (option.state & QStyle::State_MouseOver) return color.lighter(118);
  return color;
}

bool isDefaultButton(const QStyleOption& option) {
  auto* button = qstyleoption_cast<const QStyleOptionButton*>(&option);
  return button && (button->features & QStyleOptionButton::DefaultButton) &&
         (option.state & QStyle::State_Enabled);
}

void drawButton(const QStyleOption& option, QPainter& painter) {
  // After a click the Enter key is still that of the default button.
  bool isReachedByKey =
      (option.state & QStyle::State_HasFocus) && (option.state & QStyle::State_KeyboardFocusChange);
  if (isDefaultButton(option)) {
    QColor accent = option.palette.highlight().color();
    bool isPressed = option.state & QStyle::State_Sunken;
    bool isHovered = option.state & QStyle::State_MouseOver;
    QColor fill = isPressed ? accent.darker(115) : isHovered ? accent.lighter(108) : accent;
    drawBox(painter, option.rect, fill, Qt::NoPen);
    if (isReachedByKey)
      drawBox(painter, option.rect.adjusted(2, 2, -2, -2), Qt::NoBrush, QPen(Qt::white, 1), 3);
  } else {
    bool isOn = option.state & QStyle::State_On;
    drawBox(painter, option.rect, buttonFill(option),
            isOn || isReachedByKey ? QPen(option.palette.highlight(), 1) : Qt::NoPen);
  }
}

void drawIndicator(const QStyleOption& option, QPainter& painter, double radius) {
  bool isSet = option.state & (QStyle::State_On | QStyle::State_NoChange);
  QBrush fill = isSet ? option.palette.highlight() : option.palette.base();
  // An empty box has nothing but its outline to be seen by.
  QPen outline = borderPen(option);
  if (option.state & QStyle::State_Enabled) outline.setColor(outline.color().lighter(160));
  drawBox(painter, option.rect, fill, isSet ? QPen(option.palette.highlight(), 1) : outline, radius);
}

void drawCheckBox(const QStyleOption& option, QPainter& painter) {
  drawIndicator(option, painter, 3);
  QRectF box = option.rect;
  auto at = [&](double x, double y) {
    return QPointF(box.x() + x * box.width(), box.y() + y * box.height());
  };
  if (option.state & QStyle::State_On)
    drawPolyline(painter, {{at(0.25, 0.52), at(0.43, 0.7), at(0.75, 0.32)}}, Qt::white, 1.8);
  if (option.state & QStyle::State_NoChange)
    drawPolyline(painter, {{at(0.28, 0.5), at(0.72, 0.5)}}, Qt::white, 1.8);
}

void drawRadioButton(const QStyleOption& option, QPainter& painter) {
  drawIndicator(option, painter, option.rect.width() / 2.0);
  if (!(option.state & QStyle::State_On)) return;
  int inset = option.rect.width() * 5 / 16;
  drawBox(painter, option.rect.adjusted(inset, inset, -inset, -inset), Qt::white, Qt::NoPen,
          option.rect.width());
}

void CalmStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                              const QWidget* widget) const {
  switch (element) {
    case PE_PanelButtonCommand:
      return drawButton(*option, *painter);
    case PE_PanelButtonTool:
      if (option->state & (State_MouseOver | State_Sunken | State_On)) {
        drawBox(*painter, option->rect, buttonFill(*option), focusPen(*option));
      }
      return;
    case PE_IndicatorCheckBox:
      return drawCheckBox(*option, *painter);
    case PE_IndicatorRadioButton:
      return drawRadioButton(*option, *painter);
    case PE_PanelLineEdit:
      if (qobject_cast<const QComboBox*>(widget ? widget->parentWidget() : nullptr)) return;
      return drawBox(*painter, option->rect,
                     option->state & State_Enabled ? option->palette.base() : option->palette.alternateBase(),
                     focusPen(*option));
    case PE_Frame:
      return drawBox(*painter, option->rect, Qt::NoBrush, borderPen(*option), 2);
    case PE_FrameGroupBox:
    case PE_IndicatorDockWidgetResizeHandle:
      return;
    case PE_FrameTabBarBase:
      // The bar of panels that are closed stays, a few points wide.
      if (const auto* tabs = qobject_cast<const QTabBar*>(widget); tabs && tabs->count() == 0) return;
      return painter->fillRect(option->rect.adjusted(0, option->rect.height() - 1, 0, 0),
                               option->palette.mid());
    case PE_FrameTabWidget:
      return painter->fillRect(QRect(option->rect.topLeft(), QSize(option->rect.width(), 1)),
                               option->palette.mid());
    case PE_PanelTipLabel:
      return drawBox(*painter, option->rect, option->palette.toolTipBase(), QPen(option->palette.mid(), 1),
                     0);
    case PE_FrameFocusRect:
      // Only those who use the keyboard need to see where it goes.
      if (widget && !widget->window()->testAttribute(Qt::WA_KeyboardFocusChange)) return;
      return drawBox(*painter, option->rect, Qt::NoBrush, QPen(option->palette.highlight(), 1));
    default:
      QProxyStyle::drawPrimitive(element, option, painter, widget);
  }
}

void drawTab(const QStyleOption& option, QPainter& painter) {
  bool isSelected = option.state & QStyle::State_Selected;
  QRect line(option.rect.left(), option.rect.bottom() - 1, option.rect.width(), 2);
  if (isSelected) painter.fillRect(line, option.palette.highlight());
}

/// Where a tab names the dock already, its title bar is only a grip.
void drawDockTitle(const QStyleOptionDockWidget& dock, QPainter& painter, const QWidget* widget) {
  constexpr int indent = 8, gripDots = 8, dotPitch = 4;
  painter.fillRect(dock.rect, dock.palette.alternateBase());
  painter.setPen(quietTextColor);
  if (const auto* panel = qobject_cast<const QDockWidget*>(widget); !panel || !isDockBehindTab(*panel))
    return painter.drawText(dock.rect.adjusted(indent, 0, 0, 0), Qt::AlignVCenter, dock.title);
  const QPoint first = dock.rect.center() - QPoint(gripDots * dotPitch / 2, dotPitch / 2);
  for (int dot = 0; dot < 2 * gripDots; ++dot)
    painter.fillRect(QRect(first + QPoint(dot / 2, dot % 2) * dotPitch, QSize(2, 2)), dock.palette.light());
}

QRect progressGroove(const QStyleOption& option) {
  constexpr int height = 6;
  return {option.rect.left(), option.rect.center().y() - height / 2 + 1, option.rect.width(), height};
}

void drawProgress(const QStyleOptionProgressBar& option, QPainter& painter) {
  double fraction = option.maximum > option.minimum
                        ? double(option.progress - option.minimum) / (option.maximum - option.minimum)
                        : 0;
  QRect bar = progressGroove(option);
  bar.setWidth(static_cast<int>(bar.width() * fraction));
  if (bar.width() > 0) drawBox(painter, bar, option.palette.highlight(), Qt::NoPen, bar.height() / 2.0);
}

void CalmStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                            const QWidget* widget) const {
  switch (element) {
    case CE_PushButtonLabel:
      if (isDefaultButton(*option)) {
        QStyleOptionButton label = *qstyleoption_cast<const QStyleOptionButton*>(option);
        label.palette.setColor(QPalette::ButtonText, Qt::white);
        return QProxyStyle::drawControl(element, &label, painter, widget);
      }
      break;
    case CE_ComboBoxLabel: {
      QStyleOptionComboBox label = *qstyleoption_cast<const QStyleOptionComboBox*>(option);
      QRect room = proxy()->subControlRect(CC_ComboBox, &label, SC_ComboBoxEditField, widget);
      int textWidth = room.width() - 4 - (label.currentIcon.isNull() ? 0 : label.iconSize.width() + 4);
      label.currentText = option->fontMetrics.elidedText(label.currentText, Qt::ElideRight, textWidth);
      return QProxyStyle::drawControl(element, &label, painter, widget);
    }
    case CE_DockWidgetTitle:
      return drawDockTitle(*qstyleoption_cast<const QStyleOptionDockWidget*>(option), *painter, widget);
    case CE_TabBarTabLabel: {
      QStyleOptionTab label = *qstyleoption_cast<const QStyleOptionTab*>(option);
      if ((option->state & State_Enabled) && !(option->state & (State_Selected | State_MouseOver)))
        label.palette.setColor(QPalette::WindowText, quietTextColor);
      return QProxyStyle::drawControl(element, &label, painter, widget);
    }
    case CE_HeaderSection:
      painter->fillRect(option->rect, option->palette.alternateBase());
      return painter->fillRect(option->rect.adjusted(0, option->rect.height() - 1, 0, 0),
                               option->palette.mid());
    case CE_TabBarTabShape:
      return drawTab(*option, *painter);
    case CE_ProgressBarGroove:
      return drawBox(*painter, progressGroove(*option), option->palette.mid(), Qt::NoPen, 3);
    case CE_ProgressBarContents:
      return drawProgress(*qstyleoption_cast<const QStyleOptionProgressBar*>(option), *painter);
    default:
      break;
  }
  QProxyStyle::drawControl(element, option, painter, widget);
}

void drawComboBox(const QStyleOptionComboBox& option, const QRect& arrow, QPainter& painter) {
  drawBox(painter, option.rect, option.editable ? option.palette.base() : buttonFill(option),
          focusPen(option));
  QPointF middle = QRectF(arrow).center();
  drawPolyline(painter, {{middle + QPointF(-3.5, -1.5), middle + QPointF(0, 2), middle + QPointF(3.5, -1.5)}},
               option.palette.buttonText(), 1.5);
}

/// Scroll bars are a thumb on a track, without arrows.
QRect scrollBarPart(const QStyleOptionSlider& bar, QStyle::SubControl part) {
  bool isHorizontal = bar.orientation == Qt::Horizontal;
  int length = isHorizontal ? bar.rect.width() : bar.rect.height();
  int range = bar.maximum - bar.minimum;
  int thumb = range > 0 ? length * bar.pageStep / (range + bar.pageStep) : length;
  thumb = std::min(std::max(thumb, 24), length);
  int start = QStyle::sliderPositionFromValue(bar.minimum, bar.maximum, bar.sliderPosition, length - thumb,
                                              bar.upsideDown);
  auto section = [&](int from, int to) {
    return isHorizontal ? QRect(from, 0, to - from, bar.rect.height())
                        : QRect(0, from, bar.rect.width(), to - from);
  };
  switch (part) {
    case QStyle::SC_ScrollBarGroove:
      return section(0, length);
    case QStyle::SC_ScrollBarSubPage:
      return section(0, start);
    case QStyle::SC_ScrollBarSlider:
      return section(start, start + thumb);
    case QStyle::SC_ScrollBarAddPage:
      return section(start + thumb, length);
    default:
      return {};
  }
}

/// The track has the colour of what it scrolls.
QBrush trackBrush(const QStyleOptionSlider& bar, const QWidget* widget) {
  for (; widget; widget = widget->parentWidget()) {
    if (auto* area = qobject_cast<const QAbstractScrollArea*>(widget))
      return bar.palette.brush(area->viewport()->backgroundRole());
  }
  return bar.palette.window();
}

void drawScrollBar(const QStyleOptionSlider& bar, QPainter& painter, const QWidget* widget) {
  painter.fillRect(bar.rect, trackBrush(bar, widget));
  if (bar.maximum == bar.minimum) return;
  QRect thumb = scrollBarPart(bar, QStyle::SC_ScrollBarSlider).adjusted(3, 3, -3, -3);
  bool isHeld = bar.activeSubControls & QStyle::SC_ScrollBarSlider;
  drawBox(painter, thumb, isHeld ? bar.palette.dark() : bar.palette.mid(), Qt::NoPen, 3);
}

void CalmStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                                   QPainter* painter, const QWidget* widget) const {
  auto part = [&](SubControl which) { return proxy()->subControlRect(control, option, which, widget); };
  if (auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
      slider && control == CC_ScrollBar) {
    drawScrollBar(*slider, *painter, widget);
  } else if (auto* combo = qstyleoption_cast<const QStyleOptionComboBox*>(option)) {
    drawComboBox(*combo, part(SC_ComboBoxArrow), *painter);
  } else if (control == CC_GroupBox) {
    painter->save();
    QFont font = painter->font();
    font.setWeight(QFont::DemiBold);
    painter->setFont(font);
    QProxyStyle::drawComplexControl(control, option, painter, widget);
    QRect rule = part(SC_GroupBoxLabel);
    rule.setLeft(rule.left() +
                 painter->fontMetrics()
                     .size(Qt::TextShowMnemonic, qstyleoption_cast<const QStyleOptionGroupBox*>(option)->text)
                     .width() +
                 8);
    painter->fillRect(QRect(rule.left(), rule.center().y() + 1, rule.width(), 1), option->palette.button());
    painter->restore();
  } else {
    QProxyStyle::drawComplexControl(control, option, painter, widget);
  }
}

int CalmStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
  switch (metric) {
    case PM_LayoutHorizontalSpacing:
      return 6;
    case PM_LayoutVerticalSpacing:
      return 4;
    case PM_LayoutLeftMargin:
    case PM_LayoutRightMargin:
    case PM_LayoutTopMargin:
    case PM_LayoutBottomMargin:
      if (widget && widget->isWindow()) return 12;
      if (widget && metric == PM_LayoutTopMargin && qobject_cast<QStackedWidget*>(widget->parentWidget()))
        return 8;
      return 0;
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight:
      return 14;
    case PM_DockWidgetSeparatorExtent:
      return 4;
    case PM_ScrollBarExtent:
      return 12;
    case PM_TabBarTabShiftVertical:
      return 0;
    case PM_TabBarTabHSpace:
      return 18;
    case PM_TabBarTabVSpace:
      return 12;
    default:
      return QProxyStyle::pixelMetric(metric, option, widget);
  }
}

QSize CalmStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                                  const QWidget* widget) const {
  QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
  int lineHeight = option ? option->fontMetrics.height() : 0;
  switch (type) {
    case CT_PushButton: {
      auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
      if (button && button->text == "...") return {contents.width() + 24, lineHeight + 10};
      return QSize(size.width() + 12, size.height()).expandedTo({lineHeight * 5, lineHeight + 10});
    }
    case CT_ToolButton: {
      auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option);
      return button && button->icon.isNull() ? QSize(contents.width(), lineHeight + 6) : size;
    }
    case CT_ComboBox:
      return QSize(size.width() + 8, lineHeight + 8);
    case CT_LineEdit:
      return {size.width(), lineHeight + 8};
    case CT_CheckBox:
    case CT_RadioButton:
      return size.expandedTo({0, lineHeight + 5});
    case CT_ItemViewItem:
      return size.expandedTo({0, lineHeight + 6});
    default:
      return size;
  }
}

/// The title of a group stands above its content, which begins at the same left edge as everything else.
QRect CalmStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                                const QWidget* widget) const {
  if (control == CC_ScrollBar)
    return scrollBarPart(*qstyleoption_cast<const QStyleOptionSlider*>(option), part);
  QRect rect = QProxyStyle::subControlRect(control, option, part, widget);
  if (control != CC_GroupBox) return rect;
  int titleHeight = option->fontMetrics.height();
  if (part == SC_GroupBoxContents) return option->rect.adjusted(0, titleHeight + 12, 0, -2);
  if (part == SC_GroupBoxLabel) return {rect.left(), 6, option->rect.width() - rect.left(), titleHeight};
  if (part == SC_GroupBoxCheckBox) rect.moveTop(6 + (titleHeight - rect.height()) / 2);
  return rect;
}

QRect CalmStyle::subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const {
  if (element == SE_TabWidgetTabContents) element = SE_TabWidgetTabPane;  // there is no frame around it
  QRect rect = QProxyStyle::subElementRect(element, option, widget);
  return element == SE_LineEditContents ? rect.adjusted(2, 0, -2, 0) : rect;
}

void CalmStyle::polish(QApplication* application) {
  QProxyStyle::polish(application);
  slipGuards_.watch(*application);
}

void CalmStyle::polish(QWidget* widget) {
  QProxyStyle::polish(widget);
  slipGuards_.watch(*widget);
}

int CalmStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                         QStyleHintReturn* returnData) const {
  if (hint == SH_DialogButtonBox_ButtonsHaveIcons || hint == SH_EtchDisabledText ||
      hint == SH_DockWidget_ButtonsHaveFrame)
    return 0;
  // With KDE's single click, a file that is only to be selected would be opened, or replaced.
  if (hint == SH_ItemView_ActivateItemOnSingleClick) return 0;
  return QProxyStyle::styleHint(hint, option, widget, returnData);
}

/// The pictures of file dialogs and docks.
QIcon CalmStyle::standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const {
  static const std::unordered_map<int, std::string> names = {{SP_ArrowBack, "back"},
                                                             {SP_ArrowForward, "forward"},
                                                             {SP_FileDialogToParent, "up"},
                                                             {SP_FileDialogNewFolder, "new-folder"},
                                                             {SP_FileDialogListView, "list"},
                                                             {SP_FileDialogDetailedView, "details"},
                                                             {SP_DirIcon, "folder"},
                                                             {SP_DirHomeIcon, "folder"},
                                                             {SP_FileIcon, "file"},
                                                             {SP_DriveHDIcon, "disk"},
                                                             {SP_ComputerIcon, "computer"},
                                                             {SP_TitleBarNormalButton, "dock-float"},
                                                             {SP_TitleBarCloseButton, "dock-close"},
                                                             {SP_DockWidgetCloseButton, "dock-close"}};
  auto found = names.find(icon);
  return found == names.end() ? QProxyStyle::standardIcon(icon, option, widget) : artwork(found->second);
}

}  // namespace

QStyle* makeCalmStyle() {
  return new CalmStyle;
}
