#pragma once

#include <QEventLoop>
#include <QTimer>
#include <functional>
#include <vector>

#include "batch/hotfolder/hot_folder_watch.h"
#include "interfaces/hot_folder_window.h"

/// Tells whether the dialog library, which has the window, is there.
bool isHotFolderAvailable();

/// What the hot folders need of the program's windows and options.
struct HotFolderLinks {
  std::vector<HotFolderChoiceEntry> optionChoices = {};
  /// Gives the options of the set that an entry names, or throws `WorkFailed`.
  std::function<PreferencesRecord(const HotFolderRecord& entry)> optionsOfSet = {};
  /// Lets the user change the options of a file type; the answer is false when the user cancels.
  std::function<bool(EblSaveType type, WriterOptions& options)> editTypeOptions = {};
  std::function<void(const std::string& path)> fileWritten = [](auto&) {};
  std::function<void()> showGuideMovie = {};  ///< It is empty when no movie is installed.
};

/// Stands between the library's window and the watch: it does what the window asks, keeps the list, and tells
/// the window how the work goes. It never changes the open picture.
class HotFolderController {
 public:
  HotFolderController(const PictureDocument& open, HotFolderLinks links);

  /// Shows the window until the user leaves it.
  void run();

 private:
  HotFolderBlock buildHotFolderBlock();
  HotFolderWatch::Listener watchListener();
  void answer(const HotFolderRequest& request);
  void start();
  void takeList(const std::vector<HotFolderRecord>& entries);
  void editFormatOptions(const HotFolderRecord& entry) const;
  void leaveAfterWork();
  void showFile(const std::string& name);

  const PictureDocument& open_;
  HotFolderLinks links_;
  std::vector<HotFolderRecord> entries_;
  bool isLeaving_ = false;
  QEventLoop loop_;
  QTimer nextLook_;
  HotFolderWatch watch_;
  TaskGroup saving_{{.atOnce = 1}};
};
