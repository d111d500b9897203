#include "tonal/curve_fixpoints.h"

#include <algorithm>

namespace {

constexpr std::size_t channels = 4;

/// Tells whether a fixpoint lies before another one; those that don't cross compare the same way in all
/// channels.
bool liesBefore(const ToneFixpoint& a, const ToneFixpoint& b) {
  for (std::size_t channel = 0; channel < channels; ++channel)
    if (a.inputLevels[channel] < b.inputLevels[channel]) return true;
  return false;
}

/// An entry of a tone table and the level that it gets.
struct Knot {
  int position;
  double level;
};

}  // namespace

bool ToneFixpoint::isValid() const {
  const auto isSet = [](double level) { return level > 0; };
  return std::ranges::any_of(inputLevels, isSet) || std::ranges::any_of(outputLevels, isSet);
}

bool CblCurveFixpointSet::addFixpoint(const ToneFixpoint& fixpoint) {
  if (fixpoints_.size() == capacity || !fixpoint.isValid()) return false;
  for (const ToneFixpoint& other : fixpoints_)
    if (liesBefore(fixpoint, other) && liesBefore(other, fixpoint)) return false;
  fixpoints_.push_back(fixpoint);
  return true;
}

void CblCurveFixpointSet::applyToTable(std::span<std::uint16_t> table, const FixpointRange& range,
                                       int channel, const std::function<double(double)>& mapLevel) const {
  const double top = range.levels - 1;
  const auto entry = [&](int position) { return double(table[position]); };
  const auto compressed = [&](int position) {
    return range.low + entry(position) * (range.high - range.low) / top;
  };
  const auto position = [&](double level) {
    const double place = (mapLevel ? mapLevel(level) : level) * double(table.size() - 1) + 0.5;
    return std::clamp(int(place), 0, int(table.size()) - 1);
  };

  std::vector<ToneFixpoint> sorted = fixpoints_;
  std::ranges::stable_sort(sorted, liesBefore);
  std::vector<Knot> knots{{range.first, compressed(range.first)}};
  for (const ToneFixpoint& fixpoint : sorted)
    knots.push_back(
        {position(fixpoint.inputLevels[channel]), compressed(position(fixpoint.outputLevels[channel]))});
  knots.push_back({range.last, compressed(range.last)});

  // The entries keep their order inside a section: its values are stretched to meet the levels at both ends.
  const auto level = [top](double value) {
    return static_cast<std::uint16_t>(int(std::clamp(value + 0.5, 0.0, top)));
  };
  int x = range.first;
  for (std::size_t i = 0; i + 1 < knots.size(); ++i) {
    const Knot &from = knots[i], &to = knots[i + 1];
    const double rise = entry(to.position) - entry(from.position);
    const double slope = rise != 0 ? (to.level - from.level) / rise : to.level == from.level ? 1 : 0;
    const double offset = from.level - entry(from.position) * slope;
    const int end = std::min(to.position, range.last);
    if (slope == 1 && offset == 0) x = std::max(x, end);
    for (; x < end; ++x) table[x] = level(entry(x) * slope + offset);
  }
  table[range.last] = level(knots.back().level);
}

CblCurveFixpointSet loadCurveFixpoints(const FrameSettings& frame) {
  CblCurveFixpointSet set;
  for (std::size_t k = 0; k < CblCurveFixpointSet::capacity; ++k) {
    ToneFixpoint fixpoint{.position = frame.fixpointPositions[k]};
    for (std::size_t channel = 0; channel < channels; ++channel) {
      const CurveFixpoint& levels = frame.toneBlocks[channel].fixpointLevels[k];
      fixpoint.inputLevels[channel] = std::clamp<int>(levels.input, 0, 255) / 255.0;
      fixpoint.outputLevels[channel] = std::clamp<int>(levels.output, 0, 255) / 255.0;
    }
    set.addFixpoint(fixpoint);
  }
  return set;
}

void storeCurveFixpoints(const CblCurveFixpointSet& set, FrameSettings& frame) {
  frame.fixpointPositions = {};
  for (ChannelCurveBlock& block : frame.toneBlocks) block.fixpointLevels = {};
  const auto level = [](double value) { return std::int16_t(value * 255 + 0.5); };
  for (std::size_t k = 0; k < set.fixpoints().size(); ++k) {
    const ToneFixpoint& fixpoint = set.fixpoints()[k];
    frame.fixpointPositions[k] = fixpoint.position;
    for (std::size_t channel = 0; channel < channels; ++channel)
      frame.toneBlocks[channel].fixpointLevels[k] = {level(fixpoint.inputLevels[channel]),
                                                     level(fixpoint.outputLevels[channel])};
  }
}

void matchFixpointPositions(FrameSettings& frame) {
  constexpr DoublePoint corner{1e-6, 1e-6};
  for (std::size_t k = 0; k < CblCurveFixpointSet::capacity; ++k) {
    const bool hasLevels = std::ranges::any_of(frame.toneBlocks, [k](const ChannelCurveBlock& block) {
      return block.fixpointLevels[k].input > 0 || block.fixpointLevels[k].output > 0;
    });
    DoublePoint& position = frame.fixpointPositions[k];
    if (!hasLevels) position = {};
    if (hasLevels && position == DoublePoint()) position = corner;
  }
}
