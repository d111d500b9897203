#include "print/dialog/panel/template_list.h"

#include <QKeyEvent>
#include <QPainter>

#include "platform/files/paths.h"
#include "print/layout/templates.h"
#include "widgets/look/artwork.h"

namespace {

constexpr int sketchSide = 30;
constexpr int templateKeyRole = Qt::UserRole;

QIcon sketchOf(const std::vector<TemplateElement>& cells, const Paper& paper, double pixelRatio) {
  QPixmap sketch(QSize(sketchSide, sketchSide) * pixelRatio);
  sketch.setDevicePixelRatio(pixelRatio);
  sketch.fill(Qt::transparent);
  QPainter painter(&sketch);
  painter.setRenderHint(QPainter::Antialiasing);
  const double scale = (sketchSide - 2) / std::max(paper.width, paper.height);
  painter.translate((sketchSide - paper.width * scale) / 2, (sketchSide - paper.height * scale) / 2);
  painter.scale(scale, scale);
  painter.fillRect(QRectF(0, 0, paper.width, paper.height), QColor(0xDC, 0xDC, 0xDC));
  const QTransform sheet = painter.transform();
  for (const TemplateElement& cell : cells) {
    painter.setTransform(turnOf({.frame = cell.box, .angle = cell.angle}) * sheet);
    painter.fillRect(toQRectF(cell.box),
                     cell.type == textCellKind ? QColor(0x9A, 0x9A, 0x9A) : QColor(0x50, 0x50, 0x50));
  }
  painter.end();
  return sketch;
}

}  // namespace

TemplateList::TemplateList(PrintDesk* desk) : desk_(*desk) {
  setHeaderHidden(true);
  setIndentation(14);
  setIconSize({sketchSide, sketchSide});
  setExpandsOnDoubleClick(false);
  const auto follow = [this] {
    if (!isVisible()) return;
    if (filledFor_ != std::pair(desk_.editor.paper(), desk_.editor.settings().minimumMargins)) fill();
    showCurrent();
  };
  connect(this, &QTreeWidget::itemClicked, this, &TemplateList::choose);
  connect(&desk->editor, &LayoutEditor::settingsChanged, this, follow, Qt::QueuedConnection);
  connect(&desk->printer, &CblPrinter::changed, this, follow, Qt::QueuedConnection);
  connect(&desk->commands, &LayoutCommands::templatesChanged, this, [this] { filledFor_.reset(); });
}

void TemplateList::showEvent(QShowEvent* event) {
  QTreeWidget::showEvent(event);
  fill();
  showCurrent();
}

void TemplateList::keyPressEvent(QKeyEvent* event) {
  const bool chooses =
      event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter || event->key() == Qt::Key_Space;
  if (chooses && currentItem()) return choose(currentItem());
  QTreeWidget::keyPressEvent(event);
}

void TemplateList::fill() {
  std::vector<std::string> open{stringText(Text::standardLayoutsFolder)};
  if (!rows_.empty()) open.clear();
  for (const auto& [key, row] : rows_) {
    if (row->isExpanded()) open.push_back(key);
  }
  clear();
  rows_.clear();
  const Paper& paper = desk_.editor.paper();
  filledFor_ = {paper, desk_.editor.settings().minimumMargins};
  for (const CblTemplateEntry& entry : desk_.commands.templates().entries()) {
    const auto cells = templateCells(entry.record, paper, desk_.editor.settings());
    const std::string count = entry.record.type == photoSize ? " (" + std::to_string(cells.size()) + ')' : "";
    auto* row =
        new QTreeWidgetItem(folderItem(entry.group()), {QString::fromStdString(entry.record.name + count)});
    row->setIcon(0, sketchOf(cells, paper, devicePixelRatioF()));
    row->setData(0, templateKeyRole, QByteArray::fromStdString(entry.key));
    rows_[entry.key] = row;
  }
  for (const std::string& key : open) {
    if (rows_.contains(key)) rows_[key]->setExpanded(true);
  }
}

QTreeWidgetItem* TemplateList::folderItem(const std::string& folder) {
  if (folder.empty()) return invisibleRootItem();
  if (!rows_.contains(folder)) {
    auto* row = new QTreeWidgetItem(folderItem(getFolderOfPath(folder)),
                                    {QString::fromStdString(getFileNamePart(folder))});
    row->setIcon(0, artwork("folder").pixmap(QSize(16, 16), devicePixelRatioF()));
    row->setFlags(Qt::ItemIsEnabled);
    rows_[folder] = row;
  }
  return rows_[folder];
}

void TemplateList::showCurrent() {
  const auto current = rows_.find(desk_.editor.settings().lastTemplateName);
  if (current == rows_.end()) return clearSelection();
  setCurrentItem(current->second);
  scrollToItem(current->second);
}

void TemplateList::choose(QTreeWidgetItem* row) {
  const std::string key = row->data(0, templateKeyRole).toByteArray().toStdString();
  if (key.empty()) return row->setExpanded(!row->isExpanded());
  desk_.commands.selectTemplate(key);
}
