#include "platform/string_table.h"

#include <QByteArray>
#include <QList>
#include <algorithm>

#include "resources/resources.h"

/// Each line holds an id, a name and a text with "\n" for its line breaks. Other lines are comments.
StringTable::StringTable(const std::string& fileName) {
  for (const QByteArray& line : QByteArray::fromStdString(readResource(fileName)).split('\n')) {
    const qsizetype tab = line.indexOf('\t');
    const qsizetype secondTab = line.indexOf('\t', tab + 1);
    bool isNumber = false;
    const int id = line.left(tab).toInt(&isNumber);
    if (isNumber && secondTab > 0) texts_[id] = line.mid(secondTab + 1).replace("\\n", "\n").toStdString();
  }
}

std::string StringTable::text(int id) const {
  const auto found = texts_.find(id);
  return found == texts_.end() ? "" : found->second;
}

std::string stringText(Text text) {
  static const StringTable table("strings.txt");
  return table.text(int(text));
}

std::string fillText(Text text, std::initializer_list<std::string_view> values) {
  return fillText(stringText(text), values);
}

std::string fillText(std::string_view text, std::initializer_list<std::string_view> values) {
  std::string filled;
  auto value = values.begin();
  for (std::size_t mark = text.find('%'); mark != text.npos; mark = text.find('%')) {
    filled += text.substr(0, mark);
    const std::size_t letter = std::min(text.find_first_not_of("0123456789.lh", mark + 1), text.size());
    if (text.substr(letter).starts_with('%')) {
      filled += '%';
    } else if (value != values.end()) {
      filled += *value++;
    }
    text.remove_prefix(std::min(letter + 1, text.size()));
  }
  return filled += text;
}
