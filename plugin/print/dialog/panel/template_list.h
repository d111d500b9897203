#pragma once

#include <QTreeWidget>

#include "print/dialog/panel/panel_part.h"

/// The templates in their folders, each with a sketch of its cells. A click, Space or Enter applies one.
class TemplateList : public QTreeWidget {
 public:
  explicit TemplateList(PrintDesk* desk);

 protected:
  void showEvent(QShowEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void fill();
  QTreeWidgetItem* folderItem(const std::string& folder);
  void showCurrent();
  void choose(QTreeWidgetItem* row);

  PrintDesk& desk_;
  std::unordered_map<std::string, QTreeWidgetItem*> rows_;  ///< by the key of a template or folder
  std::optional<std::pair<Paper, Point>> filledFor_;        ///< The sketches depend on paper and margins.
};
