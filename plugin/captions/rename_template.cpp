#include "captions/rename_template.h"

#include <algorithm>

#include "platform/files/paths.h"

namespace {

std::string paddedNumber(std::int64_t number, int digits) {
  std::string text = std::to_string(number);
  return text.insert(number < 0 ? 1 : 0, std::size_t(std::max(digits - int(text.size()), 0)), '0');
}

/// The extension begins at the first point among the last five characters.
std::size_t lengthOfBase(std::string_view name) {
  constexpr std::size_t longestEnding = 5;
  const std::size_t point = name.find('.', name.size() - std::min(name.size(), longestEnding));
  return point < name.size() - 1 ? point : name.size();
}

std::string_view firstCharacters(std::string_view text, int count) {
  std::size_t end = 0;
  for (; end < text.size(); ++end) {
    const bool beginsCharacter = (text[end] & 0xC0) != 0x80;
    if (beginsCharacter && count-- <= 0) break;
  }
  return text.substr(0, end);
}

std::string_view firstNumberIn(std::string_view text) {
  constexpr std::string_view digits = "0123456789";
  const std::size_t start = text.find_first_of(digits);
  return start == text.npos ? "0" : text.substr(start, text.find_first_not_of(digits, start) - start);
}

}  // namespace

std::string buildNameTemplate(const NameSettings& settings) {
  std::string text;
  if (settings.usesLetters) text += "%oN" + paddedNumber(settings.letterCount, 2);
  if (settings.usesWord) text += "%nW" + settings.word;
  if (settings.usesFolder) text += "%oF";
  if (settings.usesIndex) {
    text += "%Ix" + paddedNumber(settings.digits, 2) + '-' + std::to_string(settings.start) + '-' +
            paddedNumber(settings.step, 2);
  }
  if (settings.usesOldIndex) text += "%It";
  return text;
}

NameSettings readNameSettings(std::string_view nameTemplate, NameSettings settings) {
  using enum NameToken::Kind;
  const std::vector<NameToken> tokens = parseNameTemplate(nameTemplate);
  const auto has = [&](NameToken::Kind kind) {
    return std::ranges::count(tokens, kind, &NameToken::kind) > 0;
  };
  settings.usesLetters = has(oldName);
  settings.usesWord = has(word);
  settings.usesFolder = has(folder);
  settings.usesIndex = has(index);
  settings.usesOldIndex = has(oldIndex);
  for (const NameToken& token : tokens) {
    if (token.kind == oldName) settings.letterCount = std::max(token.length, 0);
    if (token.kind == word) settings.word = token.word;
    if (token.kind != index) continue;
    settings.digits = std::clamp(token.length, 0, NameSettings::mostDigits);
    settings.start = std::clamp(token.start, 0, NameSettings::highestStart);
    settings.step = std::max(token.step, 0);
  }
  return settings;
}

CblRenameTemplate::CblRenameTemplate(std::string_view text)
    : keepsNames_(text.size() < 2), tokens_(parseNameTemplate(text)) {}

std::string CblRenameTemplate::makeNewName(const std::string& path) {
  std::string old = getFileNamePart(path);
  if (keepsNames_ || old.empty()) return old;
  const std::string_view base = std::string_view(old).substr(0, lengthOfBase(old));
  std::string name;
  for (const NameToken& token : tokens_) {
    switch (token.kind) {
      case NameToken::Kind::oldName:
        name += firstCharacters(base, token.length);
        break;
      case NameToken::Kind::word:
        name += token.word;
        break;
      case NameToken::Kind::index:
        name += paddedNumber(token.start + namesMade_ * token.step, token.length);
        break;
      case NameToken::Kind::oldIndex:
        name += firstNumberIn(base);
        break;
      case NameToken::Kind::folder:
        name += getFileNamePart(getFolderOfPath(path));
        break;
      case NameToken::Kind::none:
        break;
    }
  }
  ++namesMade_;
  if (name.empty() || name.starts_with('.')) return {};
  name += old.substr(base.size());
  return isPlainFileName(name) ? name : std::string();
}

bool CblRenameTemplate::hasRunningIndex() const {
  const auto first = std::ranges::find(tokens_, NameToken::Kind::index, &NameToken::kind);
  return first != tokens_.end() && first->step != 0;
}
