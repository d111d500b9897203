#pragma once

#include <deque>
#include <functional>
#include <vector>

#include "imaging/image_view.h"

/// Reduces a picture that was read at the descreening resolution to its output size and smooths the screen
/// away on the way. Rows are line-planar.
template <class Sample>
class DescreenReader {
 public:
  /// Fills in the next rows of the source and returns their number, 0 at its end.
  using RowSource = std::function<int(ImageView<Sample> rows)>;

  struct Size {
    int width = 0, height = 0;
  };

  DescreenReader(RowSource source, Size sourceSize, Size outputSize, int channels);

  /// Writes the next output rows and returns their number. It is smaller than that of `output` only at the
  /// end.
  int readDescreenBand(ImageView<Sample> output);

 private:
  using Line = std::vector<double>;

  /// The source at half its size, counted in lines, where an output row lies.
  double placeOf(int outputRow) const {
    return double(outputRow) * sourceSize_.height / outputSize_.height / 2;
  }
  bool enlarges() const { return sourceSize_.height / 2 < outputSize_.height; }
  void readLines(int end);
  void addRows(ImageView<const Sample> rows);
  const Line& line(int index) const;
  void interpolateRow(int outputRow, std::span<Sample> out) const;

  RowSource source_;
  Size sourceSize_, outputSize_;
  int channels_;
  int outputRows_ = 0;          // finished ones
  std::vector<Sample> unread_;  // a row without its pair
  std::vector<Sample> halved_;  // the last line of half the size, which waits for its successor
  std::deque<Line> lines_;      // smoothed lines in output width
  int firstLine_ = 0;
  bool sourceEnded_ = false;
};
