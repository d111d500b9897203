/*
 * Finds out how a printed target lies in a scan and measures its patches as L*a*b*. The shape of
 * the frame leaves two possible turns; the cells are measured once, in the order of the scan, and
 * then reordered for each turn until the black and white marker appears at the start. Only then
 * are the colours converted through the scan's profile. A spoilt patch stays in its place as an
 * empty value up to that point, so indices keep matching the order of printing.
 */
#include "calibration/printed_target.h"

#include <algorithm>
#include <cmath>

#include "colormanagement/profiles/standard_profiles.h"

namespace {

/// The mean RGB of each cell of a grid, row by row. A spoilt patch has none.
using CellColors = std::vector<std::optional<Vector3>>;

/// How the sheet lies in the scan.
enum class SheetTurn { upright, clockwise, upsideDown, counterClockwise };

/// Takes ever smaller middles of each cell, until one is free of dust and of its neighbours. It gives nothing
/// when a cell lies outside the picture.
std::optional<CellColors> measureCells(const TargetPicture& picture, const QuadMapping& mapping, int across,
                                       int down) {
  constexpr int tries = 10;
  constexpr double firstMargin = 0.2, lastMargin = 0.38, evenVariance = 0.001;
  CellColors cells(std::size_t(across * down));
  for (int index = 0; std::optional<Vector3> & cell : cells) {
    const int x = index % across, y = index++ / across;
    for (int i = 0; i < tries && !cell; ++i) {
      // The margin grows by 0.02 a try, so the measured middle shrinks from 0.6 to 0.24 of the
      // cell's side.
      const double margin = std::lerp(firstMargin, lastMargin, i / (tries - 1.0)), side = 1 - 2 * margin;
      const DoubleRect middle{(x + margin) / across, (y + margin) / down, side / across, side / down};
      const auto measure =
          measureRegion(picture.samples.view(), mapUnitPointsToQuad(mapping, quadFromRect(middle)));
      if (!measure) return std::nullopt;
      // The most uneven channel decides. A cell that is too uneven in all tries stays empty, which
      // marks it as spoilt.
      if (std::ranges::max(measure->variance) <= evenVariance) cell = measure->mean;
    }
  }
  return cells;
}

// Leads from a patch's number in print to its cell in the scan. On its side, the scanned grid is
// layout.rows cells wide. With 27 columns and 38 rows, patch 0 lies in cell 37 when turned
// clockwise, the upper right corner, in cell 988 when turned the other way, the lower left, and in
// cell 1025 when upside down.
int mapTargetPatchIndex(int patch, const PatchLayout& layout, SheetTurn turn) {
  const int row = patch / layout.columns, column = patch % layout.columns;
  switch (turn) {
    case SheetTurn::clockwise:
      return column * layout.rows + layout.rows - 1 - row;
    case SheetTurn::upsideDown:
      return layout.rows * layout.columns - 1 - patch;
    case SheetTurn::counterClockwise:
      return (layout.columns - 1 - column) * layout.rows + row;
    case SheetTurn::upright:
      break;
  }
  return patch;
}

CellColors inOrderOfPrinting(const CellColors& cells, const PatchLayout& layout, SheetTurn turn) {
  CellColors patches;
  // Cells behind the last patch are empty paper and are dropped here.
  for (int patch = 0; patch < layout.count; ++patch)
    patches.push_back(cells[std::size_t(mapTargetPatchIndex(patch, layout, turn))]);
  return patches;
}

constexpr int markerLength = 8;

/// A target begins with four black and four white patches. The black of matt paper is rather light.
bool beginsWithMarker(const CellColors& patches, double gamma) {
  const auto isNearBlackPatch = [gamma](const std::optional<Vector3>& rgb) {
    // The brightest channel has to be dark, and below the darkest has to be bright, so a strong
    // colour passes for neither. Gamma makes the value linear: 0.3 becomes about 0.07 at 2.2 and
    // passes, 0.36 becomes about 0.106 and doesn't. A spoilt patch fails both tests.
    return rgb && std::pow(std::ranges::max(*rgb), gamma) <= 0.1;
  };
  const auto isNearWhitePatch = [](const std::optional<Vector3>& rgb) {
    return rgb && std::ranges::min(*rgb) >= 0.7;
  };
  const auto middle = patches.begin() + markerLength / 2;
  return std::all_of(patches.begin(), middle, isNearBlackPatch) &&
         std::all_of(middle, patches.begin() + markerLength, isNearWhitePatch);
}

std::vector<Vector3> patchesToLab(const CellColors& patches, const ScanColors& colors) {
  std::vector<std::uint16_t> samples;
  for (const auto& patch : patches) {
    // Spoilt patches are converted as black only to keep the row complete; their result is
    // discarded below.
    for (const double channel : patch.value_or(Vector3()))
      samples.push_back(std::uint16_t(channel * 65535 + 0.5));
  }
  const ImageView<std::uint16_t> row(samples.data(), 1, int(patches.size()), 3);
  ColorTransform(colors.profile, standardProfile(StandardProfile::lab), colors.intent)
      .convert(row, SampleLayout::interleaved);

  std::vector<Vector3> lab(patches.size());
  for (std::size_t i = 0; i < lab.size(); ++i) {
    const auto pixel = row.pixel(int(i), 0);
    // Decodes 16-bit L*a*b*: 65280 is L* 100, and 32768 is 0 for a* and b*.
    if (patches[i]) lab[i] = {pixel[0] / 652.8, pixel[1] / 256.0 - 128, pixel[2] / 256.0 - 128};
  }
  return lab;
}

bool isColorful(const Vector3& lab) {
  return std::hypot(lab[1], lab[2]) > 15;
}

}  // namespace

std::optional<std::vector<Vector3>> measureTargetPatchesLab(const TargetPicture& picture,
                                                            const FrameShape& frame,
                                                            const PatchLayout& layout,
                                                            const ScanColors& colors) {
  // The marker has to fit into the first row, and each patch needs a cell, or the indexing further
  // on would leave the vectors.
  if (std::min(layout.columns, layout.count) < markerLength || layout.count > layout.columns * layout.rows)
    return std::nullopt;
  const auto mapping = picture.mappingOf(frame.corners());
  // A sheet of 27 by 38 is taller than wide; in a frame that is wider than tall it must lie on its
  // side, and the cells are counted with rows and columns exchanged.
  const bool liesOnItsSide = (frame.rect.width < frame.rect.height) != (layout.columns < layout.rows);
  const auto cells = !mapping        ? std::nullopt
                     : liesOnItsSide ? measureCells(picture, *mapping, layout.rows, layout.columns)
                                     : measureCells(picture, *mapping, layout.columns, layout.rows);
  // Up to a tenth may be spoilt, rounded down: 100 of 1008. Unused cells behind the last patch
  // count as well if they are uneven.
  if (!cells || std::count(cells->begin(), cells->end(), std::nullopt) > layout.count / 10)
    return std::nullopt;

  for (const SheetTurn turn : liesOnItsSide ? std::array{SheetTurn::clockwise, SheetTurn::counterClockwise}
                                            : std::array{SheetTurn::upright, SheetTurn::upsideDown}) {
    const CellColors patches = inOrderOfPrinting(*cells, layout, turn);
    if (!beginsWithMarker(patches, colors.gamma)) continue;
    std::vector<Vector3> lab = patchesToLab(patches, colors);
    // One colourful patch is enough. Without any, the marker may be chance or the print grey, so
    // this turn isn't accepted.
    if (std::ranges::any_of(lab, isColorful)) return lab;
  }
  return std::nullopt;
}
