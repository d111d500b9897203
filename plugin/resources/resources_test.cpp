/*
 * Checks the compiled-in tables: string numbers rise and have a text, tool tips refer to known
 * strings, and picture numbers lead to valid drawings. `readTable` cuts a table into rows of
 * tab-separated cells, which the tests walk through.
 */
#include "resources/resources.h"

#include <gtest/gtest.h>

#include <QSvgRenderer>
#include <set>
#include <utility>

// The files are edited by many hands; these tests say which line is wrong.

static QList<QList<QByteArray>> readTable(const std::string& name) {
  const auto table = QByteArray::fromStdString(readResource(name));
  // A missing file reads as empty; without this check its test would pass with no rows.
  EXPECT_FALSE(table.isEmpty()) << name;
  QList<QList<QByteArray>> rows;
  for (const QByteArray& line : table.split('\n')) {
    if (!line.isEmpty() && !line.startsWith('#')) rows.append(line.split('\t'));
  }
  return rows;
}

static std::set<int> stringIds(const std::string& name) {
  std::set<int> ids;
  for (const QList<QByteArray>& row : readTable(name)) {
    int id = row[0].toInt();
    EXPECT_TRUE(row.size() > 2 && id > 0) << "no text: " << row[0].toStdString();
    // Comparing with the largest number so far finds both repeats and disorder.
    EXPECT_TRUE(ids.empty() || id > *ids.rbegin()) << "twice or out of order: " << id;
    ids.insert(id);
  }
  return ids;
}

TEST(Resources, EveryStringIdHasOneTextAndToolTipsUseThem) {
  // Only its checks count here; tool tips can't refer to these strings.
  stringIds("launcher_strings.txt");
  std::set<int> ids = stringIds("strings.txt");
  std::set<std::pair<int, int>> items;
  for (const QList<QByteArray>& row : readTable("tooltips.txt")) {
    ASSERT_EQ(row.size(), 3) << row[0].toStdString();
    EXPECT_TRUE(items.emplace(row[0].toInt(), row[1].toInt()).second) << "twice: " << row[1].toStdString();
    bool isStringId = false;
    int id = row[2].toInt(&isStringId);
    // A third cell that isn't a number is let through.
    EXPECT_TRUE(!isStringId || ids.contains(id)) << "no such text: " << id;
  }
}

TEST(Resources, EveryPictureNumberHasAPicture) {
  for (const QList<QByteArray>& row : readTable("art.txt")) {
    ASSERT_GE(row.size(), 2) << row[0].toStdString();
    EXPECT_TRUE(QSvgRenderer(QByteArray::fromStdString(readResource("art/" + row[1].toStdString() + ".svg")))
                    .isValid())
        << row[1].toStdString();
  }
}
