#include "widgets/look/look.h"

#include <QApplication>
#include <QLibraryInfo>
#include <QLocale>
#include <QToolTip>
#include <QTranslator>
#include <algorithm>

#include "widgets/look/artwork.h"
#include "widgets/look/calm_style.h"
#include "widgets/wayland.h"

static QPalette makePalette() {
  auto grey = [](int level) { return QColor(level, level, level); };
  QColor faint = grey(0x78);
  QPalette palette(grey(0x45), grey(0x32));
  for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText}) {
    palette.setColor(role, grey(0xD6));
    palette.setColor(QPalette::Disabled, role, faint);
  }
  palette.setColor(QPalette::BrightText, Qt::white);
  palette.setColor(QPalette::PlaceholderText, faint);
  palette.setColor(QPalette::Base, grey(0x22));
  palette.setColor(QPalette::AlternateBase, grey(0x29));
  palette.setColor(QPalette::ToolTipBase, grey(0x1C));
  palette.setColor(QPalette::Mid, grey(0x50));
  palette.setColor(QPalette::Dark, grey(0x8C));
  palette.setColor(QPalette::Highlight, QColor(0x4A80B4));
  palette.setColor(QPalette::Disabled, QPalette::Highlight, grey(0x50));
  palette.setColor(QPalette::HighlightedText, Qt::white);
  palette.setColor(QPalette::Link, QColor(0x7FB2E5));
  palette.setColor(QPalette::LinkVisited, QColor(0xB79BD8));
  return palette;
}

/// The desktop's family, a little smaller than its usual size: palettes and dialogs leave room for the
/// picture.
static QFont makeFont() {
  constexpr double pointSize = 9;
  QFont font = QApplication::font();
  font.setPointSizeF(font.pointSizeF() > 12 ? font.pointSizeF() * 0.8 : pointSize);
  return font;
}

QLinearGradient evenGradient(const std::vector<QColor>& colors, double left, double right) {
  QLinearGradient gradient(left, 0, right, 0);
  double steps = std::max(1.0, static_cast<double>(colors.size()) - 1);
  for (int step = 0; const QColor& color : colors) gradient.setColorAt(step++ / steps, color);
  return gradient;
}

/// Qt has texts of its own, such as those of the file dialogs, and dates to go with them.
static void useGermanTexts(QApplication& application) {
  QLocale::setDefault(QLocale::German);
  auto* texts = new QTranslator(&application);
  if (texts->load("qtbase_de", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
    application.installTranslator(texts);
}

void applyLook(QApplication& application) {
  useGermanTexts(application);
  application.setStyle(makeCalmStyle());
  application.setPalette(makePalette());
  application.setFont(makeFont());
  application.setWindowIcon(artwork("program"));
  QToolTip::setPalette(makePalette());
  QToolTip::setFont(application.font());
  if (!knowsWindowPlaces()) {
    keepPopupsInsideWindows(application);
    keepClosingKeysInPopups(application);
  }
}
