#include "colormanagement/separation/separation_tables.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "colormanagement/pixel_rows.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "imaging/image.h"
#include "imaging/row_kernel.h"
#include "platform/byte_reader.h"

namespace {

constexpr int nodes = 33, nodeCount = nodes * nodes * nodes;
constexpr int innerStep = 1, middleStep = nodes, outerStep = nodes * nodes;
constexpr std::size_t forwardSize = 4 * nodeCount, reverseSize = 3 * (nodeCount + 256),
                      maskSize = (nodeCount + 7) / 8;
constexpr int cellBits = 11, one = 1 << 16;
using enum SampleLayout;
constexpr double lightnessUnit = 652.8, chromaUnit = 256;

/// A place in a grid: a node, and the three others of its tetrahedron with their weights of `one`.
struct GridPlace {
  int origin;
  std::array<int, 3> corners, weights;
};

/// A cell is cut into five tetrahedra: four at its corners and one between them. Without branches, so that
/// several pixels are placed at once.
inline GridPlace findGridPlace(int outer, int middle, int inner) {
  const auto fraction = [](int value) { return (value & ((1 << cellBits) - 1)) << (16 - cellBits); };
  const int o = fraction(outer), m = fraction(middle), i = fraction(inner);
  const int cell = (outer >> cellBits) * outerStep + (middle >> cellBits) * middleStep + (inner >> cellBits);
  // All bits are set where it holds.
  const auto reaches = [](int sum) { return -int(sum >= one); };
  const auto choose = [](int holds, int yes, int no) { return (holds & yes) | (~holds & no); };
  const int alongIM = reaches(i + m - o), alongIO = reaches(i + o - m), alongMO = reaches(m + o - i);
  const int farI = alongIM | alongIO, farM = alongIM | alongMO, farO = alongIO | alongMO;
  const int between = reaches(i + m + o - 1) & ~(farI | farM);
  const int corner = cell + (farI & innerStep) + (farM & middleStep) + (farO & outerStep);
  const auto neighbour = [&](int isFar, int step) { return corner + choose(isFar, -step, step); };
  const auto weight = [&](int isFar, int own, int others) {
    return choose(between, (own - others + one) >> 1, choose(isFar, one - own, own));
  };
  return {corner + (between & (innerStep + middleStep + outerStep)),
          {neighbour(farI, innerStep), neighbour(farM, middleStep), neighbour(farO, outerStep)},
          {weight(farI, i, m + o), weight(farM, m, i + o), weight(farO, o, i + m)}};
}

/// The bytes of the nodes at a place, times `one`. They never leave the range of the nodes.
template <std::size_t channels>
inline std::array<int, channels> interpolate(const std::uint8_t* grid, const GridPlace& place) {
  std::array<int, channels> sums;
  const int originWeight = one - place.weights[0] - place.weights[1] - place.weights[2];
  for (std::size_t k = 0; k < channels; ++k) {
    sums[k] = grid[place.origin * channels + k] * originWeight +
              grid[place.corners[0] * channels + k] * place.weights[0] +
              grid[place.corners[1] * channels + k] * place.weights[1] +
              grid[place.corners[2] * channels + k] * place.weights[2];
  }
  return sums;
}

/// The last node stands for L* 100. Without this stretch white would get a share of the inks of the node
/// before it.
inline int lightnessOnGrid(std::uint16_t lightness) {
  return std::min(lightness + (lightness >> 8), 65535);
}

constexpr int longestInkRun = 256;

/// Converts up to `longestRun` pixels, one step after the other, so that each takes several at once.
template <class Sample>
BL_ROW_KERNEL void separateRun(const std::uint8_t* forward, const std::uint16_t* lab, SamplePlaces from,
                               Sample* inks, SamplePlaces to, int count) {
  int places[4][longestInkRun], weights[4][longestInkRun];
  for (int x = 0; x < count; ++x) {
    const GridPlace place = findGridPlace(lightnessOnGrid(lab[from(x, 0)]), lab[from(x, 1)], lab[from(x, 2)]);
    places[3][x] = place.origin;
    weights[3][x] = one - place.weights[0] - place.weights[1] - place.weights[2];
    for (std::size_t n = 0; n < 3; ++n) places[n][x] = place.corners[n], weights[n][x] = place.weights[n];
  }
  std::uint32_t fourInks[4][longestInkRun];
  for (int n = 0; n < 4; ++n) {
    for (int x = 0; x < count; ++x) std::memcpy(&fourInks[n][x], forward + 4 * places[n][x], 4);
  }
  for (int k = 0; k < 4; ++k) {
    for (int x = 0; x < count; ++x) {
      int sum = 0;
      for (int n = 0; n < 4; ++n) sum += int(fourInks[n][x] >> 8 * k & 255) * weights[n][x];
      if constexpr (sizeof(Sample) == 1)
        inks[to(x, k)] = Sample(255 - ((sum + 0x7FFF) >> 16));
      else
        inks[to(x, k)] = Sample(std::uint32_t(255 * one - sum) * 257 >> 16);
    }
  }
}

/// `count` even steps from 0 to `top`.
std::vector<std::uint16_t> buildRamp(int count, int top) {
  std::vector<std::uint16_t> ramp;
  for (int i = 0; i < count; ++i) ramp.push_back(std::uint16_t(double(i) * top / (count - 1) + 0.5));
  return ramp;
}

/// The colours of the forward nodes, a row for each L*.
Image<std::uint16_t> buildLabGrid() {
  const auto lightness = buildRamp(nodes, int(100 * lightnessUnit));
  const auto chroma = [](int node) { return std::uint16_t(std::min(node << cellBits, 65535)); };
  Image<std::uint16_t> grid(nodes, nodes * nodes, 3);
  for (int l = 0; l < nodes; ++l) {
    for (int ab = 0; ab < nodes * nodes; ++ab)
      std::ranges::copy(Lab16{lightness[l], chroma(ab / nodes), chroma(ab % nodes)},
                        grid.view().pixel(ab, l).begin());
  }
  return grid;
}

Image<std::uint16_t> convertGrid(const Image<std::uint16_t>& grid, const ColorTransform& transform) {
  Image<std::uint16_t> converted(grid.rows(), grid.width(), transform.destinationChannels());
  transform.convert<std::uint16_t>(grid.view(), converted.view(), interleaved);
  return converted;
}

/// A colour is printable when the inks that come nearest to it look like it.
std::vector<std::uint8_t> checkGamut(const Image<std::uint16_t>& grid, const CblIcmProfile& profile) {
  constexpr double largestDifference = 5;
  constexpr auto exact = RenderingIntent::relativeColorimetric;
  const CblIcmProfile lab = standardProfile(StandardProfile::lab);
  const auto printed = convertGrid(convertGrid(grid, {lab, profile, exact}), {profile, lab, exact});
  std::vector<std::uint8_t> mask(maskSize);
  int printable = 0;
  for (int node = 0; node < nodeCount; ++node) {
    const std::uint16_t *wanted = grid.view().data + 3 * node, *got = printed.view().data + 3 * node;
    const double difference =
        std::hypot((wanted[0] - got[0]) / lightnessUnit, (wanted[1] - got[1]) / chromaUnit,
                   (wanted[2] - got[2]) / chromaUnit);
    if (difference > largestDifference) continue;
    mask[node / 8] |= std::uint8_t(0x80 >> node % 8);
    ++printable;
  }
  if (printable == 0 || printable == nodeCount) mask.clear();
  return mask;
}

std::vector<std::uint8_t> readTable(ByteReader& file, std::size_t size) {
  const std::string_view bytes = file.characters(size);
  return {bytes.begin(), bytes.end()};
}

}  // namespace

