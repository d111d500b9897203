#include "print/ui/printer_options_dialog.h"

#include <algorithm>

#include "widgets/dialog_items.h"

namespace {

enum PrinterOptionsItem { printerPaperList = 1000, firstPrinterOption };

template <class Named>
std::vector<std::string> namesOfAll(const std::vector<Named>& entries) {
  std::vector<std::string> names;
  for (const Named& entry : entries) names.push_back(entry.name);
  return names;
}

}  // namespace

bool editPrinterOptions(QWidget* owner, PrinterSetup& setup) {
  std::vector<QueuePaper> papers = setup.queue.papers;
  if (std::ranges::count(papers, setup.sheet) == 0) papers.push_back(setup.sheet);
  const std::vector<QueueOption>& options = setup.queue.options;
  Nodes rows{row({label("Papierformat:"), combo(printerPaperList, namesOfAll(papers)).atLeast(220)})};
  for (int id = firstPrinterOption; const QueueOption& option : options)
    rows.push_back(row({label(option.name + ":"), combo(id++, namesOfAll(option.choices))}));
  rows.push_back(row({space(), button(cancelCommand, "Abbrechen"), defaultButton(okCommand, "OK")}));
  CblDialog dialog(owner, "Einstellungen für " + setup.queue.name, column(rows));

  dialog.findItem(printerPaperList)->setToolTip("Die Seiten des Layouts bekommen dieses Format");
  comboSetSelection(dialog, printerPaperList,
                    int(std::ranges::find(papers, setup.sheet) - papers.begin()) + 1);
  for (int id = firstPrinterOption; const QueueOption& option : options) {
    const QueueOption::Choice* choice = option.choiceIn(setup.options);
    dialog.findItem(id)->setToolTip(
        "Eine Einstellung des Druckertreibers; sie gilt für jeden Druck des Layouts");
    comboSetSelection(dialog, id++, choice ? int(choice - option.choices.data()) + 1 : 0);
  }
  if (dialog.runModal() != okCommand) return false;

  setup.sheet = papers[std::size_t(comboGetSelection(dialog, printerPaperList) - 1)];
  for (int id = firstPrinterOption; const QueueOption& option : options) {
    if (const int chosen = comboGetSelection(dialog, id++); chosen > 0)
      setup.options[option.key] = option.choices[std::size_t(chosen - 1)].key;
  }
  return true;
}
