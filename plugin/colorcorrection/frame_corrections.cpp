/*
 * Builds the colour corrections of one frame and runs them over rows of pixels in two stages.
 * Before sharpening come the fixed layer and the saturation matrix; after it come the layer of the
 * automatic colour shift and then the frame's own layers. A CorrectionLayerSet holds the layers in
 * the order in which they were added, and each works on the result of the one before. Everything
 * is decided while the objects are built, so applying them just reads them.
 */
#include "colorcorrection/frame_corrections.h"

#include <algorithm>
#include <cassert>

#include "colormanagement/color_matrix.h"
#include "imaging/parallel_rows.h"
#include "imaging/sample_kernels.h"
#include "platform/error_log.h"
#include "platform/record_text.h"

namespace {

// Any kind other than sixSectors takes the twelve-sector values, an unset kind too.
CorrectionLayer makeLayer(const ColorLayer& layer, std::shared_ptr<const MaskRegion> mask) {
  if (layer.kind == SelectiveKind::sixSectors) return CorrectionLayer(layer.sixSectorValues, std::move(mask));
  return CorrectionLayer(layer.twelveSectorValues, std::move(mask));
}

// Pure red in bytes shows the effect: cyan 26 adds int(66.3 + 0.5) = 66 to the first ink, and red
// -19 takes 47 from the other two, which gives {189, 47, 47}.
CorrectionLayer fixedCm6Layer() {
  return CorrectionLayer(Cm6Grid{-19, 0,   0,   26,  0,   0,      // red
                                 0,   -11, 0,   0,   22,  0,      // green
                                 0,   0,   -11, 0,   0,   22,     // blue
                                 11,  0,   0,   -22, 0,   0,      // cyan
                                 0,   11,  0,   0,   -22, 0,      // magenta
                                 0,   0,   11,  0,   0,   -22});  // yellow
}

}  // namespace

void CorrectionLayerSet::add(CorrectionLayer layer) {
  if (layer.isActive()) layers_.push_back(std::move(layer));
}

void CorrectionLayerSet::add(const ColorLayerSet& layers, const MaskSource& masks) {
  // The stored count may be negative or larger than the array, and `first` must not be asked for
  // more than there is.
  const auto count = std::size_t(std::clamp<int>(layers.count, 0, int(layers.layers.size())));
  for (const ColorLayer& layer : std::span(layers.layers).first(count)) {
    const std::string maskName = textFromField(layer.maskName);
    if (!layer.enabled) continue;
    if (!masks || maskName.empty()) {
      add(makeLayer(layer, nullptr));
    } else if (auto mask = masks(maskName)) {
      add(makeLayer(layer, std::move(mask)));
    } else {
      // Acting without the mask would change the whole picture, so the layer is skipped.
      writeErrorLog("Colour correction left out: there is no selection mask \"" + maskName + "\".");
    }
  }
}

template <class Sample>
void CorrectionLayerSet::apply(ImageView<Sample> rows, SampleLayout layout, Point first) const {
  assert(rows.channels >= 3);
  if (layers_.empty()) return;
  const auto width = std::size_t(rows.width), channels = std::size_t(rows.channels);
  const auto correct = [&](std::span<Sample> planes, int y) {
    for (const CorrectionLayer& layer : layers_) layer.correctRow(planes, {first.x, first.y + y});
  };
  if (layout == SampleLayout::linePlanar) {
    // The three planes already lie one after the other, so a row is corrected where it is; planes
    // behind them stay untouched.
    parallelRows(rows.rows, [&](int y) { correct(rows.row(y).first(3 * width), y); });
    return;
  }
  parallelRowGroups(rows.rows, 1, [&](int begin, int end) {
    // Each group of rows has its own buffer, so threads don't share one and it isn't allocated
    // anew for each row.
    std::vector<Sample> planes(3 * width);
    for (int y = begin; y < end; ++y) {
      const std::span<Sample> row = rows.row(y);
      // Here i / 3 is the pixel and i % 3 the channel. With a width of 4 and 4 channels, i = 5
      // copies row[6] to planes[9].
      for (std::size_t i = 0; i < planes.size(); ++i)
        planes[i % 3 * width + i / 3] = row[i / 3 * channels + i % 3];
      correct(planes, y);
      for (std::size_t i = 0; i < planes.size(); ++i)
        row[i / 3 * channels + i % 3] = planes[i % 3 * width + i / 3];
    }
  });
}

CorrectionLayer automaticCm6Layer(const std::array<std::int16_t, 6>& colorShift) {
  // The shifts come as red, yellow, green, cyan, blue, magenta, the sectors as red, green, blue,
  // cyan, magenta, yellow.
  constexpr std::array<std::size_t, 6> shiftOfSector{0, 2, 4, 3, 5, 1};
  Cm6Grid grid{};
  for (std::size_t sector = 0; sector < 6; ++sector) {
    const int shift = colorShift[shiftOfSector[sector]], color = sector < 3 ? shift : -shift;
    // `sector % 3` pairs a colour with its opposite three columns on, so a red shift of 10 gives
    // red 10 and cyan -20.
    grid[sector * 6 + sector % 3] = toShort(color);
    grid[sector * 6 + sector % 3 + 3] = toShort(-2 * color);
  }
  return CorrectionLayer(grid);
}

FrameCorrections::FrameCorrections(const FrameSettings& frame, const MaskSource& masks, bool withFixedLayer) {
  if (withFixedLayer) fixed_.add(fixedCm6Layer());
  // The factor is 1 at 0, which needs no matrix; -20 gives 30 / 50 = 0.6.
  if (frame.imageSaturation != 0) saturation_ = makeSaturationMatrix((frame.imageSaturation + 50) / 50.0);
  layers_.add(automaticCm6Layer(frame.sixColorShift));
  layers_.add(frame.colorLayers, masks);
}

template <class Sample>
void FrameCorrections::applyBeforeSharpening(ImageView<Sample> rows, SampleLayout layout) const {
  fixed_.apply(rows, layout);
  if (saturation_) applyClampedMatrix<Sample>(*saturation_, rows, rows, layout);
}

template <class Sample>
void FrameCorrections::applyAfterSharpening(ImageView<Sample> rows, SampleLayout layout, Point first) const {
  layers_.apply(rows, layout, first);
}

// The templates are defined in this source file, so other sources can link just the sample types
// listed here.
template void CorrectionLayerSet::apply(ImageView<std::uint8_t>, SampleLayout, Point) const;
template void CorrectionLayerSet::apply(ImageView<std::uint16_t>, SampleLayout, Point) const;
template void FrameCorrections::applyBeforeSharpening(ImageView<std::uint8_t>, SampleLayout) const;
template void FrameCorrections::applyBeforeSharpening(ImageView<std::uint16_t>, SampleLayout) const;
template void FrameCorrections::applyAfterSharpening(ImageView<std::uint8_t>, SampleLayout, Point) const;
template void FrameCorrections::applyAfterSharpening(ImageView<std::uint16_t>, SampleLayout, Point) const;
