#include "sharpen/red_eye.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "imaging/parallel_rows.h"

namespace {

constexpr int redRadius = 1;  // of the square in which red pixels count

}  // namespace

RedEyeSettings::RedEyeSettings(const FrameSettings& frame)
    : ratioThreshold(2.25 - frame.redEyeStrength / 100.0), greyFactor(1 - frame.redEyeSoftness / 100.0) {}

template <class Sample>
CblWeightedMask<Sample>::CblWeightedMask(const RedEyeSettings& settings, SampleLayout layout, MaskRow maskRow)
    : settings_(settings), layout_(layout), maskRow_(std::move(maskRow)), window_(redRadius) {}

template <class Sample>
int CblWeightedMask<Sample>::pushLines(ImageView<const Sample> band, ImageView<Sample> finished, bool last) {
  window_.add(band, last);
  const int rows = window_.readyRows();
  parallelRows(rows, [&](int y) { finishRow(window_.firstReady() + y, finished, y); });
  window_.advance();
  return rows;
}

template <class Sample>
void CblWeightedMask<Sample>::finishRow(int y, ImageView<Sample> finished, int index) const {
  const std::span<Sample> out = finished.row(index);
  const Sample* row = window_.row(y);
  std::copy_n(row, out.size(), out.data());
  std::vector<std::uint8_t> weights(finished.width);
  maskRow_(y, weights);
  if (std::ranges::all_of(weights, [](std::uint8_t weight) { return weight == 0; })) return;

  const SamplePlaces place(finished, layout_);
  constexpr double full = std::numeric_limits<Sample>::max();
  const auto isRed = [&](int x, int line) {
    const double red = window_.row(line)[place(x, 0)], green = window_.row(line)[place(x, 1)];
    return red / full > settings_.levelThreshold && (red + 1) / (green + 1) >= settings_.ratioThreshold;
  };
  for (int x = 0; x < finished.width; ++x) {
    if (weights[x] == 0) continue;
    int redNeighbours = 0;
    for (int line = y - redRadius; line <= y + redRadius; ++line)
      for (int column = x - redRadius; column <= x + redRadius; ++column)
        redNeighbours += isRed(std::clamp(column, 0, finished.width - 1), line);
    const double redness = std::min(settings_.strength * redNeighbours / 9, 1.0);
    const double grey = redness * row[place(x, 1)] * settings_.greyFactor;
    const double mask = weights[x] / 255.0;
    for (int channel = 0; channel < 3; ++channel) {
      const double value = row[place(x, channel)];
      const int corrected = int(value * (1 - redness) + grey);
      out[place(x, channel)] = static_cast<Sample>(value * (1 - mask) + corrected * mask);
    }
  }
}

template class CblWeightedMask<std::uint8_t>;
template class CblWeightedMask<std::uint16_t>;
