#pragma once

#include <string>
#include <unordered_map>

/// The text of the program's string table with this id; empty when there is none.
std::string stringText(int id);

/// A file of texts among the resources, for a program that has its own.
class StringTable {
 public:
  explicit StringTable(const std::string& fileName);
  /// Empty when there is no such id.
  std::string text(int id) const;

 private:
  std::unordered_map<int, std::string> texts_;
};
