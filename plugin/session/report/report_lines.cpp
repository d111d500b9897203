#include "session/report/report_lines.h"

#include <algorithm>

#include "platform/string_table.h"
#include "platform/text.h"

namespace {

bool beginsCharacter(char byte) {
  return (byte & 0xC0) != 0x80;
}

int characterCount(const std::string& text) {
  return int(std::ranges::count_if(text, beginsCharacter));
}

std::string cutLabel(std::string label) {
  while (characterCount(label) > ReportLines::labelWidth) label = fittingText(label, label.size() - 1);
  return label;
}

std::string labelField(const std::string& label) {
  return ReportLines::padded(cutLabel(label), ReportLines::indent + ReportLines::labelWidth);
}

}  // namespace

std::string ReportLines::padded(const std::string& text, int width) {
  return std::string(std::max(0, width - characterCount(text)), ' ') + text;
}

std::string ReportLines::yesOrNo(bool value) {
  return stringText(value ? Text::reportYes : Text::reportNo);
}

void ReportLines::title(const std::string& title) {
  line(std::string(indent, ' ') + title);
  line(std::string(indent, ' ') + std::string(characterCount(title), '-'));
}

void ReportLines::group(Text label) {
  heading(label);
  line(labelField(std::string(characterCount(stringText(label)), '-')));
}

void ReportLines::heading(Text label) {
  line(labelField(stringText(label)) + ":");
}

void ReportLines::plain(const std::string& label, const std::string& value) {
  line(labelField(label) + ": " + value);
}

void ReportLines::plain(Text label, const std::string& value) {
  plain(stringText(label), value);
}

void ReportLines::real(Text label, double value, int decimals) {
  text(label, formatFixedPoint(value, decimals));
}

void ReportLines::word(Text label, int index, std::initializer_list<Text> words) {
  const Text chosen = index >= 0 && index < std::ssize(words) ? words.begin()[index] : Text::none;
  text(label, chosen != Text::none ? stringText(chosen) : "???");
}
