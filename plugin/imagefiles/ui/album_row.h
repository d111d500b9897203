#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/files/paths.h"
#include "widgets/dialog.h"

/// What the save dialogs know of albums. Without it they have no row for them.
struct AlbumLinks {
  /// The folders end with '/', and are sorted by their names.
  std::function<std::vector<NamedPath>()> albums;
  std::function<std::string()> currentAlbum;
  /// The name is empty unless the open picture was opened from its album.
  std::function<std::string()> albumOfOpenPicture;
  std::function<std::optional<std::string>(QWidget* owner)> createNewAlbum;
  std::function<void(const std::string& path)> onFileSaved = {};
};
void setAlbumLinks(AlbumLinks links);

/// A picture that was saved into an album's folder becomes an entry of that album.
void notifyFolderChanged(const std::string& savedPath);

struct AlbumChoice {
  bool savesIntoAlbum = false;
  std::string name = {};
  bool operator==(const AlbumChoice&) const = default;
};
/// The choice for a dialog that begins in this folder.
AlbumChoice albumChoiceOfFolder(const std::string& folder);
/// The open picture's album is proposed for it, if it has one, and else what was chosen before.
AlbumChoice albumForOpenPicture(const AlbumChoice& former);

/// "In Album speichern:" with its list. Its signal `edited` tells of every change.
class AlbumRow : public CblDialog {
  Q_OBJECT

 public:
  enum Item { savesIntoAlbum = 1448, albumList = 1449, newAlbum = 1468 };

  explicit AlbumRow(const AlbumChoice& choice);

  AlbumChoice choice() const;
  /// There is none unless the box is ticked.
  std::optional<std::string> folder() const;

 signals:
  void edited();

 private:
  void onCommand(int id) override;
  void fillAlbumCombo(const std::string& chosen);

  std::vector<NamedPath> albums_;
};
