/*
 * Turns RTF into paragraphs of styled runs by consuming `rest_` from the front, one token at a
 * time. An opening brace saves the current group and its closing brace restores it, so format,
 * alignment and destination end with the group. The destination decides whether a character joins
 * the paragraph, a font's name or nothing. Fonts and colours are looked up when a character is
 * added, so the tables must precede the text that uses them. Reading stops at the end of the
 * outermost group or the input, or at the character limit, and what was read until then is the
 * result.
 */
#include <algorithm>
#include <charconv>
#include <map>
#include <utility>

#include "platform/text.h"
#include "print/page/rich_text.h"
#include "print/page/stored_text.h"

namespace {

constexpr std::size_t deepestGroup = 64, mostTableEntries = 8192, longestFaceName = 257;

/// These groups hold no text of the page, although they aren't marked as something to skip.
constexpr std::string_view foreignGroups[] = {
    "stylesheet", "info",    "pict",    "object",     "fldinst", "footnote", "header",    "headerl",
    "headerr",    "headerf", "footer",  "footerl",    "footerr", "footerf",  "filetbl",   "listtable",
    "revtbl",     "shp",     "shppict", "nonshppict", "xe",      "tc",       "annotation"};

constexpr std::pair<std::string_view, char32_t> characterWords[] = {
    {"line", '\n'},   {"tab", '\t'},    {"emdash", U'—'},    {"endash", U'–'},    {"bullet", U'•'},
    {"lquote", U'‘'}, {"rquote", U'’'}, {"ldblquote", U'“'}, {"rdblquote", U'”'}, {"~", U'\u00A0'},
    {"-", U'\u00AD'}, {"_", U'\u2011'}, {"\\", '\\'},        {"{", '{'},          {"}", '}'}};

constexpr std::pair<std::string_view, TextAlignment> alignmentWords[] = {{"pard", TextAlignment::left},
                                                                         {"ql", TextAlignment::left},
                                                                         {"qc", TextAlignment::center},
                                                                         {"qr", TextAlignment::right},
                                                                         {"qj", TextAlignment::justified}};

class RtfReader {
 public:
  explicit RtfReader(std::string_view rtf) : rest_(rtf) {}

  RichText read() {
    while (!rest_.empty() && characters_ < mostTextCharacters && readNext()) {
    }
    // Text after the last \par still becomes a paragraph. An empty remainder does so just when
    // there is no paragraph yet, which keeps the promise that the result has one.
    if (!paragraph_.runs.empty() || text_.empty()) endParagraph();
    return std::move(text_);
  }

 private:
  enum class Destination { text, fonts, colors, skipped };
  struct Format {
    // Without a value the font of \deff applies, even if that word is read later than this format
    // was set up. The 24 half-points are 12 points.
    std::optional<int> face = {};
    int color = 0, halfPoints = 24;
    bool bold = false, italic = false, underline = false, strikeout = false;
  };
  struct Group {
    Destination destination = Destination::text;
    Format format = {};
    TextAlignment alignment = TextAlignment::left;
    int substitutes = 1;  ///< So many characters follow each \u for readers that don't know it.
  };

  /// False at the end of the outermost group.
  bool readNext() {
    const char next = rest_.front();
    if (next != '{' && next != '}' && next != '\\') return readPlain(), true;
    rest_.remove_prefix(1);
    if (next == '\\') return readControl(), true;
    substitutesLeft_ = 0;
    if (next == '{') {
      // Deeper groups are merely counted and their content is skipped. The count pairs their
      // closing braces, so that the right group is restored afterwards.
      if (outer_.size() < deepestGroup)
        outer_.push_back(group_);
      else
        ++tooDeep_;
    } else if (tooDeep_ > 0) {
      --tooDeep_;
    } else {
      // `outer_` holds one entry while the outermost group is open, so this brace closes it.
      // Whatever follows isn't read: "a}b" gives "a".
      if (outer_.size() <= 1) return false;
      group_ = outer_.back();
      outer_.pop_back();
    }
    return true;
  }

  bool isSkipping() const { return tooDeep_ > 0 || group_.destination == Destination::skipped; }

