#include "print/page/rich_text.h"

#include <algorithm>

#include "platform/text.h"

namespace {

bool beginsCharacter(char byte) {
  return (byte & 0xC0) != 0x80;
}

/// Every kind of line end becomes a line feed, and other control characters go unless they are in `kept`.
std::string withoutControlCharacters(std::string_view text, std::string_view kept = {}) {
  std::string clean;
  int characters = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text.substr(i).starts_with("\r\n")) continue;
    const char byte = text[i] == '\r' ? '\n' : text[i];
    const bool isControl = static_cast<unsigned char>(byte) < ' ' || byte == '\x7F';
    if (isControl && byte != '\n' && kept.find(byte) == kept.npos) continue;
    if (beginsCharacter(byte) && ++characters > mostTextCharacters) break;
    clean += byte;
  }
  return clean;
}

/// Appends the bytes from `from` up to `to` of all the runs of `source`, each in its font.
void appendSpan(TextParagraph& target, const TextParagraph& source, std::size_t from, std::size_t to) {
  std::size_t start = 0;
  for (const TextRun& run : source.runs) {
    const std::size_t first = std::max(from, start), last = std::min(to, start + run.text.size());
    if (first < last) target.append(std::string_view(run.text).substr(first - start, last - first), run.font);
    start += run.text.size();
  }
}

const TextFont& fontAtByte(const TextParagraph& paragraph, std::size_t place) {
  for (const TextRun& run : paragraph.runs) {
    if (place < run.text.size()) return run.font;
    place -= run.text.size();
  }
  return paragraph.runs.back().font;
}

TextParagraph expandParagraph(const TextParagraph& paragraph, const PlaceholderValues& valueOf) {
  const std::string plain = plainTextOf({paragraph});
  TextParagraph result{paragraph.alignment};
  std::size_t copied = 0, open = plain.npos;
  for (std::size_t place = 0; place < plain.size(); ++place) {
    if (plain[place] == '<') open = place;
    if (plain[place] != '>' || open == plain.npos) continue;
    if (const auto value = valueOf(std::string_view(plain).substr(open, place + 1 - open))) {
      appendSpan(result, paragraph, copied, open);
      result.append(withoutControlCharacters(textFromBytes(*value)), fontAtByte(paragraph, open));
      copied = place + 1;
    }
    open = plain.npos;
  }
  if (copied == 0) return paragraph;
  appendSpan(result, paragraph, copied, plain.size());
  return result;
}

}  // namespace

void TextParagraph::append(std::string_view text, const TextFont& font) {
  if (text.empty() && !runs.empty()) return;
  if (runs.size() == 1 && runs.front().text.empty()) runs.clear();
  if (runs.empty() || runs.back().font != font) runs.push_back({{}, font});
  runs.back().text += text;
}

RichText richTextOfPlain(std::string_view plain, const TextFont& font, TextAlignment alignment) {
  const std::string clean = withoutControlCharacters(textFromBytes(plain), "\t");
  RichText text;
  for (std::size_t start = 0; start <= clean.size();) {
    const std::size_t end = std::min(clean.find('\n', start), clean.size());
    text.push_back({alignment, {{clean.substr(start, end - start), font}}});
    start = end + 1;
  }
  return text;
}

RichText richTextOf(const PageText& text) {
  return isRtf(text.text) ? readRtf(text.text) : richTextOfPlain(text.text, text.font, text.alignment);
}

std::string plainTextOf(const RichText& text) {
  std::string plain;
  for (const TextParagraph& paragraph : text) {
    if (&paragraph != &text.front()) plain += '\n';
    for (const TextRun& run : paragraph.runs) plain += run.text;
  }
  return plain;
}

RichText expandPlaceholders(const RichText& text, const PlaceholderValues& valueOf) {
  RichText expanded;
  for (const TextParagraph& paragraph : text) expanded.push_back(expandParagraph(paragraph, valueOf));
  return expanded;
}
