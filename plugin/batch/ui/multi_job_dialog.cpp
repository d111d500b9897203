#include "batch/ui/multi_job_dialog.h"

#include <QListWidget>

#include "batch/job_folder.h"
#include "batch/ui/job_runner.h"
#include "widgets/dialog_items.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"

namespace {

class MultiJobDialog : public CblDialog {
 public:
  enum Item {
    jobs = 1466,
    start = 1467,
    resetsStatus = 1468,
    stop = 1469,
    summary = 1470,
    selectAllByKey = 40008
  };
  static constexpr int tips = 1558, position = 29;

  MultiJobDialog(QWidget* owner, JobRunner& runner) : CblDialog(owner, "Multi Job"), runner_(runner) {
    setContent(
        column({group("Ausgewählte Jobs", {list(jobs, listJobs()).atLeast(280, 180).stretched()}).stretched(),
                check(resetsStatus, "Reset des Status vor Ausführung"), paragraph(summary),
                row({button(cancelCommand, "Abbrechen"), space(), button(stop, "Anhalten"),
                     defaultButton(start, "Starten")})}));
    names().setSelectionMode(QAbstractItemView::ExtendedSelection);
    names().setFocus();
    setItemCheck(*this, resetsStatus, true);
    registerDialogToolTips(*this, tips);
    placeDialogAtSavedPosition(*this, position);

    connect(&names(), &QListWidget::itemSelectionChanged, this, &MultiJobDialog::showButtons);
    connect(&runner, &JobRunner::runningChanged, this, &MultiJobDialog::showButtons);
    connect(&runner, &JobRunner::finished, this,
            [this](const std::string& text) { setDlgItemText(*this, summary, text); });
    connect(&runner, &JobRunner::jobFinished, this, [this](const std::string& name) {
      for (QListWidgetItem* line : names().findItems(QString::fromStdString(name), Qt::MatchExactly)) {
        line->setSelected(false);
        names().scrollToItem(line, QAbstractItemView::PositionAtCenter);
      }
    });
    showButtons();
  }

 private:
  QListWidget& names() const { return *item<QListWidget>(*this, jobs); }

  std::vector<std::string> chosenNames() const {
    std::vector<std::string> chosen;
    for (int line = 0; line < names().count(); ++line)
      if (names().item(line)->isSelected()) chosen.push_back(names().item(line)->text().toStdString());
    return chosen;
  }

  void onCommand(int id) override {
    if (id == stop) runner_.stop();
    if (runner_.isRunning()) return;
    if (id == selectAllByKey) names().selectAll();
    if (id == start) {
      setDlgItemText(*this, summary, "");
      runner_.startMultiJob(this, chosenNames(), isItemChecked(*this, resetsStatus));
    }
    CblDialog::onCommand(id);
  }

  void showButtons() {
    const bool isRunning = runner_.isRunning();
    for (const int id : {int(jobs), int(resetsStatus), int(cancelCommand)})
      enableDlgItem(*this, id, !isRunning);
    enableDlgItem(*this, start, !isRunning && !chosenNames().empty());
    enableDlgItem(*this, stop, isRunning);
  }

  JobRunner& runner_;
};

}  // namespace

void runMultiJobDialog(QWidget* owner, JobRunner& runner) {
  MultiJobDialog(owner, runner).runModal();
}
