#pragma once

#include <QColor>
#include <QTextCharFormat>
#include <QTextDocument>
#include <functional>

#include "print/page/rich_text.h"

// Texts are laid out at one fixed resolution and without hinting, so their lines depend on no device.

constexpr double textUnitsPerPoint = 10;
constexpr double textUnitsPerMillimeter = textUnitsPerPoint * 72 / millimetresPerInch;

QTextCharFormat charFormatOf(const TextFont& font);
TextFont textFontOf(const QTextCharFormat& format);
Qt::Alignment qtAlignmentOf(TextAlignment alignment);
TextAlignment textAlignmentOf(Qt::Alignment alignment);

inline QColor toQColor(PageColor color) {
  return {color.red, color.green, color.blue};
}
inline PageColor toPageColor(const QColor& color) {
  return {std::uint8_t(color.red()), std::uint8_t(color.green()), std::uint8_t(color.blue())};
}

/// Fills an empty document, whose lengths then count in text units.
void fillTextDocument(QTextDocument& document, const RichText& text);
RichText richTextOf(const QTextDocument& document);
