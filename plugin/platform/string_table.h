#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>

/// The text of the program's string table with this id; empty when there is none.
std::string stringText(int id);

/// Puts the values in the places of a text that are marked by "%s", "%d" and the like; "%%" becomes "%":
///
///     fillText(stringText(187), {fileName})
std::string fillText(std::string_view text, std::initializer_list<std::string_view> values);

/// A file of texts among the resources, for a program that has its own.
class StringTable {
 public:
  explicit StringTable(const std::string& fileName);
  /// Empty when there is no such id.
  std::string text(int id) const;

 private:
  std::unordered_map<int, std::string> texts_;
};
