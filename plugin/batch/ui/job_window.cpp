#include "batch/ui/job_window.h"

#include <QAbstractButton>
#include <QKeyEvent>
#include <QLayout>
#include <QMenuBar>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>

#include "batch/job_folder.h"
#include "batch/ui/entry_list.h"
#include "batch/ui/job_manager.h"
#include "batch/ui/job_texts.h"
#include "mainwindow/main_workbench.h"
#include "mainwindow/preview/preview_feed.h"
#include "widgets/controls/help_button.h"
#include "widgets/controls/path_label.h"
#include "widgets/dialog_items.h"
#include "widgets/input/held_keys.h"
#include "widgets/literal_text.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"
#include "widgets/windows/popup.h"

// What the window shows; job_commands.cpp has what it does.

namespace {

constexpr int jobWindowTips = 1541, jobWindowPosition = 17, jobProgressSteps = 1000;

Node jobWindowContent(OpenJob& job) {
  using enum JobWindow::Item;
  constexpr int listWidth = 320, listHeight = 100;
  return column({headline(jobName),
                 control<EntryList>(entries, &job).atLeast(listWidth, listHeight).stretched(),
                 row({toolButton(addFrame, "job-add-frame"), toolButton(addAllFrames, "job-add-frames"),
                      toolButton(lightTable, "light-table"), space(), toolButton(editEntry, "job-edit"),
                      toolButton(copyParameters, "job-copy-settings"), toolButton(selectAll, "select-all"),
                      toolButton(deleteEntries, "delete")}),
                 group("Ausgabe", {control<CblPathLabel>(outputFolder), control<CblPathLabel>(sampleName),
                                   control<CblPathLabel>(outputFormat),
                                   button(outputSettings, stringText(Text::outputSettingsTitle) + "...")}),
                 progressBar(progress), control<CblPathLabel>(summary),
                 row({helpButton(help, jobWindowTips), space(), button(stop, "Anhalten"),
                      defaultButton(start, "Starten")})});
}

/// Beside the palette, whose buttons save the entry that is edited.
QPoint usualPlace(const MainWorkbench& workbench, int width) {
  constexpr int gap = 10;
  const QRect palette = workbench.dialogPlace(), screen = workbench.window()->screen()->availableGeometry();
  const int right = palette.right() + gap;
  return {right + width <= screen.right() ? right : palette.left() - gap - width, palette.top()};
}

}  // namespace

JobWindow::JobWindow(QWidget* owner, JobManager& manager)
    : CblDialog(owner, stringText(Text::jobManagerTitle), jobWindowContent(manager.job())),
      manager_(manager) {
  constexpr int firstHeight = 640;
  auto* bar = new QMenuBar(this);
  QMenu* menu = bar->addMenu("&Job");
  connect(menu, &QMenu::aboutToShow, this, [this, menu] { fillJobMenu(*menu); });
  layout()->setMenuBar(bar);
  addAccelerators(jobManagerAccelerators);
  registerDialogToolTips(*this, jobWindowTips);
  item<QAbstractButton>(*this, editEntry)->setCheckable(true);
  item<QProgressBar>(*this, progress)->setRange(0, jobProgressSteps);
  findItem(progress)->setFixedHeight(
      findItem(summary)->sizeHint().height());  // They take turns in one place.
  showDlgItem(*this, lightTable, bool(manager.links().toggleLightTable));

  list().acceptsDrop = [this](const QMimeData& mime) { return acceptsJobListDrop(mime); };
  list().onDrop = [this](const QMimeData& mime) { onJobListDrop(mime); };
  list().setFocus();
  setAcceptDrops(true);  // A frame that is moved over the window becomes a drag then.
  followManager();
  showState();
  resize(QSize(manager.workbench().dialogPlace().width(), firstHeight).expandedTo(minimumSizeHint()));
  placeDialogAtSavedPosition(*this, jobWindowPosition, usualPlace(manager.workbench(), width()));
}

void JobWindow::changeOwner(QWidget* owner) {
  const QPoint place = std::exchange(otherPlace_, pos()).value_or(usualPlace(manager_.workbench(), width()));
  setParent(owner, windowFlags());
  move(place);
}

EntryList& JobWindow::list() const {
  return *item<EntryList>(*this, entries);
}

void JobWindow::followManager() {
  const JobRunner* runner = &manager_.runner();
  connect(&manager_.job(), &OpenJob::stateChanged, this, &JobWindow::showState);
  connect(&manager_.job(), &OpenJob::listChanged, this, [this] { setDlgItemText(*this, summary, ""); });
  connect(&manager_.editor(), &JobEditor::editingChanged, this, [this] {
    // An entry that was selected to be shown isn't the only one that the next start is for.
    if (!manager_.editor().isEditing()) list().clearSelection();
    showState();
  });
  const auto followPreferences = [this] {
    list().screenColors = ScreenColors(manager_.workbench().feed().view().monitor);
    list().viewport()->update();
  };
  connect(&manager_.workbench(), &Workbench::preferencesChanged, this, followPreferences);
  followPreferences();
  connect(runner, &JobRunner::runningChanged, this, &JobWindow::showState);
  connect(runner, &JobRunner::entryStarted, &list(), &EntryList::scrollToPosition);
  connect(runner, &JobRunner::finished, this,
          [this](const std::string& text) { setDlgItemText(*this, summary, text); });
  connect(runner, &JobRunner::progressed, this, [this](double fraction) {
    item<QProgressBar>(*this, progress)->setValue(int(fraction * jobProgressSteps));
  });
  connect(&list(), &EntryList::selectionEdited, this, &JobWindow::showState);
  // Another entry is loaded once the click is over, since that may ask a question.
  connect(&list(), &EntryList::selectionEdited, this, &JobWindow::followSelectionInEditMode,
          Qt::QueuedConnection);
  connect(&list(), &EntryList::doubleClicked, this, [this] {
    if (!manager_.editor().isEditing()) postCommand(editEntry);
  });
}

