/*
 * Reads and writes settings files as trees of XmlNode. For loading, Parser walks the text once,
 * keeps the chain of open elements and fills the tree in place, so that a fault leaves the part
 * before it. For saving, appendElement() descends the tree and writes a line for each tag and
 * value. encodeXmlText() and decodeXmlText() are counterparts, as are numberText() and
 * XmlNode::number(), so a change to one has to suit the other.
 */
#include "settings/documents/xml_document.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <ctime>

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text.h"

namespace {

/// In values, these characters stand as '%' and two digits, and so do the blanks at both ends, which readers
/// drop.
constexpr std::string_view encodedCharacters = "\n%&,/:;<>\\{}";
constexpr std::string_view blanks = " \t\r";

// Control characters count too. Without the cast, bytes from 128 up would be negative where char
// is signed, and parts of UTF-8 letters would pass for blanks.
bool isBlank(char c) {
  return static_cast<unsigned char>(c) <= ' ';
}

// " 50%" becomes "%2050%25". '%' itself has to be encoded, or decoding would change a text that
// happens to contain such a code.
std::string encodeXmlText(std::string_view text) {
  std::string encoded;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const bool isAtEnd = i == 0 || i + 1 == text.size();
    const bool isEncoded =
        encodedCharacters.find(text[i]) != text.npos || (isAtEnd && blanks.find(text[i]) != text.npos);
    if (!isEncoded) {
      encoded += text[i];
      continue;
    }
    const auto digits = byteToHex(static_cast<std::uint8_t>(text[i]));
    encoded.append({'%', digits[0], digits[1]});
  }
  return encoded;
}

/// The character that two digits stand for; nothing when the writer wouldn't have encoded it.
std::optional<char> encodedCharacter(std::string_view digits) {
  for (std::string_view characters : {encodedCharacters, blanks}) {
    for (char c : characters) {
      const auto code = byteToHex(static_cast<std::uint8_t>(c));
      if (digits == std::string_view(code.data(), code.size())) return c;
    }
  }
  return std::nullopt;
}

std::string decodeXmlText(std::string_view text) {
  std::string decoded;
  while (!text.empty()) {
    // A '%' that starts no known code is kept and only that one character is consumed, so "100%"
    // and "%41" come through unchanged.
    const auto character = text.front() == '%' ? encodedCharacter(text.substr(1, 2)) : std::nullopt;
    decoded += character.value_or(text.front());
    text.remove_prefix(character ? 3 : 1);
  }
  return decoded;
}

/// Builds the tree below `root` from a text, element by element.
class Parser {
 public:
  Parser(std::string_view text, XmlNode& root) : rest_(text), root_(root) {}

  // Blanks are skipped first, so takeValue() begins at a character that isn't blank and its
  // trimming from the end stops there at the latest. Parsing succeeds once the root closes; what
  // follows isn't looked at.
  bool parse() {
    while (!rest_.empty()) {
      if (isBlank(rest_.front())) {
        rest_.remove_prefix(1);
      } else if (rest_.front() != '<') {
        takeValue();
      } else if (!takeTag()) {
        return false;
      } else if (isRootClosed_) {
        return true;
      }
    }
    return false;
  }

 private:
  /// The text up to and including `end`, or the whole rest.
  std::string_view takeThrough(std::string_view end, std::size_t from = 0) {
    // Without `end` the whole rest is taken, so callers check how the result ends.
    const std::size_t position = rest_.find(end, from);
    const std::size_t length = position == rest_.npos ? rest_.size() : position + end.size();
    const std::string_view taken = rest_.substr(0, length);
    rest_.remove_prefix(length);
    return taken;
  }

  /// An element has one value; text that follows doesn't count.
  void takeValue() {
    std::string_view text = rest_.substr(0, rest_.find('<'));
    rest_.remove_prefix(text.size());
    while (isBlank(text.back())) text.remove_suffix(1);
    // Decoding comes after the trimming, so that encoded blanks at the ends survive. Text outside
    // the root is dropped.
    if (!open_.empty() && !open_.back()->value) open_.back()->value = textFromBytes(decodeXmlText(text));
  }

  bool takeTag() {
    // Comments are handled before other tags because they may contain '>'.
    if (rest_.starts_with("<!--")) return takeThrough("-->", 2).ends_with("-->");
    std::string_view tag = takeThrough(">");
    if (!tag.ends_with('>')) return false;
    tag = tag.substr(1, tag.size() - 2);
    // Declarations and self-closed elements leave no node. Attributes aren't split off but become
    // part of the name, so the closing tag doesn't match and parsing fails.
    if (tag.starts_with('?') || tag.starts_with('!') || tag.ends_with('/')) return true;
    return tag.starts_with('/') ? closeElement(tag.substr(1)) : openElement(tag);
  }

  bool openElement(std::string_view name) {
    // The root is the first level and a 65th fails, which also bounds the recursion when a parsed
    // tree is written.
    constexpr std::size_t deepest = 64;
    if (open_.size() == deepest) return false;
    if (open_.empty()) {
      root_.name = name;
      open_.push_back(&root_);
    } else {
      if (open_.back()->children.size() == mostXmlChildren) return false;
      // This may move the earlier children of the innermost element, but those are closed by now.
      // The pointers in open_ lead to that element and its ancestors, which stay where they are.
      open_.push_back(&open_.back()->addChild(name));
    }
    return true;
  }

