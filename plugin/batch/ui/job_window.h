#pragma once

#include <optional>
#include <string>
#include <vector>

#include "batch/ui/job_links.h"
#include "settings/frame_settings.h"
#include "widgets/dialog.h"

class EntryList;
class JobManager;
class QMenu;
class QMimeData;

/// The window of the job manager. It shows what the manager holds, and has no state of its own but the
/// selection.
class JobWindow : public CblDialog {
 public:
  enum Item {
    resetStatus = 3,
    addAllFrames = 1004,
    lightTable = 1005,
    addFrame = 1007,
    deleteEntries = 1008,
    jobName = 1009,
    start = 1010,
    stop = 1011,
    entries = 1250,
    editEntry = 1252,
    outputSettings = 1259,
    outputFolder = 1260,
    copyParameters = 1281,
    help = 1372,
    selectAll = 1402,
    sampleName = 11001,
    outputFormat = 11002,
    progress = 11003,
    summary = 11004,
    // Menus and keys.
    selectAllByKey = 40008,
    closeJob = 40010,
    cut = 40020,
    quitByKey = 40021,
    newJob = 40022,
    saveJob = 40023,
    closeBySystemKey = 40024,
    multiJob = 40025,
    copy = 40026,
    paste = 40027,
    saveJobAs = 40028,
  };

  JobWindow(QWidget* owner, JobManager& manager);

  /// Asks for the options, and adds the files, or the pictures of one folder.
  void addPictures(const std::vector<DroppedPicture>& pictures);
  void showState();
  /// The window has a place of its own over the light table, and one over the main window.
  void changeOwner(QWidget* owner);

 private:
  void onCommand(int id) override;
  bool onContextMenu(int id, QPoint place) override;
  void keyPressEvent(QKeyEvent* event) override;

  EntryList& list() const;
  bool isAvailable(int id) const;
  void runJobCommand(int id);
  void runEntryCommand(int id);
  void followManager();
  void fillJobMenu(QMenu& menu);
  void fillWithJobs(QMenu& menu, bool deletes);
  void showOutput();

  void addFrames(const std::vector<FrameSettings>& frames);
  bool acceptsJobListDrop(const QMimeData& mime) const;
  void onJobListDrop(const QMimeData& mime);
  void deleteSelectedEntries();
  void chooseOutputSettings();
  void toggleEditMode();
  void followSelectionInEditMode();
  void copySettingsToSelection();
  void closeWindow();

  JobManager& manager_;
  bool isSwitchingEntry_ = false;
  std::optional<QPoint> otherPlace_;
};
