#include "batch/ui/job_manager.h"

#include <QEvent>
#include <utility>

#include "batch/ui/job_window.h"
#include "mainwindow/main_workbench.h"
#include "widgets/input/modal_scope.h"
#include "widgets/standard/alerts.h"
#include "widgets/windows/program_windows.h"

JobManager::JobManager(MainWorkbench& workbench)
    : QObject(&workbench),
      workbench_(workbench),
      job_(workbench.session(), links_),
      runner_(job_, links_),
      editor_(workbench, job_) {
  connect(&job_, &OpenJob::filesRefused, this, &JobManager::showProblem);
  connect(&runner_, &JobRunner::failed, this, &JobManager::showProblem);
  connect(&workbench, &MainWorkbench::closing, this, [this] {
    runner_.stopAndWait();
    editor_.leaveEditMode();
    job_.replaceJob({});
    delete window_;
  });
}

JobManager::~JobManager() {
  delete window_;
}

JobWindow& JobManager::openJobList() {
  QWidget* owner = getOwnerWindow();
  if (!job_.isOpen() && !window_) job_.reopenJob(owner);
  if (!window_) window_ = new JobWindow(owner, *this);
  auto& window = static_cast<JobWindow&>(*window_);
  if (window.parentWidget() != owner) window.changeOwner(owner);
  owner->installEventFilter(this);
  window.showState();
  window.show();
  window.raise();
  window.activateWindow();
  return window;
}

void JobManager::closeJobList() {
  if (!window_) return;
  window_->hide();
  std::exchange(window_, nullptr)->deleteLater();
}

bool JobManager::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::Hide && !event->spontaneous())
    QMetaObject::invokeMethod(this, &JobManager::followOwner, Qt::QueuedConnection);
  return false;
}

/// The light table and the main window take each other's place. A modal dialog would take the window with it
/// when it ends.
void JobManager::followOwner() {
  const QWidget* owner = getOwnerWindow();
  if (window_ && owner && owner != window_->parentWidget() && owner->isVisible() && takesInput(*window_))
    openJobList();
}

bool JobManager::askSaveJobBeforeExit() {
  if (runner_.isRunning()) {
    const std::string question = "Ein Job wird gerade ausgeführt. Möchten Sie ihn anhalten?";
    if (askYesNo(Text::warningCaption, question, getOwnerWindow()) != Answer::yes) return false;
    runner_.stopAndWait();
  }
  if (!job_.isOpen() || (!job_.list().modified && !job_.isAdding())) return true;
  return job_.askSaveJobChanges(&openJobList());
}

/// The message waits for the event loop, since it comes from the end of a task.
void JobManager::showProblem(const std::string& message) {
  const auto show = [this, message] { showError(message, window_ ? window_.data() : getOwnerWindow()); };
  QMetaObject::invokeMethod(this, show, Qt::QueuedConnection);
}