SeparationTables::SeparationTables(std::span<const std::byte> file) {
  constexpr int version = 300;
  ByteReader reader(file, ByteOrder::big);
  if (file.size() == forwardSize) {
    forward_ = readTable(reader, forwardSize);
    return;
  }
  if (file.size() == reverseSize) throw DataError("the separation has only its reverse table");
  if (reader.u16() != version || reader.u8() == 0) throw DataError("not a separation file");
  reader.skip(1);
  forward_ = readTable(reader, forwardSize);
  reverse_ = readTable(reader, reverseSize);
  if (reader.remaining() >= 2 && reader.u16() != 0) gamutMask_ = readTable(reader, maskSize);
}

SeparationTables::SeparationTables(const CblIcmProfile& profile, RenderingIntent intent) {
  const ColorTransform toInks(standardProfile(StandardProfile::lab), profile, intent);
  if (toInks.destinationChannels() != 4) throw DataError("not a CMYK profile");
  const Image<std::uint16_t> grid = buildLabGrid(), inks = convertGrid(grid, toInks);
  for (const std::uint16_t ink : std::span(inks.view().data, forwardSize))
    forward_.push_back(std::uint8_t(255 - toDepth<std::uint8_t>(ink)));
  gamutMask_ = checkGamut(grid, profile);
}

template <class Sample>
void SeparationTables::separateRow(ImageView<const std::uint16_t> lab, ImageView<Sample> inks,
                                   SampleLayout layout) const {
  const SamplePlaces from(lab, layout), to(inks, layout);
  for (int x = 0; x < lab.width; x += longestInkRun) {
    separateRun(forward_.data(), lab.data + from(x, 0), from, inks.data + to(x, 0), to,
                std::min(longestInkRun, lab.width - x));
  }
}
template void SeparationTables::separateRow(ImageView<const std::uint16_t>, ImageView<std::uint8_t>,
                                            SampleLayout) const;
template void SeparationTables::separateRow(ImageView<const std::uint16_t>, ImageView<std::uint16_t>,
                                            SampleLayout) const;

bool SeparationTables::isInSeparationGamut(const Lab16& color) const {
  if (gamutMask_.empty()) return true;
  const auto nearest = [](int value) { return (value + (1 << (cellBits - 1)) - 1) >> cellBits; };
  const int node =
      nearest(lightnessOnGrid(color[0])) * outerStep + nearest(color[1]) * middleStep + nearest(color[2]);
  return (gamutMask_[node / 8] & 0x80 >> node % 8) != 0;
}

void SeparationTables::unseparateCmyk8(ImageView<const std::uint8_t> inks, ImageView<std::uint16_t> colorLab,
                                       ImageView<std::uint8_t> blackLab) const {
  convertPixels(inks, colorLab, interleaved, [&](const auto& ink, const auto& lab) {
    const auto sums = interpolate<3>(
        reverse_.data(), findGridPlace((255 - ink[0]) << 8, (255 - ink[1]) << 8, (255 - ink[2]) << 8));
    for (std::size_t k = 0; k < 3; ++k) lab[k] = std::uint16_t((sums[k] + 127) >> 8);
  });
  convertPixels(inks, blackLab, interleaved, [&](const auto& ink, const auto& lab) {
    for (std::size_t k = 0; k < 3; ++k) lab[k] = reverse_[3 * (nodeCount + 255 - ink[3]) + k];
  });
}
