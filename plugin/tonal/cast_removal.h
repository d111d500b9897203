#pragma once

#include "settings/frame_settings.h"

/// The way from a shadow and a highlight that all colours share, which keep a colour cast, to those of each
/// colour, which remove it.
class CastRemoval {
 public:
  /// In `fullyRemoved` each colour has its own points.
  explicit CastRemoval(const FrameSettings& fullyRemoved) : own_(fullyRemoved.toneBlocks) {}

  /// Goes so many percent of the way, and notes that in the frame.
  void apply(FrameSettings& frame, int degree) const;
  /// Tells whether the frame's points are still those of its degree.
  bool explains(const FrameSettings& frame) const;

 private:
  std::array<ChannelCurveBlock, 4> own_;
};

/// The level that lies `degree` percent of the way from the common one to a colour's own.
constexpr int levelAtCastDegree(int common, int own, int degree) {
  return common + degree * (own - common) / 100;
}
