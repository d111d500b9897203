#include "imagefiles/tags/iptc_fields.h"

#include <algorithm>
#include <charconv>
#include <chrono>

#include "platform/text.h"

namespace {

/// Takes one to `mostDigits` digits from the start of `text`.
std::optional<unsigned> takeDatePart(std::string_view& text, std::ptrdiff_t mostDigits) {
  unsigned number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end - text.data() > mostDigits) return {};
  text.remove_prefix(std::size_t(end - text.data()));
  return number;
}

bool takeDatePoint(std::string_view& text) {
  if (!text.starts_with('.')) return false;
  text.remove_prefix(1);
  return true;
}

unsigned currentYear() {
  const auto today = std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now());
  return unsigned(int(std::chrono::year_month_day(today).year()));
}

/// Takes CR LF, CR and LF alike.
std::string withLineEnds(std::string_view text, char lineEnd) {
  std::string changed;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text.substr(i, 2) == "\r\n") ++i;
    changed += text[i] == '\r' || text[i] == '\n' ? lineEnd : text[i];
  }
  return changed;
}

}  // namespace

std::span<const IptcField> getIptcFieldTable() {
  using enum IptcField::Kind;
  static constexpr IptcField table[] = {
      {1, text, Iptc::caption, 2000, 1405, Text::iptcCaption},
      {1, text, iptcKey(2, 122), 32, 1408, Text::iptcCaptionWriter},
      {1, text, iptcKey(2, 105), 256, 1410, Text::iptcHeadline},
      {1, text, iptcKey(2, 40), 256, 1412, Text::iptcInstructions},
      {2, list, Iptc::keywords, 64, 1414, Text::iptcKeywords},
      {3, text, iptcKey(2, 15), 3, 1419, Text::iptcCategory},
      {3, list, iptcKey(2, 20), 32, 1422, Text::iptcSupplementalCategories},
      {3, digit, Iptc::urgency, 1, 1427, Text::iptcUrgency},
      {4, text, Iptc::byline, 32, 1429, Text::iptcByline},
      {4, text, iptcKey(2, 85), 32, 1431, Text::iptcBylineTitle},
      {4, text, iptcKey(2, 110), 32, 1433, Text::iptcCredit},
      {4, text, iptcKey(2, 115), 32, 1435, Text::iptcSource},
      {5, text, iptcKey(2, 5), 64, 1437, Text::iptcObjectName},
      {5, date, Iptc::dateCreated, 8, 1439, Text::iptcDateCreated},
      {5, text, iptcKey(2, 90), 32, 1442, Text::iptcCity},
      {5, text, iptcKey(2, 95), 32, 1444, Text::iptcProvince},
      {5, text, iptcKey(2, 101), 64, 1446, Text::iptcCountry},
      {5, text, iptcKey(2, 103), 32, 1448, Text::iptcTransmissionReference},
      {6, text, Iptc::copyrightNotice, 128, 1446, Text::iptcCopyrightNotice},
  };
  return table;
}

const IptcField* findIptcField(IptcKey key) {
  const auto table = getIptcFieldTable();
  const auto found = std::ranges::find(table, key, &IptcField::key);
  return found == table.end() ? nullptr : &*found;
}

CblIptcBlock withIptcFieldsOf(const CblIptcBlock& fields, CblIptcBlock block) {
  for (const IptcField& field : getIptcFieldTable()) block.setValues(field.key, fields.values(field.key));
  return block;
}

bool losesIptcFields(const CblIptcBlock& before, const CblIptcBlock& after) {
  return std::ranges::any_of(getIptcFieldTable(), [&](const IptcField& field) {
    const std::vector<std::string> left = after.values(field.key);
    return std::ranges::any_of(before.values(field.key), [&](const std::string& said) {
      return std::ranges::none_of(left,
                                  [&](const std::string& text) { return text.find(said) != text.npos; });
    });
  });
}

std::string iptcDisplayText(std::string_view value) {
  // Some programs end their texts with a zero.
  return withLineEnds(textFromBytes(value.substr(0, value.find('\0'))), '\n');
}

std::string iptcStoredText(std::string_view text) {
  return withLineEnds(text, '\r');
}

std::string formatIptcDate(std::string_view value) {
  if (value.size() != 8) return {};
  const std::string digits(value);
  return iptcDisplayText(digits.substr(6, 2) + '.' + digits.substr(4, 2) + '.' + digits.substr(0, 4));
}

std::optional<std::string> parseIptcDate(std::string_view text) {
  const auto day = takeDatePart(text, 2);
  const auto month = day && takeDatePoint(text) ? takeDatePart(text, 2) : std::nullopt;
  auto year = month && takeDatePoint(text) ? takeDatePart(text, 4) : std::nullopt;
  if (!year || !text.empty()) return {};
  if (*year < 100) *year += 2000 + *year > currentYear() ? 1900 : 2000;
  const std::string digits = std::to_string((*year * 100 + *month) * 100 + *day);
  return std::string(8 - digits.size(), '0') + digits;
}

static std::string fittingValue(const CblIptcBlock& block, IptcKey key) {
  return std::string(fittingText(block.firstValue(key), findIptcField(key)->longest));
}

std::string iptcDescription(const CblIptcBlock& block) {
  return fittingValue(block, Iptc::caption);
}

std::string changedTagText(const TagOfIptc& tag, std::string_view text, const CblIptcBlock& before,
                           const CblIptcBlock& after) {
  std::string value = fittingValue(after, tag.key);
  const std::string former = fittingValue(before, tag.key);
  const bool stays = value == former || (value.empty() && text != former);
  return stays ? std::string(text) : value;
}

std::string formatIptcText(const CblIptcBlock& block, const IptcTextStyle& style) {
  std::string all;
  for (const IptcField& field : getIptcFieldTable()) {
    if (style.onlyLabel != Text::none && style.onlyLabel != field.label) continue;
    for (const std::string& value : block.values(field.key)) {
      const std::string text =
          field.kind == IptcField::Kind::date ? formatIptcDate(value) : iptcDisplayText(value);
      if (text.empty()) continue;
      if (!all.empty()) all += style.separator;
      if (style.hasLabels) all += stringText(field.label) + style.behindLabel;
      all += text;
    }
  }
  return all;
}
