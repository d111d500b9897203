#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "settings/frame_settings.h"

/// A colour measured in the picture and the colour it shall get, for master, red, green and blue from 0 to 1:
/// the tone table gives the input level the value that it had at the output level.
struct ToneFixpoint {
  DoublePoint position;  ///< relative to the picture
  std::array<double, 4> inputLevels{}, outputLevels{};

  /// At least one level is above 0.
  bool isValid() const;
};

/// The part of a tone table that fixpoints bend, and the output levels at its ends (0 to `levels` - 1).
struct FixpointRange {
  int first = 0, last = 0;
  int low = 0, high = 0;
  int levels = 0;
};

/// Holds up to four fixpoints. Two of them lie in the same order in all channels.
class CblCurveFixpointSet {
 public:
  static constexpr std::size_t capacity = 4;

  /// It answers false when the set is full, the fixpoint isn't valid or crosses another one.
  bool addFixpoint(const ToneFixpoint& fixpoint);
  const std::vector<ToneFixpoint>& fixpoints() const { return fixpoints_; }

  /// Bends `table` through the fixpoints and compresses it into the output range. `mapLevel`, when given,
  /// moves the levels of the fixpoints first.
  void applyToTable(std::span<std::uint16_t> table, const FixpointRange& range, int channel,
                    const std::function<double(double)>& mapLevel = {}) const;

 private:
  std::vector<ToneFixpoint> fixpoints_;
};

CblCurveFixpointSet loadCurveFixpoints(const FrameSettings& frame);
void storeCurveFixpoints(const CblCurveFixpointSet& set, FrameSettings& frame);
/// Call it after the levels of fixpoints were typed or loaded: one without levels loses its position, and one
/// without a position, which would be forgotten, gets the picture's corner.
void matchFixpointPositions(FrameSettings& frame);
