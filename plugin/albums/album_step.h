#pragma once

#include "albums/album.h"

/// One thing that the user has done to an album: where its pictures lie, their captions, marks and turns, and
/// which of them it shows.
struct AlbumStep {
  Album before, after;

  /// Another selection is no step, and neither is a picture that was only lifted over its neighbours.
  bool isEmpty() const;
  /// Puts back what the step has changed, but nothing that has changed again since. It touches no file: what
  /// was added stays in the folder, and what was taken out comes back only if its file has.
  void takeBack(Album& album) const;
};
