#pragma once

#include <string>
#include <vector>

#include "captions/move_rename.h"
#include "captions/rename_template.h"
#include "platform/files/paths.h"
#include "widgets/dialog.h"
#include "widgets/edit.h"

class TaggedRecordFile;

/// The albums that files can be moved or copied to.
struct TargetAlbums {
  std::vector<NamedPath> folders = {};
  std::string current = {};  ///< This name is chosen at first.
};

/// Names and captions are kept from one time to the next, when the pictures show something else.
std::string describeKeptTexts(std::string texts, const CblIptcBlock& addedIptc);

/// Lets the user put a job of moving and renaming together. It changes no file.
class CblRenameFilesDialog : public CblDialog {
 public:
  enum Item {
    addFiles = 761,
    removeFiles = 762,
    newName = 763,
    templateText = 764,
    templateHelp = 765,
    usesLetters = 768,
    letterCount = 769,
    usesWord = 770,
    word = 771,
    usesIndex = 772,
    digits = 774,
    startNumber = 776,
    step = 778,
    usesOldIndex = 779,
    move = 782,
    folderText = 783,
    browse = 784,
    fileList = 786,
    renameOnly = 787,
    copy = 788,
    usesFolder = 789,
    togglePreview = 790,
    albumList = 791,
    oldName = 794,
    actionsGroup = 796,
    expertMode = 1377,
    toFolder = 1378,
    toAlbum = 1379,
    editIptc = 1446,
    addsIptc = 1447,
    targetPanel = 1448,
    keptTexts = 1449,
  };
  /// With `namesOnly` the caller has its own target and caption, and takes only the template.
  enum class Kind { apply, namesOnly };

  CblRenameFilesDialog(QWidget* owner, Kind kind, const MoveRenameJob& job, TargetAlbums albums,
                       TaggedRecordFile& appStore);

  MoveRenameJob job() const;

 private:
  struct Choice : NameSettings {
    std::string nameTemplate = {}, folder = {};
    bool isExpert = false, addsIptc = false, goesToAlbum = false;
    MoveRenameMode mode = MoveRenameMode::rename;
    int album = 0;

    bool hasTarget() const { return mode != MoveRenameMode::rename; }
  };

  Node filesColumn();
  Node namesGroup();
  Node actions();
  void onCommand(int id) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dropEvent(QDropEvent* event) override;
  void add(const std::vector<std::string>& paths);
  void removeSelected();
  void chooseFolder();
  /// The answer tells whether the user has agreed to the text.
  bool editAddedIptc();
  void showNames();

  Kind kind_;
  TargetAlbums albums_;
  TaggedRecordFile& appStore_;
  std::vector<std::string> paths_;
  CblIptcBlock addedIptc_;
  bool showsNewNames_ = false;
  RenamePlanner planner_;
  Choice choice_;
  Edit<Choice> edit_{choice_};
};
