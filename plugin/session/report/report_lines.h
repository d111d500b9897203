#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include "platform/string_table.h"

/// The text of a report: a value on each line, behind labels that end in one column.
class ReportLines {
 public:
  static constexpr int indent = 4, labelWidth = 30, valueWidth = 8;
  static constexpr std::string_view lineEnd = "\r\n";

  const std::string& text() const { return text_; }

  void blank() { line(std::string(indent, ' ')); }
  void line(std::string_view content = {}) { text_.append(content).append(lineEnd); }
  void title(const std::string& title);
  void group(Text label);
  void heading(Text label);

  /// `value` stands directly behind the colon and its blank.
  void plain(const std::string& label, const std::string& value);
  void plain(Text label, const std::string& value);
  void text(Text label, const std::string& value) { plain(label, padded(value)); }
  void number(Text label, int value, const std::string& unit = {}) {
    text(label, std::to_string(value) + unit);
  }
  void real(Text label, double value, int decimals = 2);
  void flag(Text label, bool value) { text(label, yesOrNo(value)); }
  /// The word at `index`; there may be none, or `Text::none` in its place.
  void word(Text label, int index, std::initializer_list<Text> words);

  /// With blanks before it up to `width` characters.
  static std::string padded(const std::string& text, int width = valueWidth);
  static std::string yesOrNo(bool value);

 private:
  std::string text_;
};
