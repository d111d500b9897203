#pragma once

#include <functional>
#include <string>

#include "interfaces/hot_folder_window.h"
#include "widgets/dialog.h"
#include "widgets/edit.h"

inline constexpr int hotFolderTips = 1592;

/// The half of the hot folders' window that edits the selected entry.
class HotFolderSettings : public CblDialog {
 public:
  enum Item {
    tab = 1410,
    inputFolder = 1420,
    outputFolder = 1421,
    archiveFolder = 1422,
    errorFolder = 1423,
    settingsSet = 1430,
    imageAutomatic = 1431,
    cropToFrame = 1432,
    sizeUnchanged = 1433,
    sizeByResolution = 1434,
    sizeByScale = 1435,
    optionSet = 1436,
    fileFormat = 1437,
    formatOptions = 1438,
    preferOriginal = 1439,
    noArchiveWarning = 1440
  };

  /// `block` and `record` must outlive the panel. `record` leads to one of the block's records.
  HotFolderSettings(const HotFolderBlock& block, Edit<HotFolderRecord>& record,
                    std::function<void()> askForFormatOptions);

 private:
  using Folder = std::string HotFolderRecord::*;

  Node inputGroup();
  Node outputGroup();
  Node folderRow(const std::string& name, Item id, Folder folder, const Node& whileEmpty);
  Node choiceRows(const std::string& name, Item id, std::vector<HotFolderChoiceEntry> choices,
                  std::int32_t HotFolderRecord::*field);
  void onCommand(int id) override;
  void chooseFolder(Folder folder, const std::string& caption);
  bool refusesInputFolder(const std::string& folder);

  const HotFolderBlock& block_;
  Edit<HotFolderRecord>& record_;
  std::function<void()> askForFormatOptions_;
};