  void readPlain() {
    // A document that was kept as UTF-8 may hold such characters as they are.
    std::size_t size = 1;
    // A lead byte takes up to three continuation bytes with it. In "\xFC\xDF" the second byte is
    // no continuation, so each byte passes alone to textFromBytes and they become "ü" and "ß".
    while (size < std::min<std::size_t>(rest_.size(), 4) && (rest_.front() & 0xC0) == 0xC0 &&
           (rest_[size] & 0xC0) == 0x80)
      ++size;
    const std::string_view bytes = take(size);
    // Raw line breaks are layout of the RTF source, not text. They are tested first and so don't
    // use up a substitute.
    if (bytes == "\r" || bytes == "\n" || isSkipping() || isSubstitute()) return;
    if (bytes == ";" && group_.destination != Destination::text) return endTableEntry();
    // The space that parts the control words from a font's name is dropped while the name is still
    // empty. Later spaces belong to the name.
    if (bytes != " " || group_.destination != Destination::fonts || !faceName_.empty())
      addCharacter(textFromBytes(bytes));
  }

  void readControl() {
    if (rest_.empty()) return;
    const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
    const auto letters = std::size_t(std::ranges::find_if_not(rest_, isLetter) - rest_.begin());
    // Without letters the word is a single symbol, such as \{ or \~. It takes no number, and a
    // space after it is text.
    const std::string_view word = take(std::max<std::size_t>(letters, 1));
    if (word == "'") return readHexadecimal();
    const std::optional<int> number = letters > 0 ? takeNumber() : std::nullopt;
    if (letters > 0 && rest_.starts_with(' ')) take(1);
    // Binary data is passed over even in skipped groups, because its bytes may look like braces.
    // After \bin3 the bytes "}}}" close nothing. A negative count takes nothing, and too large a
    // count takes the rest of the input.
    if (word == "bin")
      take(std::size_t(std::max(number.value_or(0), 0)));
    else if (!isSkipping() && !isSubstitute())
      obey(word, number);
  }

