#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/outcome.h"
#include "thumbnails/listed_picture.h"

class QWidget;

// What the light table does to files. Each function shows its progress, and tells in one message what failed.

using OrientationChange = std::function<PreviewOrientation(PreviewOrientation shown)>;
using TurnFile = std::function<Outcome(const std::string& path, const PreviewOrientation& shown)>;

/// Turns JPEG files on the disk with `turnFile`, and gives the others their new orientation only for the
/// screen.
struct TurnedPictures {
  std::vector<std::string> onDisk;
  ListedPictures onScreen;
};
TurnedPictures turnPictures(QWidget* owner, const ListedPictures& pictures, const OrientationChange& change,
                            const TurnFile& turnFile);

/// Asks, and asks again for the picture that is open. Followers hear of what has reached the trash.
void deleteFilesAfterAsking(QWidget* owner, std::vector<std::string> paths, const std::string& openPath);
/// It refuses the albums' folder and those above it. The answer is true when the folder is in the trash.
bool deleteFolderWithConfirmation(QWidget* owner, const std::string& folder, const std::string& albumsFolder);
