#include "colorcorrection/correction_layer.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <type_traits>
#include <vector>

#include "imaging/row_kernel.h"

namespace {

template <class Sample>
constexpr int full = std::numeric_limits<Sample>::max();

/// Tells how clearly a colour belongs to the sectors around the colour circle; 0 or less when it doesn't. It
/// lies between two neighbours, so of every second sector at most one counts.
template <class Sample, std::size_t sectors>
inline std::array<int, sectors> sectorStrengths(int cyan, int magenta, int yellow) {
  const int toRed = std::min(magenta, yellow) - cyan, toCyan = cyan - std::max(magenta, yellow);
  const int toGreen = std::min(cyan, yellow) - magenta, toMagenta = magenta - std::max(cyan, yellow);
  const int toBlue = std::min(cyan, magenta) - yellow, toYellow = yellow - std::max(cyan, magenta);
  if constexpr (sectors == 6) {
    return {toRed, toYellow, toGreen, toCyan, toBlue, toMagenta};
  } else {
    constexpr int faint = full<Sample> == 255 ? 15 : 3840;  // weaker colours stay as they are
    const auto pure = [](int strength, int a, int b) { return strength - std::abs(a - b) - faint; };
    const auto mixed = [](int a, int b) { return 2 * std::min(a, b) - faint; };
    return {pure(toRed, magenta, yellow),  mixed(toRed, toYellow),        pure(toYellow, cyan, magenta),
            mixed(toYellow, toGreen),      pure(toGreen, cyan, yellow),   mixed(toGreen, toCyan),
            pure(toCyan, magenta, yellow), mixed(toCyan, toBlue),         pure(toBlue, cyan, magenta),
            mixed(toBlue, toMagenta),      pure(toMagenta, cyan, yellow), mixed(toMagenta, toRed)};
  }
}

template <class Sample, std::size_t sectors>
BL_ROW_KERNEL void correctColors(const SectorGains<sectors>& sectorGains, Sample* __restrict reds,
                                 Sample* __restrict greens, Sample* __restrict blues, std::size_t width) {
  // Amounts are rounded with the precision that the samples ask for.
  using Gain = std::conditional_t<sizeof(Sample) == 1, double, float>;
  std::array<std::array<Gain, sectors>, 6> gains;
  for (std::size_t color = 0; color < 6; ++color) std::ranges::copy(sectorGains[color], gains[color].begin());

  constexpr int top = full<Sample>;
  for (std::size_t i = 0; i < width; ++i) {
    const int cyan = top - reds[i], magenta = top - greens[i], yellow = top - blues[i];
    const std::array<int, sectors> strengths = sectorStrengths<Sample, sectors>(cyan, magenta, yellow);
    const auto amount = [&](std::size_t color) {
      // Each sum has at most one term that isn't 0, so it is as exact as that term.
      Gain even = 0.5, odd = 0.5;
      for (std::size_t sector = 0; sector < sectors; sector += 2) {
        even += Gain(std::max(strengths[sector], 0)) * gains[color][sector];
        odd += Gain(std::max(strengths[sector + 1], 0)) * gains[color][sector + 1];
      }
      return int(even) + int(odd);
    };
    const int red = amount(0), green = amount(1), blue = amount(2);
    reds[i] = Sample(top - std::clamp(cyan + green + blue + amount(3), 0, top));
    greens[i] = Sample(top - std::clamp(magenta + red + blue + amount(4), 0, top));
    blues[i] = Sample(top - std::clamp(yellow + red + green + amount(5), 0, top));
  }
}

/// Mixes corrected samples into a row by the weights of a mask.
template <class Sample>
BL_ROW_KERNEL void mixSamples(const Sample* corrected, const std::uint8_t* weights, std::size_t count,
                              Sample* row) {
  constexpr std::uint32_t top = full<Sample>, unit = sizeof(Sample) == 1 ? 1 : 256;
  for (std::size_t i = 0; i < count; ++i) {
    const std::uint32_t weight = weights[i] * unit;
    row[i] = Sample(row[i] * (top - weight) / top + corrected[i] * weight / top);
  }
}

/// `rows` are those of the grid in the order of the sectors.
template <std::size_t sectors>
SectorGains<sectors> gainsOf(std::span<const std::int16_t> grid,
                             const std::array<std::size_t, sectors>& rows) {
  SectorGains<sectors> gains;
  for (std::size_t color = 0; color < 6; ++color) {
    for (std::size_t sector = 0; sector < sectors; ++sector)
      gains[color][sector] = grid[rows[sector] * 6 + color] / 100.0;
  }
  return gains;
}

bool changesColors(std::span<const std::int16_t> grid) {
  return std::ranges::any_of(grid, [](int percentage) { return percentage != 0; });
}

}  // namespace

Cm12Grid mergeCm12Adjustments(const Cm12Grid& grid) {
  Cm12Grid merged = grid;
  for (std::size_t row = 0; row < grid.size(); row += 6) {
    for (std::size_t color = 0; color < 3; ++color) {
      const std::size_t firstInk = row + 3 + (color + 1) % 3, secondInk = row + 3 + (color + 2) % 3;
      const std::int16_t gain = grid[row + color];
      if (gain == 0 || (grid[firstInk] == 0 && grid[secondInk] == 0)) continue;
      merged[firstInk] = toShort(merged[firstInk] + gain);
      merged[secondInk] = toShort(merged[secondInk] + gain);
      merged[row + color] = 0;
    }
  }
  return merged;
}

CorrectionLayer::CorrectionLayer(const Cm6Grid& grid, std::shared_ptr<const MaskRegion> mask)
    : gains_(gainsOf<6>(grid, {0, 5, 1, 3, 2, 4})), isActive_(changesColors(grid)), mask_(std::move(mask)) {}

CorrectionLayer::CorrectionLayer(const Cm12Grid& grid, std::shared_ptr<const MaskRegion> mask)
    : gains_(gainsOf<12>(mergeCm12Adjustments(grid), {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11})),
      isActive_(changesColors(grid)),
      mask_(std::move(mask)) {}

template <class Sample>
void CorrectionLayer::correctRow(std::span<Sample> row, Point first) const {
  const std::size_t width = row.size() / 3;
  const auto correct = [&](Sample* colors, std::size_t count) {
    std::visit(
        [&](const auto& gains) { correctColors(gains, colors, colors + count, colors + 2 * count, count); },
        gains_);
  };
  if (!mask_) return correct(row.data(), width);
  if (first.y < mask_->bounds().top || first.y >= mask_->bounds().bottom) return;

  // Only the stretch of the row that the mask touches is worked on.
  std::vector<std::uint8_t> weights(width);
  mask_->weightsFrom(first, weights);
  const auto isInside = [](std::uint8_t weight) { return weight != 0; };
  const auto begin = std::find_if(weights.begin(), weights.end(), isInside);
  if (begin == weights.end()) return;
  const auto count = std::size_t(std::find_if(weights.rbegin(), weights.rend(), isInside).base() - begin);
  Sample* const stretch = row.data() + (begin - weights.begin());
  std::vector<Sample> corrected(3 * count);
  for (std::size_t plane = 0; plane < 3; ++plane)
    std::copy_n(stretch + plane * width, count, &corrected[plane * count]);
  correct(corrected.data(), count);
  for (std::size_t plane = 0; plane < 3; ++plane)
    mixSamples(&corrected[plane * count], &*begin, count, stretch + plane * width);
}

template void CorrectionLayer::correctRow(std::span<std::uint8_t>, Point) const;
template void CorrectionLayer::correctRow(std::span<std::uint16_t>, Point) const;
