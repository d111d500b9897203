#include "widgets/look.h"

#include <QApplication>
#include <QLibraryInfo>
#include <QLocale>
#include <QToolTip>
#include <QTranslator>

#include "widgets/calm_style.h"

static QPalette makePalette(bool dark) {
  auto choose = [=](QRgb light, QRgb night) { return QColor(dark ? night : light); };
  QColor text = choose(0x262626, 0xDCDCDC);
  QColor faint = choose(0x9A9A9A, 0x808080);
  QPalette palette(choose(0xFFFFFF, 0x444444), choose(0xF2F2F2, 0x303030));
  for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText}) {
    palette.setColor(role, text);
    palette.setColor(QPalette::Disabled, role, faint);
  }
  palette.setColor(QPalette::PlaceholderText, faint);
  palette.setColor(QPalette::Base, choose(0xFFFFFF, 0x242424));
  palette.setColor(QPalette::AlternateBase, choose(0xF7F7F7, 0x2A2A2A));
  palette.setColor(QPalette::ToolTipBase, choose(0xFFFFFF, 0x4A4A4A));
  palette.setColor(QPalette::Mid, choose(0xC4C4C4, 0x5A5A5A));
  palette.setColor(QPalette::Dark, choose(0x8C8C8C, 0x8C8C8C));
  palette.setColor(QPalette::Highlight, choose(0x3C74A8, 0x4678A6));
  palette.setColor(QPalette::Disabled, QPalette::Highlight, faint);
  palette.setColor(QPalette::HighlightedText, Qt::white);
  palette.setColor(QPalette::Link, choose(0x2A62A0, 0x7FB2E5));
  palette.setColor(QPalette::LinkVisited, choose(0x6B4A94, 0xB79BD8));
  return palette;
}

bool isDesktopDark() {
  QPalette palette = QGuiApplication::palette();
  return palette.windowText().color().lightness() > palette.window().color().lightness();
}

/// Qt has texts of its own, such as those of the file dialogs, and dates to go with them.
static void useGermanTexts(QApplication& application) {
  QLocale::setDefault(QLocale::German);
  auto* texts = new QTranslator(&application);
  if (texts->load("qtbase_de", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
    application.installTranslator(texts);
}

void applyLook(QApplication& application, bool dark) {
  useGermanTexts(application);
  application.setStyle(makeCalmStyle());
  application.setPalette(makePalette(dark));
  QToolTip::setPalette(makePalette(dark));
}
