#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/tasks.h"

class QSocketNotifier;

/// The top folders of all mounted volumes.
std::vector<std::string> mountedVolumes();

/// The folder to import from: "DCIM" when it holds pictures itself or several folders with pictures, else its
/// one folder with pictures. They may lie deeper in it, as the parts of a drone's panoramas do. It is empty
/// for a volume that is no camera's card.
std::string findCardImageFolder(const std::string& volume);

/// The pictures in the folder and below it, sorted. Hidden ones and links to folders are passed over.
std::vector<std::string> listImageFiles(const std::string& folder);

/// Knows the image folders of the mounted cards. It looks on a worker whenever something is mounted or
/// unmounted.
class CardWatch {
 public:
  using ListVolumes = std::function<std::vector<std::string>()>;
  explicit CardWatch(ListVolumes listVolumes = mountedVolumes);
  ~CardWatch();

  /// The list has changed. The cards that were there from the start don't count as new.
  std::function<void(const std::vector<std::string>& newCards)> onChanged;

  const std::vector<std::string>& cards() const { return cards_; }
  void lookAgain();

 private:
  ListVolumes listVolumes_;
  std::vector<std::string> cards_;
  bool hasLooked_ = false;
  int mounts_;
  std::unique_ptr<QSocketNotifier> notifier_;
  TaskGroup tasks_;
};
