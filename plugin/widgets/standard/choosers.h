#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "imaging/bitmap.h"
#include "platform/string_table.h"

class QWidget;

// The choosers for names, folders and files. They give nothing when the user cancels.

/// Asks for a name, which is never empty; `name` is the proposal, and without a prompt there is a general
/// one. When `takes` refuses what was typed, the user goes on from there.
std::optional<std::string> askForName(QWidget* owner, std::string name, Text prompt = Text::none,
                                      const std::function<bool(const std::string& typed)>& takes = {});

/// A file type to choose from, such as {"TIFF", "*.tif;*.tiff"}. Upper and lower case are the same.
struct FileFilter {
  std::string name;
  std::string patterns;
  /// Typing its extension chooses it. Of several types with one extension, one is meant by that.
  bool isMeantByExtension = true;
};

/// What a chooser shows at first, and what it has besides the files.
struct FileChoice {
  std::string title = {};
  std::vector<FileFilter> filters = {};
  std::string folder = {};
  std::string name = {};
  QWidget* extra = nullptr;  ///< stands below the files; it still belongs to the caller afterwards
  /// Gets the position of the file type in use, from 1 on: at first, and whenever the user takes another.
  std::function<void(int)> onFilter = {};
  int filter = 1;             ///< the file type to begin with
  bool asksToReplace = true;  ///< false for a caller that asks by itself
};

/// The chosen folder, with '/' at its end.
std::optional<std::string> browseForFolder(QWidget* owner, const std::string& title,
                                           const std::string& startFolder, QWidget* extra = nullptr);

std::optional<std::string> showOpenFileDialog(QWidget* owner, const FileChoice& choice);
std::vector<std::string> showOpenFilesDialog(QWidget* owner, const FileChoice& choice);
/// The dialog shows a preview of the chosen picture and its size.
std::optional<std::string> showOpenImageFileDialog(QWidget* owner, const FileChoice& choice);

/// Asks before a file is replaced. The name gets the extension of the chosen file type.
std::optional<std::string> showSaveFileDialog(QWidget* owner, const FileChoice& choice);

/// How a picture file is read for the preview: at most `side` pixels wide and high, empty when it can't be.
/// `read` runs on a thread of its own.
void setPreviewReader(std::function<Bitmap(const std::string& path, int side)> read);
