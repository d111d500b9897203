/*
 * Decides which hint belongs to the item under the pointer and passes it to Qt's tool tip and to
 * one hint box that serves the whole program. A `DialogHints` object filters the events of a
 * dialog's items; for each it asks the item's `PartHints`, then the dialog's rule, then the table
 * read from the resource. The override is applied last, at the moment of showing, so the stored
 * hints stay as they are. Both helpers are found again among the children of their dialog or
 * control, so hints exist only after registration.
 */
#include "widgets/windows/hints.h"

#include <QHelpEvent>
#include <QToolTip>
#include <map>
#include <utility>

#include "platform/string_table.h"
#include "resources/resources.h"

namespace {

using HintTable = std::map<int, std::string>;  ///< by item

// A row has three fields divided by tabs: dialog, item and text; a line with another count is
// skipped. A third field that is wholly a number is the id of a string: "110", "1223", "57" gives
// item 1223 of dialog 110 the text of string 57.
std::map<int, HintTable> readHintTables() {
  std::map<int, HintTable> dialogs;
  for (const QByteArray& line : QByteArray::fromStdString(readResource("tooltips.txt")).split('\n')) {
    QList<QByteArray> fields = line.split('\t');
    if (fields.size() != 3) continue;
    bool isStringId = false;
    int stringId = fields[2].toInt(&isStringId);
    dialogs[fields[0].toInt()][fields[1].toInt()] =
        isStringId ? stringText(textWithId(stringId)) : fields[2].replace("\\n", "\n").toStdString();
  }
  return dialogs;
}

// The resource is read once, at the first call. An unknown dialog gets an empty table here, so the
// reference is valid for any id.
const HintTable& getHintTable(int dialogId) {
  static std::map<int, HintTable> dialogs = readHintTables();
  return dialogs[dialogId];
}

std::function<void(const Hint&)> hintBox;
std::optional<Hint> hintOverride;

void showInHintBox(const Hint& hint) {
  if (hintBox) hintBox(hintOverride.value_or(hint));
}

/// A long text is wrapped, which Qt does in rich text alone.
QString toolTipText(const QString& text) {
  constexpr int longestLine = 280;
  // Escaping comes first, or the inserted <br> would be escaped too and appear as text.
  const QString lines = text.toHtmlEscaped().replace('\n', "<br>");
  if (QFontMetrics(QToolTip::font()).size(0, text).width() <= longestLine)
    return "<p style='white-space:pre'>" + lines + "</p>";
  return QString("<table width=%1 cellspacing=0 cellpadding=0><tr><td>%2</td></tr></table>")
      .arg(longestLine)
      .arg(lines);
}

/// It answers false when there is nothing to show.
bool showToolTip(const QEvent& request, const Hint& hint) {
  QString text = QString::fromStdString(hintOverride.value_or(hint).text);
  if (text.isEmpty()) return false;
  QToolTip::showText(static_cast<const QHelpEvent&>(request).globalPos(), toolTipText(text));
  return true;
}

/// Knows the hints of the parts of the control that it belongs to.
class PartHints : public QObject {
 public:
  PartHints(QWidget& control, std::function<std::optional<Hint>(QPoint)> rule)
      : QObject(&control), hintAt(std::move(rule)) {}

  std::function<std::optional<Hint>(QPoint)> hintAt;
};

// These helper classes have no Q_OBJECT, so `findChild` can't look for them; hence the dynamic
// cast. Only direct children count, and the first match is taken.
template <class Child>
Child* childOf(const QObject& parent) {
  for (QObject* child : parent.children()) {
    if (auto* found = dynamic_cast<Child*>(child)) return found;
  }
  return nullptr;
}

/// Shows the hints of one dialog while the mouse is over its items.
class DialogHints : public QObject {
 public:
  DialogHints(CblDialog& dialog, int dialogId, HintRule rule)
      : QObject(&dialog), dialog_(dialog), dialogId_(dialogId), rule_(std::move(rule)) {
    dialog.watchItems(*this);
  }

  // A hint from the rule wins even if its text is empty, which is how a rule can silence a row of
  // the table.
  Hint hint(int id) const {
    std::optional<Hint> special = rule_ ? rule_(id) : std::nullopt;
    return special ? *special : getTableHint(dialogId_, id);
  }

  void showChanged() {
    if (!pointedAt_ || hint(*pointedAt_).text == shown_.text) return;
    shown_ = hint(*pointedAt_);
    showInHintBox(shown_);
  }

  bool eventFilter(QObject* watched, QEvent* event) override {
    switch (event->type()) {
      case QEvent::Enter:
        pointedAt_ = dialog_.findItemId(static_cast<QWidget*>(watched));
        shown_ = hint(*pointedAt_);
        showInHintBox(shown_);
        return false;
      case QEvent::MouseMove:
        // Items without parts got their hint on Enter, so only those with parts need a new one as
        // the mouse moves.
        if (childOf<PartHints>(*watched))
          showInHintBox(hintAt(*watched, static_cast<QMouseEvent*>(event)->pos()));
        return false;
      case QEvent::Leave:
        pointedAt_.reset();
        showInHintBox({});
        return false;
      case QEvent::ToolTip:
        // True ends the event here; without a text it goes on to the item itself.
        return showToolTip(*event, hintAt(*watched, static_cast<QHelpEvent*>(event)->pos()));
      default:
        return false;
    }
  }

 private:
  Hint hintAt(const QObject& item, QPoint place) const {
    auto* parts = childOf<PartHints>(item);
    std::optional<Hint> ofPart = parts ? parts->hintAt(place) : std::nullopt;
    return ofPart ? *ofPart : hint(dialog_.findItemId(static_cast<const QWidget*>(&item)));
  }

  const CblDialog& dialog_;
  int dialogId_;
  HintRule rule_;
  std::optional<int> pointedAt_;
  Hint shown_;
};

}  // namespace

// The dialog owns the new object as its parent. Whatever `rule` refers to must last as long as the
// dialog.
void registerDialogToolTips(CblDialog& dialog, int dialogId, HintRule rule) {
  new DialogHints(dialog, dialogId, std::move(rule));
}

Hint getHintText(const CblDialog& dialog, int id) {
  auto* hints = childOf<DialogHints>(dialog);
  return hintOverride.value_or(hints ? hints->hint(id) : Hint());
}

void showChangedHint(const CblDialog& dialog) {
  if (auto* hints = childOf<DialogHints>(dialog)) hints->showChanged();
}

Hint getTableHint(int dialogId, int id) {
  const HintTable& table = getHintTable(dialogId);
  auto found = table.find(id);
  return found == table.end() ? Hint() : Hint{found->second};
}

void setPartHints(QWidget& control, std::function<std::optional<Hint>(QPoint)> hintAt) {
  // Without tracking, Qt reports moves only while a button is pressed, and the hint wouldn't
  // follow the parts.
  control.setMouseTracking(true);
  new PartHints(control, std::move(hintAt));
}

void setHintOverride(std::optional<Hint> hint) {
  hintOverride = std::move(hint);
  // The empty hint gives way to the override if there is one, so a new instruction appears at
  // once; with none, the box is cleared.
  showInHintBox({});
}

void setHintBox(std::function<void(const Hint&)> show) {
  hintBox = std::move(show);
}
