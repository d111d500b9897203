#pragma once

#include <string>
#include <string_view>
#include <vector>

/// A piece of a template for file names. "%nWUrlaub%Ix03-1-01" is the word "Urlaub" and a running number that
/// has three digits, starts at 1 and grows by 1.
struct NameToken {
  enum class Kind {
    none,      ///< adds nothing
    oldName,   ///< "%oN04": the first letters of the old name
    word,      ///< "%nW" and the word
    index,     ///< "%Ix" with digits, start and step
    oldIndex,  ///< "%It": the number in the old name
    folder,    ///< "%oF": the name of the folder
  };

  Kind kind = Kind::none;
  std::string word = {};
  int length = 0;  ///< letters of the old name, or digits of the running number
  int start = 0, step = 0;
};

/// The pieces of a template, up to the first with an unknown letter. Text before the first belongs to none.
std::vector<NameToken> parseNameTemplate(std::string_view nameTemplate);

/// The name with this running number, which stands at the end when the template has no place for it. Without
/// any pieces the template is the name.
std::string expandNameTemplate(std::string_view nameTemplate, int number, bool padNumber);
