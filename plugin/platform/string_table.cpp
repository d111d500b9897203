#include "platform/string_table.h"

#include <QFile>
#include <unordered_map>

#include "resources/resources.h"

namespace {

/// Each line holds an id, a tab and a text with "\n" for its line breaks. Other lines are comments.
std::unordered_map<int, std::string> readStringTable() {
  std::unordered_map<int, std::string> texts;
  registerResources();
  QFile file(":/brightlane/strings.txt");
  if (!file.open(QFile::ReadOnly)) return texts;
  for (const QByteArray& line : file.readAll().split('\n')) {
    const qsizetype tab = line.indexOf('\t');
    bool isNumber = false;
    const int id = line.left(tab).toInt(&isNumber);
    if (isNumber && tab > 0) texts[id] = line.mid(tab + 1).replace("\\n", "\n").toStdString();
  }
  return texts;
}

}  // namespace

std::string stringText(int id) {
  static const std::unordered_map<int, std::string> texts = readStringTable();
  const auto found = texts.find(id);
  return found == texts.end() ? "" : found->second;
}
