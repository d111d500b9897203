#pragma once

#include <QObject>
#include <optional>
#include <string>
#include <vector>

#include "batch/copy_setting.h"
#include "batch/ui/open_job.h"

class MainWorkbench;

/// The edit mode: the main window shows one entry of the open job in place of its own picture. Nothing that
/// the user does to it reaches the preferences, the recent pictures or a store.
class JobEditor : public QObject {
  Q_OBJECT
 public:
  JobEditor(MainWorkbench& workbench, OpenJob& job) : workbench_(workbench), job_(job) {}

  bool isEditing() const { return edited_ != 0; }
  /// The answer is -1 outside the edit mode.
  int editedPosition() const { return isEditing() ? job_.list().positionOf(edited_) : -1; }
  bool isTitleTaken(const std::string& title) const { return job_.list().hasFrameTitle(title, edited_); }

  /// Begins the edit mode, or goes on to another entry after asking about the changes. It answers false when
  /// all stays as it was.
  bool edit(QWidget* owner, int position);
  void commitEditedJobEntry(QWidget* owner);
  /// Asks about the changes first. It answers false when the edit mode goes on.
  bool endJobEntryEditMode(QWidget* owner);
  /// Asks nothing, and drops the changes.
  void leaveEditMode();

  /// Hands groups of what the main window shows to other entries.
  void copySettingsTo(QWidget* owner, const std::vector<int>& positions, const CopySettingsChoice& choice);

 signals:
  void editingChanged();

 private:
  /// What stands again when the edit mode ends.
  struct FormerView {
    std::optional<DoubleRect> zoom;
    std::vector<DoublePoint> measuringPoints;
    GreyConversionSettings greyOfNewPictures;
  };

  JobEntry shownEntry() const;
  bool store(QWidget* owner);
  bool settleChanges(QWidget* owner);
  void show(const JobEntry& entry, DocumentFile file);
  void showFormerView();

  MainWorkbench& workbench_;
  OpenJob& job_;
  FormerView formerView_;
  EntryId edited_ = 0;
  AutomaticSteps stepsBefore_;  ///< The entry had these when it was loaded, and they have run since.
  JobEntry unchanged_;          ///< The main window showed this when the entry was loaded, or stored last.
};
