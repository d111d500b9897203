#pragma once

#include <QObject>
#include <QPointer>

#include "batch/ui/job_editor.h"
#include "batch/ui/job_links.h"
#include "batch/ui/job_runner.h"
#include "batch/ui/open_job.h"

class JobWindow;
class MainWorkbench;

/// All that belongs to jobs while the main window lives: the open job, its run, the edit mode, and the window
/// that shows them. The job stays open when that window closes with its question cancelled.
class JobManager : public QObject {
  Q_OBJECT
 public:
  /// It belongs to the workbench.
  explicit JobManager(MainWorkbench& workbench);
  ~JobManager() override;

  MainWorkbench& workbench() const { return workbench_; }
  JobLinks& links() { return links_; }
  OpenJob& job() { return job_; }
  JobRunner& runner() { return runner_; }
  JobEditor& editor() { return editor_; }

  /// Shows the window above the light table while that is shown, and else above the main window.
  JobWindow& openJobList();
  void closeJobList();
  /// Stops a run, if the user agrees, and asks about the job's changes. It answers false when the program is
  /// to go on.
  bool askSaveJobBeforeExit();

 private:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void followOwner();
  void showProblem(const std::string& message);

  MainWorkbench& workbench_;
  JobLinks links_;
  OpenJob job_;
  JobRunner runner_;
  JobEditor editor_;
  QPointer<QWidget> window_;  ///< It is null while the window is closed.
};
