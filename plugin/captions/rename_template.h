#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/name_template.h"

/// The pieces of a new name as the dialog offers them, in the order in which they follow each other.
struct NameSettings {
  static constexpr int mostLetters = 99, mostDigits = 10, highestStart = 2'000'000'000, widestStep = 99;

  bool usesLetters = false;
  int letterCount = mostLetters;
  bool usesWord = false;
  std::string word = {};
  bool usesFolder = false;
  bool usesIndex = false;
  int digits = 4, start = 0, step = 1;
  bool usesOldIndex = false;

  bool operator==(const NameSettings&) const = default;
};

std::string buildNameTemplate(const NameSettings& settings);
/// The numbers and the word of pieces that the template lacks stay as `settings` has them.
NameSettings readNameSettings(std::string_view nameTemplate, NameSettings settings = {});

/// Makes the new names of a run, one after the other; its running numbers go on with each.
class CblRenameTemplate {
 public:
  /// A text of less than two characters leaves every name as it is.
  explicit CblRenameTemplate(std::string_view text);

  /// The name is empty when it would be no plain file name, or have nothing before its extension.
  std::string makeNewName(const std::string& path);
  /// Tells whether the same file gets another name the next time.
  bool hasRunningIndex() const;

 private:
  bool keepsNames_;
  std::vector<NameToken> tokens_;
  std::int64_t namesMade_ = 0;
};
