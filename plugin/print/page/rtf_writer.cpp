/*
 * Writes rich text as RTF that consists of ASCII characters. Adding a paragraph appends to the
 * body and, on the way, collects the fonts and colours it uses. The tables stand before the body
 * in the file but are complete only after the last paragraph, so document() puts the parts
 * together and must be called last.
 */
#include <algorithm>
#include <bit>
#include <cmath>

#include "platform/text.h"
#include "print/page/rich_text.h"

namespace {

/// Takes the first character off a text in UTF-8.
char32_t takeCharacter(std::string_view& text) {
  const auto first = static_cast<unsigned char>(text.front());
  // The leading one bits of the first byte give the length: 0xC3 has two, ASCII has none and is
  // raised to 1. The upper bound keeps a truncated character within the text. The text must not be
  // empty.
  const std::size_t size = std::clamp<std::size_t>(std::size_t(std::countl_one(first)), 1, text.size());
  char32_t character = size == 1 ? first : first & (0x7FU >> std::min<std::size_t>(size, 7));
  for (const char byte : text.substr(1, size - 1)) character = character << 6 | char32_t(byte & 0x3F);
  text.remove_prefix(size);
  return character;
}

std::string rtfUnit(char32_t unit) {
  return "\\u" + std::to_string(std::int16_t(unit)) + "?";
}

std::string rtfCharacter(char32_t character) {
  if (character == '\n') return "\\line ";
  if (character == '\t') return "\\tab ";
  if (character == '\\' || character == '{' || character == '}') return {'\\', char(character)};
  if (character < ' ') return {};
  // A semicolon would end the name of a font.
  if (character < 0x7F && character != ';') return {char(character)};
  if (character == ';' || (character >= 0xA0 && character <= 0xFF)) return "\\'" + hexadecimal(character);
  if (character < 0x10000) return rtfUnit(character);
  return rtfUnit(0xD800 + ((character - 0x10000) >> 10)) + rtfUnit(0xDC00 + (character & 0x3FF));
}

std::string rtfCharacters(std::string_view text) {
  std::string rtf;
  while (!text.empty()) rtf += rtfCharacter(takeCharacter(text));
  return rtf;
}

/// The place of a value in a table that takes it in when it is new.
template <class Value>
std::size_t placeInTable(std::vector<Value>& table, const Value& value) {
  const auto place = std::size_t(std::ranges::find(table, value) - table.begin());
  if (place == table.size()) table.push_back(value);
  return place;
}

class RtfWriter {
 public:
  void add(const TextParagraph& paragraph) {
    // Must keep the order of the enumerators of TextAlignment, since the value is the index.
    constexpr const char* alignments[] = {"\\ql", "\\qc", "\\qr", "\\qj"};
    body_ += std::string("\\pard") + alignments[int(paragraph.alignment) - int(TextAlignment::left)];
    for (const TextRun& run : paragraph.runs) body_ += wordsFor(run.font) + " " + rtfCharacters(run.text);
    body_ += "\\par";
  }

  std::string document() const {
    std::string rtf = "{\\rtf1\\ansi\\ansicpg1252\\deff0\\uc1{\\fonttbl";
    for (std::size_t i = 0; i < faces_.size(); ++i)
      rtf += "{\\f" + std::to_string(i) + "\\fnil " + rtfCharacters(faces_[i]) + ";}";
    // The lone semicolon is entry 0, the automatic colour, so the place in `colors_` is one less
    // than the number after \cf.
    rtf += "}{\\colortbl;";
    for (const PageColor& color : colors_) {
      rtf += "\\red" + std::to_string(color.red) + "\\green" + std::to_string(color.green) + "\\blue" +
             std::to_string(color.blue) + ";";
    }
    return rtf + "}" + body_ + "}";
  }

 private:
  std::string wordsFor(const TextFont& font) {
    // \plain clears what the run before has set, so the words state just the styles that are on.
    // Sizes are in half-points: 10.5 becomes \fs21.
    return "\\plain\\f" + std::to_string(placeInTable(faces_, font.name)) + "\\fs" +
           std::to_string(std::lround(font.points * 2)) + "\\cf" +
           std::to_string(placeInTable(colors_, font.color) + 1) + (font.bold ? "\\b" : "") +
           (font.italic ? "\\i" : "") + (font.underline ? "\\ul" : "") + (font.strikeout ? "\\strike" : "");
  }

  std::vector<std::string> faces_;
  std::vector<PageColor> colors_;
  std::string body_;
};

}  // namespace

std::string writeRtf(const RichText& text) {
  RtfWriter writer;
  for (const TextParagraph& paragraph : text) writer.add(paragraph);
  return writer.document();
}
