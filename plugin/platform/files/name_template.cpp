/*
 * Splits a file name template at its '%' signs into typed pieces and builds a name from them.
 * `parseNameTemplate` cuts the text and `parseToken` reads one cut. `expandNameTemplate` uses only
 * words and running numbers; the other kinds add nothing there.
 */
#include "platform/files/name_template.h"

#include <charconv>
#include <cstdlib>
#include <optional>

#include "platform/files/paths.h"

// Stops at the first character that isn't part of the number. The result stays 0 when there are no
// digits or the value is too large for an int.
static int leadingNumber(std::string_view text) {
  int number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

/// Like substr, but nothing is there behind the end.
static std::string_view part(std::string_view text, std::size_t start,
                             std::size_t length = std::string_view::npos) {
  // `substr` throws when the start lies beyond the end, which short pieces such as "%" would
  // cause.
  return start < text.size() ? text.substr(start, length) : std::string_view();
}

/// `token` begins with '%'. It gives nothing when its first letter isn't known.
static std::optional<NameToken> parseToken(std::string_view token) {
  using Kind = NameToken::Kind;
  std::string_view letters = part(token, 1, 2);
  if (letters.starts_with('n')) return NameToken{.kind = Kind::word, .word = std::string(part(token, 3))};
  if (letters == "oN") return NameToken{.kind = Kind::oldName, .length = leadingNumber(part(token, 3, 2))};
  if (letters == "oF") return NameToken{.kind = Kind::folder};
  if (letters == "It") return NameToken{.kind = Kind::oldIndex};
  if (letters == "Ix") {
    // In "%Ix03-12-05" the digits are "03", the start is read from "12-05" up to the dash, and the
    // step is the last two characters. The letters matched, so the piece has at least three
    // characters and the subtraction can't wrap.
    return NameToken{.kind = Kind::index,
                     .length = leadingNumber(part(token, 3, 2)),
                     .start = leadingNumber(part(token, 6)),
                     .step = leadingNumber(token.substr(token.size() - 2))};
  }
  // An empty piece lets parsing go on, while the empty optional below ends it.
  if (letters.starts_with('o') || letters.starts_with('I')) return NameToken{};
  return {};
}

std::vector<NameToken> parseNameTemplate(std::string_view nameTemplate) {
  std::vector<NameToken> tokens;
  std::size_t start = nameTemplate.find('%');
  while (start != std::string_view::npos) {
    // Searching two characters on keeps the second sign of "%%" from starting a piece.
    std::size_t next = nameTemplate.find('%', start + 2);
    if (part(nameTemplate, start + 1, 1) != "%") {
      std::optional<NameToken> token = parseToken(nameTemplate.substr(start, next - start));
      if (!token) break;
      tokens.push_back(*token);
    }
    start = next;
  }
  return tokens;
}

static std::string formatIndex(int number, int digits, bool pad) {
  // Widened first, since the smallest int has no positive counterpart. The sign comes after the
  // padding: -7 with four digits gives "-0007".
  std::string text = std::to_string(std::abs(static_cast<long long>(number)));
  int missing = digits - static_cast<int>(text.size());
  if (pad && missing > 0) text.insert(0, missing, '0');
  return number < 0 ? "-" + text : text;
}

std::string expandNameTemplate(std::string_view nameTemplate, int number, bool padNumber) {
  constexpr int usualDigits = 4;
  std::string name;
  bool hasIndex = false;
  for (const NameToken& token : parseNameTemplate(nameTemplate)) {
    if (token.kind == NameToken::Kind::word) name += token.word;
    if (token.kind == NameToken::Kind::index) {
      name += formatIndex(number, token.length, padNumber);
      hasIndex = true;
    }
  }
  if (name.empty()) name = splitPath(nameTemplate).name;
  if (!hasIndex) name += formatIndex(number, usualDigits, padNumber);
  return name;
}
