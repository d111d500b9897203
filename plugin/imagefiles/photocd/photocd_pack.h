#pragma once

#include <cstddef>
#include <vector>

#include "imaging/bitmap.h"

/// A PhotoCD image pack: a file with one picture in up to five sizes. The two largest are kept as what they
/// add to the next smaller one.
class PhotoCdPack {
 public:
  /// Throws `DataError` when the file is no image pack or ends before its smallest picture.
  explicit PhotoCdPack(std::vector<std::byte> file);

  /// Size of the largest picture. All pictures are given upright.
  int width() const { return (leftTurns_ % 2 ? base_.height : base_.width) << differences_.size(); }
  int height() const { return (leftTurns_ % 2 ? base_.width : base_.height) << differences_.size(); }

  /// The largest picture, red, green, blue.
  Bitmap decode() const;
  /// The largest of those that are stored whole.
  Bitmap decodeBase() const;

 private:
  struct StoredPicture {
    std::size_t position = 0;
    int width = 0, height = 0;
  };
  static const StoredPicture storedPictures[3];

  Bitmap readBase() const;

  std::vector<std::byte> file_;
  StoredPicture base_;
  int leftTurns_ = 0;                     ///< quarter turns that set the stored pictures upright
  std::vector<std::size_t> differences_;  ///< where the file has what each doubling adds
};