bool JobWindow::isAvailable(int id) const {
  const bool isRunning = manager_.runner().isRunning(), isEditing = manager_.editor().isEditing();
  if (id == stop) return isRunning;
  if (isRunning) return false;
  if (id == cancelCommand || id == newJob || id == multiJob) return !isEditing;
  if (!manager_.job().isOpen()) return false;
  const std::size_t selected = list().selectedPositions().size();
  switch (id) {
    case addFrame:
    case addAllFrames:
      return !isEditing && !manager_.links().isLightTableShown();
    case editEntry:
      return isEditing || selected == 1;
    case copyParameters:
      return isEditing && selected > 1;
    case selectAll:
      return manager_.job().entryCount() > 0;
    case copy:
    case resetStatus:
      return selected > 0;
    case cut:
    case deleteEntries:
      return !isEditing && selected > 0;
    case start:
      return !isEditing && manager_.job().entryCount() > 0 && !manager_.job().isAdding();
    default:
      return !isEditing;
  }
}

void JobWindow::showState() {
  for (const Item id : {addFrame, addAllFrames, lightTable, deleteEntries, editEntry, copyParameters,
                        selectAll, outputSettings, start, stop})
    enableDlgItem(*this, id, isAvailable(id));
  // Who has clicked on an entry may well mean the whole job.
  setDlgItemText(*this, start, list().selectedPositions().empty() ? "Starten" : "Markierte starten");
  setItemCheck(*this, editEntry, manager_.editor().isEditing());
  list().setEditedPosition(manager_.editor().editedPosition());
  showDlgItem(*this, progress, manager_.runner().isRunning());
  showDlgItem(*this, summary, !manager_.runner().isRunning());
  showOutput();
}

void JobWindow::showOutput() {
  if (!manager_.job().isOpen()) {
    for (const Item id : {outputFolder, sampleName, outputFormat}) setDlgItemText(*this, id, "");
    return setDlgItemText(*this, jobName, stringText(Text::noJob));
  }
  const JobList& job = manager_.job().list();
  const std::string album = manager_.links().albumCaption(job.output.folder());
  setDlgItemText(*this, jobName, job.name + (job.modified ? " *" : ""));
  setDlgItemText(*this, outputFolder, album.empty() ? job.output.folder() : album);
  setDlgItemText(*this, sampleName, stringText(Text::exampleName) + " " + sampleOutputName(job));
  setDlgItemText(*this, outputFormat, outputFormatText(job.output));
}

void JobWindow::fillJobMenu(QMenu& menu) {
  const auto add = [&](const char* text, int id) {
    menu.addAction(text, this, [this, id] { postCommand(id); })->setEnabled(isAvailable(id));
  };
  const auto addJobs = [&](const char* text, bool deletes) {
    QMenu* jobs = menu.addMenu(text);
    jobs->setEnabled(isAvailable(newJob));
    fillWithJobs(*jobs, deletes);
  };
  qDeleteAll(menu.findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
  menu.clear();
  add("Neu\tStrg+N", newJob);
  addJobs("Öffnen", false);
  menu.addSeparator();
  add("Schließen", closeJob);
  add("Speichern\tStrg+S", saveJob);
  add("Speichern als...", saveJobAs);
  menu.addSeparator();
  addJobs("Löschen", true);
  menu.addSeparator();
  add("Multi Job...", multiJob);
}

void JobWindow::fillWithJobs(QMenu& menu, bool deletes) {
  OpenJob& job = manager_.job();
  const std::vector<std::string> names = listJobs();
  if (names.empty()) return menu.addAction(literalText(stringText(Text::noJob)))->setEnabled(false);
  if (deletes)
    menu.addAction(literalText(stringText(Text::allJobs)), this, [this, &job] { job.deleteJob(this, {}); });
  for (const std::string& name : names) {
    QAction* action = menu.addAction(literalText(name), this, [=, this, &job] {
      deletes ? job.deleteJob(this, name) : job.openJobFile(this, name);
    });
    action->setCheckable(true);
    action->setChecked(job.isOpen() && job.list().saved && job.list().name == name);
  }
}

bool JobWindow::onContextMenu(int id, QPoint place) {
  if (id != entries || list().selectedPositions().empty()) return false;
  const auto entry = [this](Item command, Text text, bool isChecked = false) {
    return MenuEntry{command, stringText(text), isChecked, isAvailable(command)};
  };
  const int chosen = choosePopupEntry(*this, place,
                                      {entry(deleteEntries, Text::jobDeleteEntry),
                                       {},
                                       entry(editEntry, Text::jobEditEntry, manager_.editor().isEditing()),
                                       entry(copyParameters, Text::jobCopyParameters),
                                       {},
                                       entry(resetStatus, Text::jobResetStatus)});
  if (chosen != 0) sendCommand(chosen);
  return true;
}

void JobWindow::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Delete && !isRepeated(*event)) return sendCommand(deleteEntries);
  // An Enter that was meant for a dialog before must not start the job.
  const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  const bool isForButton =
      testAttribute(Qt::WA_KeyboardFocusChange) && qobject_cast<QPushButton*>(focusWidget());
  if (!isEnter || isForButton) CblDialog::keyPressEvent(event);
}
