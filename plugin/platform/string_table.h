#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>

#include "resources/texts.h"

/// `Text` is generated from the names in resources/strings.txt. `Text::none` gives an empty text.
std::string stringText(Text text);

/// Picks one of several texts whose ids follow each other: `textAfter(Text::oneDigitIndex, digits - 1)`.
constexpr Text textAfter(Text first, int steps) {
  return Text(int(first) + steps);
}

/// This is for ids that come from data. An id that the table lacks stands for an empty text.
constexpr Text textWithId(int id) {
  return Text(id);
}

/// Puts the values in the places of a text that are marked by "%s", "%d" and the like; "%%" becomes "%":
///
///     fillText(Text::askReplaceFile, {fileName})
std::string fillText(Text text, std::initializer_list<std::string_view> values);
std::string fillText(std::string_view text, std::initializer_list<std::string_view> values);

/// A file of texts among the resources, for a program that has its own.
class StringTable {
 public:
  explicit StringTable(const std::string& fileName);
  /// The text is empty when there is no such id.
  std::string text(int id) const;

 private:
  std::unordered_map<int, std::string> texts_;
};
