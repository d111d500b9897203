#include "batch/ui/missing_file_dialog.h"

#include <QApplication>
#include <QPushButton>

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "widgets/controls/path_label.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/choosers.h"

namespace {

/// Qt takes only a few characters for what they are, and the others for the end of a pattern or of all.
std::string patternFor(const std::string& fileName) {
  QString pattern = QString::fromStdString(fileName);
  for (QChar& character : pattern)
    if (character.unicode() > 0x7F || (!character.isLetterOrNumber() && character != u'.')) character = u'?';
  return pattern.toStdString();
}

class MissingFileDialog : public CblDialog {
 public:
  enum Item {
    remove = 1480,
    removeAll,
    search,
    change,
    changeAll,
    sign,
    problem,
    oldFolder,
    newFolder,
    changeLines
  };

  MissingFileDialog(QWidget* owner, const std::string& path) : CblDialog(owner, "Fehler"), path_(path) {
    const std::string name = "\"" + getFileNamePart(path) + "\"";
    const bool isExchanged = fileExists(path);
    const std::string missing = isExchanged ? "Die Datei " + name + " enthält jetzt ein anderes Bild !"
                                            : "Konnte die Datei " + name + " nicht finden !";
    if (isExchanged) answer_.newPath = path;
    setContent(column(
        {row({picture(sign, "warning", 32), message(problem, "Fehler beim Laden des Jobs:\n" + missing)}),
         group("Ordner",
               {row({label("Pfad:"), control<CblPathLabel>(oldFolder, getFolderOfPath(path)).stretched()}),
                row({label("neuer Pfad:"),
                     control<CblPathLabel>(newFolder, isExchanged ? getFolderOfPath(path) : "<unbekannt>")
                         .stretched()})}),
         group(
             "Optionen:",
             {label("- \"Löschen\" löscht den zugehörigen Jobeintrag"),
              label(isExchanged
                        ? "- \"Alle Löschen\" löscht alle Jobeinträge mit fehlenden oder anderen Bildern"
                        : "- \"Alle Löschen\" löscht alle Jobeinträge mit fehlenden Dateien"),
              label("- \"Suchen\" erlaubt Ihnen, den neuen Ort der Datei anzugeben"),
              label(changeLines,
                    isExchanged ? "- \"Ändern\" nimmt für diesen Jobeintrag das Bild im neuen Pfad\n"
                                  "- \"Alle Ändern\" nimmt auch für alle anderen die Bilder, die dort liegen"
                                : "- \"Ändern\" ändert den Pfad nur für diesen Jobeintrag\n"
                                  "- \"Alle Ändern\" ändert den Pfad für alle entsprechenden "
                                  "Jobeinträge")}),
         row({button(remove, "Löschen"), button(removeAll, "Alle Löschen"), button(search, "Suchen..."),
              button(change, "Ändern"), button(changeAll, "Alle Ändern"), space(),
              defaultButton(cancelCommand, stringText(Text::cancel))})}));
    showNewPath();
  }

  const MissingFileAnswer& answer() const { return answer_; }

 private:
  void onCommand(int id) override {
    using Kind = MissingFileAnswer::Kind;
    constexpr std::pair<Item, Kind> answers[] = {{remove, Kind::remove},
                                                 {removeAll, Kind::removeAll},
                                                 {change, Kind::change},
                                                 {changeAll, Kind::changeAll}};
    if (id == search) return locateFile();
    for (const auto& [pressed, kind] : answers) {
      if (id != pressed) continue;
      answer_.kind = kind;
      return endDialog(okCommand);
    }
    CblDialog::onCommand(id);
  }

  /// The filter for all files is for a picture that has another name now.
  void locateFile() {
    const std::string name = getFileNamePart(path_);
    const auto chosen =
        showOpenFileDialog(this, {.title = stringText(Text::locateFile),
                                  .filters = {{name, patternFor(name)}, {"Alle Dateien", "*"}},
                                  .folder = splitPath(path_).folder});
    if (!chosen) return;
    if (chosen->size() > longestEntryPath) return showError("Dieser Pfad ist für einen Job zu lang.", this);
    answer_.newPath = *chosen;
    setDlgItemText(*this, newFolder, getFolderOfPath(*chosen));
    showNewPath();
    for (const int id : {int(change), cancelCommand}) item<QPushButton>(*this, id)->setDefault(id == change);
  }

  void showNewPath() {
    const bool isFound = !answer_.newPath.empty();
    for (const Item id : {change, changeAll, changeLines}) enableDlgItem(*this, id, isFound);
  }

  std::string path_;
  MissingFileAnswer answer_;
};

}  // namespace

MissingFileAnswer runMissingFileDialog(QWidget* owner, const std::string& path) {
  MissingFileDialog dialog(owner, path);
  QApplication::beep();
  dialog.runModal();
  return dialog.answer();
}