  bool closeElement(std::string_view name) {
    if (open_.empty() || open_.back()->name != name) return false;
    open_.pop_back();
    isRootClosed_ = open_.empty();
    return true;
  }

  std::string_view rest_;
  XmlNode& root_;
  std::vector<XmlNode*> open_;  ///< from the root to the element that the position is in
  bool isRootClosed_ = false;
};

void appendLine(std::string& text, int indentation, std::string_view line) {
  text.append(static_cast<std::size_t>(indentation), '\t').append(line).append("\r\n");
}

void appendElement(std::string& text, const XmlNode& element, int depth) {
  appendLine(text, depth, "<" + element.name + ">");
  // An empty value gives a blank line, which reads back as no value at all.
  if (element.value) appendLine(text, depth + 1, encodeXmlText(*element.value));
  for (const XmlNode& child : element.children) appendElement(text, child, depth + 1);
  appendLine(text, depth, "</" + element.name + ">");
}

std::string creationTime() {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  char text[32];
  return {text, std::strftime(text, sizeof text, "%d.%m.%Y %H:%M:%S", &local)};
}

template <class Number>
std::string numberText(Number number) {
  if (!std::isfinite(number)) number = 0;
  // In fixed notation the largest double has 309 digits, and the tiniest fractions take fewer than
  // 330 characters, so there is room for any number.
  std::array<char, 400> text;
  const auto result = std::to_chars(text.data(), text.data() + text.size(), number, std::chars_format::fixed);
  std::string written(text.data(), result.ptr);
  const std::size_t point = written.find('.');
  // 5 becomes "5.00" and 2.5 becomes "2.50", while 0.125 keeps its three decimals.
  if (point == written.npos) return written + ".00";
  if (point + 2 == written.size()) written += '0';
  return written;
}

}  // namespace

// The reference holds only until the next child is added to the same element.
XmlNode& XmlNode::addChild(std::string_view childName) {
  return children.emplace_back(XmlNode{std::string(childName), {}, {}});
}

const XmlNode* XmlNode::findChild(std::string_view childName) const {
  const auto found = std::ranges::find(children, childName, &XmlNode::name);
  return found == children.end() ? nullptr : &*found;
}

double XmlNode::number() const {
  std::string_view text = value ? std::string_view(*value) : std::string_view();
  if (equalsIgnoringCase(text.substr(0, 4), "TRUE")) return 1;
  if (text.starts_with('+')) text.remove_prefix(1);
  double number = 0;
  // Reading stops at the first character that doesn't fit, so "12.5 mm" gives 12.5 and "1e5" gives
  // 1. Text without a number leaves the 0. from_chars takes no '+', hence the step before.
  std::from_chars(text.data(), text.data() + text.size(), number, std::chars_format::fixed);
  return std::isfinite(number) ? number : 0;
}

std::string xmlNumberText(double number) {
  return numberText(number);
}
// Widened to double, 0.1f would be written as 0.10000000149011612 instead of 0.10.
std::string xmlNumberText(float number) {
  return numberText(number);
}

bool XmlDocument::parse(std::string_view text) {
  root = {};
  return Parser(text, root).parse();
}

std::string XmlDocument::text() const {
  std::string text;
  appendLine(text, 0, R"(<?xml version="1.0" encoding="UTF-8" standalone="no"?>)");
  appendLine(text, 0, "");
  appendLine(text, 0, "<!DOCTYPE " + root.name + ">");
  appendLine(text, 0, "");
  appendLine(text, 0, "<!-- XML Preference file, written by Brightlane KST Studio (64 Bit) 6.6.2.-->");
  appendLine(text, 0, "<!-- File created on " + creationTime() + "-->");
  appendLine(text, 0, "");
  appendElement(text, root, 0);
  return text;
}

XmlResult XmlDocument::loadFile(const std::string& path) {
  // Cleared before reading, so that a file that can't be read leaves an empty root and not the
  // previous tree.
  root = {};
  const auto text = readTextFile(path);
  if (!text) return XmlResult::notReadable;
  return parse(*text) ? XmlResult::done : XmlResult::damaged;
}

XmlResult XmlDocument::save(const std::string& path) const {
  return writeTextFile(path, text()) ? XmlResult::done : XmlResult::notWritable;
}

XmlResult XmlDocument::saveAsXml(const std::string& path) const {
  PathParts parts = splitPath(path);
  // The dot counts here: "a.prf" becomes "a.xml", but "a.json" becomes "a.json.xml".
  if (parts.extension.size() == 4) parts.extension.clear();
  return save(parts.folder + parts.name + parts.extension + ".xml");
}

// The copy is attempted only after loading has answered `damaged`; a file that can't be read gives
// true without one.
bool keepDamagedDocument(const std::string& path) {
  return XmlDocument().loadFile(path) != XmlResult::damaged ||
         copyFileWithProgress(path, uniqueFileNameIfExists(path + ".damaged"));
}

std::string buildXmlPrefPath(const std::string& storePath, std::string_view name) {
  constexpr std::string_view extension = ".prf";
  // "shop.prf" with the name "print" gives "shop_print.xpf"; a path without ".prf" is kept whole.
  const std::size_t length = storePath.size() - (storePath.ends_with(extension) ? extension.size() : 0);
  return storePath.substr(0, length).append("_").append(name).append(".xpf");
}
