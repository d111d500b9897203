#pragma once

#include <array>
#include <vector>

#include "imaging/row_source.h"
#include "platform/geometry.h"

/// The darkest and the brightest sample around each pixel, as smooth surfaces over up to 256 x 256 cells.
/// The two are the channels 0 and 1 of its rows.
class EnvelopeGrid {
 public:
  /// The cells cover `whole`, of which the rows may be a part.
  EnvelopeGrid(const RowFormat& format, const Rect& whole);

  template <class Sample>
  void addBand(SourceView<Sample> band, int firstRow);
  /// When all bands are added: makes ready for these rows.
  void prepareRows(int firstRow, int rows);
  /// `envelope` takes the lower values of a row, then the upper ones.
  void interpolateRow(int y, std::span<float> envelope) const;

 private:
  /// The cells along one side of the rows.
  class Axis {
   public:
    Axis(int length, int wholeStart, int wholeEnd);
    int cells() const { return last_ - first_ + 1; }
    int cellOf(int pixel) const { return clamped((pixel + offset_) / cellSize_); }

    /// The cubic B-spline at a pixel.
    struct Spline {
      std::array<int, 4> cells;
      std::array<float, 4> weights;
    };
    Spline splineAt(int pixel) const;

   private:
    int clamped(int cell) const { return std::clamp(cell, first_, last_) - first_; }
    int offset_, wholeLength_, cellSize_, wholeCells_, first_, last_;
  };

  int width_;
  Axis across_, down_;
  std::vector<Axis::Spline> columns_;
  Image<float> cells_;
  Image<float> widened_;  ///< rows of cells from `firstWidened_` on, interpolated for every column
  int firstWidened_ = 0;
};
