#pragma once

#include <string>

#include "settings/stores/background_commit.h"

/// A small text file that reaches the disk in the background, as the stores do.
class BackgroundDocument {
 public:
  explicit BackgroundDocument(std::string path);

  /// The newest text, also while it is on its way.
  const std::string& text() const { return text_; }
  /// Writes nothing when the file has this text already.
  bool save(std::string text);
  /// It answers false when the newest text could not get to the disk.
  bool wait() { return commits_.wait(); }

 private:
  std::string path_, text_;
  BackgroundCommit commits_;
};

/// What stands beside the application store. They are an instance's to write only while it has that store.
struct SettingsDocuments {
  SettingsDocuments();
  bool wait();

  BackgroundDocument preferences;
  BackgroundDocument albumNote;     ///< tells the maker's other programs where the albums are
  BackgroundDocument currentImage;  ///< the profile of the picture that was open last
};
