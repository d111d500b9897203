/*
 * Turns rich text into a Qt document and back. `fillTextDocument` sets the document's options,
 * then writes each paragraph as a block and each run in the format from `charFormatOf`;
 * `richTextOf` walks the blocks and reads the formats back through `textFontOf`. The font
 * functions and the alignment functions are pairs, so a property added to one side is lost on the
 * way back unless the other side has it too.
 */
#include "print/painter/text_document.h"

#include <QTextBlock>
#include <QTextCursor>
#include <algorithm>
#include <cmath>

#include "print/page/stored_text.h"

QTextCharFormat charFormatOf(const TextFont& font) {
  QTextCharFormat format;
  format.setFontFamilies({QString::fromStdString(font.name)});
  const double points = std::clamp(font.points, smallestFontPoints, largestFontPoints);
  // Sizes are whole text units, ten to a point: 10.5 points become 105, and `textFontOf` divides
  // by ten again. Finer steps are rounded, so 10.27 comes back as 10.3.
  format.setProperty(QTextFormat::FontPixelSize, int(std::lround(points * textUnitsPerPoint)));
  format.setFontHintingPreference(QFont::PreferNoHinting);
  format.setFontWeight(font.bold ? QFont::Bold : QFont::Normal);
  format.setFontItalic(font.italic);
  format.setFontUnderline(font.underline);
  format.setFontStrikeOut(font.strikeout);
  format.setForeground(toQColor(font.color));
  return format;
}

TextFont textFontOf(const QTextCharFormat& format) {
  TextFont font;
  if (const QStringList names = format.fontFamilies().toStringList(); !names.isEmpty())
    font.name = names.front().toStdString();
  // A format without a pixel size leaves the default size of `TextFont`.
  if (format.hasProperty(QTextFormat::FontPixelSize))
    font.points = format.intProperty(QTextFormat::FontPixelSize) / textUnitsPerPoint;
  // Weights above Medium, such as DemiBold, count as bold and would be written back as Bold.
  font.bold = format.fontWeight() > QFont::Medium;
  font.italic = format.fontItalic();
  font.underline = format.fontUnderline();
  font.strikeout = format.fontStrikeOut();
  font.color = toPageColor(format.foreground().color());
  return font;
}

Qt::Alignment qtAlignmentOf(TextAlignment alignment) {
  switch (alignment) {
    case TextAlignment::center:
      return Qt::AlignHCenter;
    case TextAlignment::right:
      // Without `AlignAbsolute`, Qt swaps left and right in a right-to-left paragraph.
      return Qt::AlignRight | Qt::AlignAbsolute;
    case TextAlignment::justified:
      return Qt::AlignJustify;
    case TextAlignment::left:
      break;
  }
  return Qt::AlignLeft | Qt::AlignAbsolute;
}

TextAlignment textAlignmentOf(Qt::Alignment alignment) {
  if (alignment.testFlag(Qt::AlignHCenter)) return TextAlignment::center;
  if (alignment.testFlag(Qt::AlignRight)) return TextAlignment::right;
  return alignment.testFlag(Qt::AlignJustify) ? TextAlignment::justified : TextAlignment::left;
}

void fillTextDocument(QTextDocument& document, const RichText& text) {
  constexpr double tabPoints = 36;
  QTextOption option;
  option.setUseDesignMetrics(true);
  option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
  option.setTabStopDistance(tabPoints * textUnitsPerPoint);
  document.setDefaultTextOption(option);
  document.setDefaultFont(charFormatOf({}).font());
  // Qt's own margin would otherwise be part of the measured width and height.
  document.setDocumentMargin(0);
  document.setUndoRedoEnabled(false);

  QTextCursor cursor(&document);
  cursor.beginEditBlock();
  for (const TextParagraph& paragraph : text) {
    // An empty document already has one block, which takes the first paragraph. The test compares
    // addresses, so a later paragraph with equal content still gets its own block.
    if (&paragraph != &text.front()) cursor.insertBlock();
    QTextBlockFormat format;
    format.setAlignment(qtAlignmentOf(paragraph.alignment));
    cursor.setBlockFormat(format);
    // The block's own format gives an empty line its font and thus its height.
    if (!paragraph.runs.empty()) cursor.setBlockCharFormat(charFormatOf(paragraph.runs.front().font));
    // A plain line feed would make `insertText` begin a new block; the line separator keeps the
    // break inside the paragraph. `richTextOf` reverses this.
    for (const TextRun& run : paragraph.runs)
      cursor.insertText(QString::fromStdString(run.text).replace('\n', QChar::LineSeparator),
                        charFormatOf(run.font));
  }
  cursor.endEditBlock();
}

RichText richTextOf(const QTextDocument& document) {
  RichText text;
  for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
    TextParagraph& paragraph = text.emplace_back(textAlignmentOf(block.blockFormat().alignment()));
    for (auto place = block.begin(); !place.atEnd(); ++place) {
      const QTextFragment fragment = place.fragment();
      paragraph.append(fragment.text().replace(QChar::LineSeparator, '\n').toStdString(),
                       textFontOf(fragment.charFormat()));
    }
    // An empty block has no fragments, so only the block's format can tell its font.
    paragraph.append({}, textFontOf(block.charFormat()));
  }
  return text;
}
