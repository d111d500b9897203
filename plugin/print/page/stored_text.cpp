/*
 * Converts texts and fonts between their stored form and the one the page works with, and reads
 * and writes the font block of records. Reading from the stored form replaces values out of range
 * with defaults, while writing fits the page's values into what can be stored. A round trip may
 * therefore lose detail, such as half-points or justified alignment.
 */
#include "print/page/stored_text.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/record_text.h"

namespace {

constexpr std::int32_t boldStyle = 0x40000, italicStyle = 0x20000;
using FontNameField = std::array<char, 258>;

template <class Enum>
Enum storedCodeOr(std::int32_t code, Enum last, Enum otherwise) {
  // Relies on enumerators that run from 1 to `last` without a gap. The code 0 gives `otherwise`.
  return code >= 1 && code <= std::int32_t(last) ? Enum(code) : otherwise;
}

}  // namespace

TextFont textFontOf(const PrintFont& stored) {
  TextFont font;
  if (!stored.name.empty()) font.name = stored.name;
  if (stored.size >= smallestFontPoints && stored.size <= largestFontPoints) font.points = stored.size;
  font.bold = (stored.style & boldStyle) != 0;
  font.italic = (stored.style & italicStyle) != 0;
  font.underline = stored.underline;
  font.strikeout = stored.strikeout;
  // Red is in the lowest byte: 0x000180FF gives red 255, green 128 and blue 1.
  font.color = {std::uint8_t(stored.color), std::uint8_t(stored.color >> 8),
                std::uint8_t(stored.color >> 16)};
  return font;
}

PrintFont storedFontOf(const TextFont& font) {
  return {.version = 1,
          .size = std::int16_t(std::lround(std::clamp(font.points, smallestFontPoints, largestFontPoints))),
          .style = (font.bold ? boldStyle : 0) | (font.italic ? italicStyle : 0),
          .underline = font.underline,
          .strikeout = font.strikeout,
          .name = font.name,
          .color = std::uint32_t(font.color.red | font.color.green << 8 | font.color.blue << 16)};
}

PageText pageTextOf(const PrintText& stored) {
  const PageText usual;
  return {stored.text,
          textFontOf(stored.font),
          storedCodeOr(stored.placement, TextPlacement::below, usual.placement),
          storedCodeOr(stored.alignment, TextAlignment::right, usual.alignment),
          stored.flipH,
          stored.flipV,
          stored.rotation >= 0 && stored.rotation <= 3 ? stored.rotation : 0};
}

PrintText storedTextOf(const PageText& text) {
  // Justified has no stored code that pageTextOf would accept, so it's kept as left.
  const auto alignment = text.alignment == TextAlignment::justified ? TextAlignment::left : text.alignment;
  return {text.text,
          std::int32_t(text.placement),
          std::int32_t(alignment),
          storedFontOf(text.font),
          text.flipH,
          text.flipV,
          std::int16_t(text.quarterTurns)};
}

// The order and widths must match writeFontBlock: 2 + 2 + 4 + 1 + 1 + 258 + 4 + 2 + 2 = 276 bytes.
PrintFont readFontBlock(ByteReader& reader) {
  PrintFont font;
  font.version = reader.i16();
  font.size = reader.i16();
  font.style = reader.i32();
  font.underline = reader.u8() != 0;
  font.strikeout = reader.u8() != 0;
  font.name = textFromField(reader.characters(sizeof(FontNameField)));
  font.color = reader.u32();
  font.forcedHeight = reader.i16();
  reader.skip(2);
  return font;
}

void writeFontBlock(ByteWriter& writer, const PrintFont& font) {
  writer.i16(font.version);
  writer.i16(font.size);
  writer.i32(font.style);
  writer.u8(font.underline);
  writer.u8(font.strikeout);
  // Starts out as zeros, so bytes that the name doesn't fill aren't left undefined in the record.
  FontNameField name{};
  textToField(font.name, name);
  writer.record(name);
  writer.u32(font.color);
  writer.i16(font.forcedHeight);
  writer.zeros(2);
}
