/*
 * Converts foreign text to UTF-8, cuts and compares it, and turns numbers into text and back with
 * functions that ignore the locale.
 */
#include "platform/text.h"

#include <QString>
#include <QUtf8StringView>
#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

/// Windows-1252 from 0x80 to 0x9F; elsewhere it is Latin-1.
constexpr char16_t windowsCharacters[] =
    u"€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008DŽ\u008F"
    u"\u0090‘’“”•–—˜™š›œ\u009DžŸ";

constexpr char upperCase(char c) {
  return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
}

// In UTF-8, the bytes 0x80 to 0xBF continue a character that began earlier.
constexpr bool continuesCharacter(char c) {
  return (c & 0xC0) == 0x80;
}

}  // namespace

std::string textFromBytes(std::string_view bytes) {
  if (QUtf8StringView(bytes.data(), static_cast<qsizetype>(bytes.size())).isValidUtf8())
    return std::string(bytes);
  QString text = QString::fromLatin1(bytes.data(), static_cast<qsizetype>(bytes.size()));
  for (QChar& c : text) {
    // Latin-1 gave each byte the character of the same number, so the number leads into the table:
    // byte 0x80 takes entry 0, "€".
    if (c >= QChar(0x80) && c < QChar(0xA0)) c = windowsCharacters[c.unicode() - 0x80];
  }
  return text.toStdString();
}

std::string textFromWide(std::wstring_view wide) {
  return QString::fromWCharArray(wide.data(), static_cast<qsizetype>(wide.size())).toStdString();
}

std::string_view fittingText(std::string_view text, std::size_t size) {
  // Past this line text[size] exists. Cutting "ä" (C3 A4) to one byte finds A4 there, steps back
  // and gives an empty text.
  if (text.size() <= size) return text;
  while (size > 0 && continuesCharacter(text[size])) --size;
  return text.substr(0, size);
}

std::string upperCaseText(std::string_view text) {
  std::string upper(text);
  std::transform(upper.begin(), upper.end(), upper.begin(), upperCase);
  return upper;
}

bool equalsIgnoringCase(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return upperCase(x) == upperCase(y); });
}

std::string formatFixedPoint(double value, int decimals) {
  // to_chars alone would round an exact half to the even digit: 0.125 with two decimals would give
  // "0.12". Rounding 12.5 to 13 first gives "0.13".
  const double scale = std::pow(10.0, decimals);
  std::array<char, 400> text;  // the largest double has 309 digits
  const auto [end, error] =
      std::to_chars(text.data(), text.data() + text.size(), std::round(value * scale) / scale,
                    std::chars_format::fixed, decimals);
  return {text.data(), end};
}

double parseNumberText(std::string_view text) {
  std::string number(text);
  std::replace(number.begin(), number.end(), ',', '.');
  const bool hasSign = number.starts_with('-') || number.starts_with('+');
  const char* first = number.c_str() + (hasSign ? 1 : 0);
  // from_chars takes no plus sign, so the sign is skipped here and applied at the end. This check
  // also turns away "inf", "nan", a second sign and leading spaces.
  if ((*first < '0' || *first > '9') && *first != '.') return 0;
  double value = 0;
  std::from_chars(first, number.c_str() + number.size(), value, std::chars_format::fixed);
  return number.starts_with('-') ? -value : value;
}

std::string hexadecimal(std::uint64_t value) {
  // 64 bits need at most 16 digits; the returned pointer marks the end, so no terminator is
  // needed.
  char text[16];
  return {text, std::to_chars(text, text + sizeof text, value, 16).ptr};
}

std::array<char, 2> byteToHex(std::uint8_t value) {
  constexpr std::string_view digits = "0123456789ABCDEF";
  return {digits[value / 16], digits[value % 16]};
}
