#include "widgets/hints.h"

#include <QHelpEvent>
#include <QLabel>
#include <QScreen>
#include <QToolTip>
#include <map>
#include <unordered_map>
#include <utility>

#include "platform/string_table.h"
#include "resources/resources.h"

namespace {

using HintTable = std::map<int, std::string>;  ///< by item

std::map<int, HintTable> readHintTables() {
  std::map<int, HintTable> dialogs;
  for (const QByteArray& line : QByteArray::fromStdString(readResource("tooltips.txt")).split('\n')) {
    QList<QByteArray> fields = line.split('\t');
    if (fields.size() != 3) continue;
    bool isStringId = false;
    int stringId = fields[2].toInt(&isStringId);
    dialogs[fields[0].toInt()][fields[1].toInt()] =
        isStringId ? stringText(stringId) : fields[2].replace("\\n", "\n").toStdString();
  }
  return dialogs;
}

const HintTable& getHintTable(int dialogId) {
  static std::map<int, HintTable> dialogs = readHintTables();
  return dialogs[dialogId];
}

std::function<void(const Hint&)>& hintBox() {
  static std::function<void(const Hint&)> show = [](const Hint&) {};
  return show;
}

/// Shows the hints of one dialog while the mouse is over its items.
class DialogHints : public QObject {
 public:
  DialogHints(CblDialog& dialog, const HintTable& table, HintRule rule)
      : QObject(&dialog), table_(table), rule_(std::move(rule)) {
    for (const auto& [id, text] : table) {
      if (QWidget* item = dialog.findItem(id)) {
        ids_[item] = id;
        item->installEventFilter(this);
      }
    }
  }

  Hint hint(int id) const {
    if (rule_) {
      if (std::optional<Hint> special = rule_(id)) return *special;
    }
    auto found = table_.find(id);
    return found == table_.end() ? Hint() : Hint{found->second};
  }

  bool eventFilter(QObject* watched, QEvent* event) override {
    switch (event->type()) {
      case QEvent::Enter:
        hintBox()(hint(ids_.at(watched)));
        return false;
      case QEvent::Leave:
        hintBox()({});
        return false;
      case QEvent::ToolTip:
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(),
                           wrapped(hint(ids_.at(watched)).text));
        return true;
      default:
        return false;
    }
  }

 private:
  /// Only rich text is wrapped.
  static QString wrapped(const std::string& text) {
    if (text.empty()) return {};
    return "<p>" + QString::fromStdString(text).toHtmlEscaped().replace('\n', "<br>") + "</p>";
  }

  const HintTable& table_;
  HintRule rule_;
  std::unordered_map<const QObject*, int> ids_;
};

}  // namespace

void registerDialogToolTips(CblDialog& dialog, int dialogId, HintRule rule) {
  new DialogHints(dialog, getHintTable(dialogId), std::move(rule));
}

Hint getHintText(const CblDialog& dialog, int id) {
  for (QObject* child : dialog.children()) {
    if (auto* watcher = dynamic_cast<DialogHints*>(child)) return watcher->hint(id);
  }
  return {};
}

void setHintBox(std::function<void(const Hint&)> show) {
  hintBox() = std::move(show);
}

QWidget* showHintWindow(QWidget* owner, int stringId, const QRect& anchor) {
  if (stringId == 0) return nullptr;
  auto* window = new QLabel(QString::fromStdString(stringText(stringId)), owner, Qt::ToolTip);
  window->setAttribute(Qt::WA_DeleteOnClose);
  window->setTextFormat(Qt::PlainText);
  window->setPalette(QToolTip::palette());
  window->setFrameStyle(QFrame::Box);
  window->setMargin(10);
  window->setWordWrap(true);
  window->setFixedWidth(280);
  window->adjustSize();

  QPoint place = anchor.topRight();
  if (place.x() + window->width() > owner->screen()->availableGeometry().right()) {
    place.setX(anchor.left() - window->width());
  }
  window->move(place);
  window->show();
  return window;
}
