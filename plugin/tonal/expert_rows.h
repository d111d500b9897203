#pragma once

#include "tonal/curve_editing.h"
#include "tonal/tone_tables.h"

/// The tones of a frame as a table of numbers, with a column for each channel. Numbers are those that the
/// user reads: levels or percent, and the places of sliders.
class ExpertRows {
 public:
  enum Row {
    firstPoint = 0,  ///< the lowest number first: the darkest level, or the least ink
    outputMin = curvePointCount,
    outputMax,
    shadow,
    highlight,
    shadows,
    midtones,
    highlights,
    firstFixpoint,  ///< two for each: the level that it has, and the one that it becomes
    count = firstFixpoint + 8
  };
  static constexpr bool isSlider(int row) { return row >= shadows && row <= highlights; }

  explicit ExpertRows(ToneConditions conditions) : conditions_(std::move(conditions)) {}

  int read(const FrameSettings& frame, int channel, int row, bool rgbModel) const;
  /// Comes as near to `number` as the other rows allow.
  void write(FrameSettings& frame, int channel, int row, bool rgbModel, int number) const;

 private:
  void writeFixpoint(FrameSettings& frame, int channel, int row, int level) const;

  ToneConditions conditions_;
};