  void readHexadecimal() {
    // The digits are taken before the checks, or they would show up as text whenever the character
    // itself is dropped. Without valid digits the byte stays 0, which addCharacter discards as a
    // control character.
    const std::string_view digits = take(2);
    unsigned char byte = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), byte, 16);
    if (!isSkipping() && !isSubstitute()) addCharacter(textFromBytes(std::string(1, char(byte))));
  }

  std::optional<int> takeNumber() {
    int number = 0;  // It stays 0 when the digits are too many.
    // For a number out of range, from_chars still moves past all its digits, so none of them is
    // left behind as text.
    const auto size = std::size_t(std::from_chars(rest_.begin(), rest_.end(), number).ptr - rest_.begin());
    return take(size).empty() ? std::nullopt : std::optional(number);
  }

  std::string_view take(std::size_t size) {
    const std::string_view taken = rest_.substr(0, size);
    rest_.remove_prefix(taken.size());
    return taken;
  }

  // Uses up one substitute per call, so it must be asked exactly once per token and last in a
  // condition.
  bool isSubstitute() { return substitutesLeft_ > 0 && substitutesLeft_-- > 0; }

  void obey(std::string_view word, std::optional<int> number) {
    const int value = number.value_or(0);
    // From here to the end of the group nothing is obeyed, so a table word after \* can't switch
    // the destination back.
    if (word == "*" || std::ranges::count(foreignGroups, word) > 0) group_.destination = Destination::skipped;
    if (word == "fonttbl") group_.destination = Destination::fonts;
    if (word == "colortbl") group_.destination = Destination::colors;
    if (word == "deff") defaultFace_ = value;
    if (word == "uc") group_.substitutes = std::clamp(value, 0, 8);
    // Values above 32767 are written as negative numbers, and the cast wraps them: -8704 becomes
    // 0xDE00.
    if (word == "u") addUnit(char16_t(value));
    if (word == "red") color_.red = std::uint8_t(std::clamp(value, 0, 255));
    if (word == "green") color_.green = std::uint8_t(std::clamp(value, 0, 255));
    if (word == "blue") color_.blue = std::uint8_t(std::clamp(value, 0, 255));
    if ((word == "par" || word == "\n" || word == "\r") && group_.destination == Destination::text)
      endParagraph();
    for (const auto& [name, character] : characterWords)
      if (word == name) addCharacter(textFromWide(std::wstring(1, wchar_t(character))));
    for (const auto& [name, alignment] : alignmentWords)
      if (word == name) group_.alignment = alignment;
    changeFormat(word, number);
  }

  void changeFormat(std::string_view word, std::optional<int> number) {
    Format& format = group_.format;
    // A missing number differs from 0 too, so \b switches on and \b0 off.
    const bool isOn = number != 0;
    if (word == "plain") format = {};
    // Inside the font table the same word numbers the entry being read, which endTableEntry takes
    // from the format.
    if (word == "f") format.face = number;
    if (word == "cf") format.color = number.value_or(0);
    if (word == "fs")
      format.halfPoints =
          std::clamp(number.value_or(24), int(2 * smallestFontPoints), int(2 * largestFontPoints));
    if (word == "b") format.bold = isOn;
    if (word == "i") format.italic = isOn;
    if (word == "ul" || word == "ulnone") format.underline = isOn && word == "ul";
    if (word == "strike") format.strikeout = isOn;
  }

  void addUnit(char16_t unit) {
    substitutesLeft_ = group_.substitutes;
    const char32_t high = std::exchange(highSurrogate_, 0);
    if (unit >= 0xD800 && unit < 0xDC00)
      highSurrogate_ = unit;
    else if (unit < 0xD800 || unit >= 0xE000)
      addCharacter(textFromWide(std::wstring(1, unit)));
    else if (high != 0)
      addCharacter(
          textFromWide(std::wstring(1, wchar_t(0x10000 + ((high & 0x3FF) << 10 | (unit & 0x3FFU))))));
  }

  void addCharacter(const std::string& character) {
    if (character.empty()) return;
    const bool isControl = static_cast<unsigned char>(character.front()) < ' ' || character == "\x7F";
    if (group_.destination == Destination::fonts && !isControl && faceName_.size() < longestFaceName)
      faceName_ += character;
    if (group_.destination != Destination::text || (isControl && character != "\n" && character != "\t"))
      return;
    paragraph_.append(character, font());
    ++characters_;
  }

  void endTableEntry() {
    if (group_.destination == Destination::fonts && faces_.size() < mostTableEntries && !faceName_.empty())
      faces_[group_.format.face.value_or(0)] = faceName_;
    // An entry without colour words stores the default colour. The usual empty first entry thus
    // keeps the numbering, and \cf1 finds the second entry.
    if (group_.destination == Destination::colors && colors_.size() < mostTableEntries)
      colors_.push_back(color_);
    faceName_.clear();
    color_ = {};
  }

  void endParagraph() {
    // The alignment at the end of the paragraph holds for all of it, wherever in the paragraph it
    // was set.
    paragraph_.alignment = group_.alignment;
    // The empty text gives an empty paragraph the one empty run it needs for its height.
    paragraph_.append({}, font());
    text_.push_back(std::exchange(paragraph_, {}));
    // Paragraph ends count towards the limit too, so a long row of \par can't grow the result
    // without bound.
    ++characters_;
  }

  TextFont font() const {
    const Format& format = group_.format;
    const auto face = faces_.find(format.face.value_or(defaultFace_));
    return {face != faces_.end() ? face->second : TextFont().name,
            format.halfPoints / 2.0,
            format.bold,
            format.italic,
            format.underline,
            format.strikeout,
            std::size_t(format.color) < colors_.size() ? colors_[std::size_t(format.color)] : PageColor()};
  }

  std::string_view rest_;
  Group group_;
  std::vector<Group> outer_;
  std::size_t tooDeep_ = 0;
  int substitutesLeft_ = 0;
  char32_t highSurrogate_ = 0;

  std::map<int, std::string> faces_;
  std::vector<PageColor> colors_;
  int defaultFace_ = 0;
  std::string faceName_;
  PageColor color_;

  RichText text_;
  TextParagraph paragraph_;
  int characters_ = 0;
};

}  // namespace

bool isRtf(std::string_view text) {
  return text.starts_with("{\\rtf");
}

RichText readRtf(std::string_view rtf) {
  return RtfReader(rtf).read();
}
