/*
 * Tests the layer set and the corrections of a whole frame. The first tests send one red pixel
 * through a CorrectionLayerSet to show the order of the layers, the limits of the count and the
 * treatment of masks. The later ones run FrameCorrections over a random picture, cut into bands in
 * several ways, and over pure red, green and blue with known results.
 */
#include "colorcorrection/frame_corrections.h"

#include <gmock/gmock.h>
#include <oneapi/tbb/global_control.h>

#include <random>

#include "colorcorrection/mask_shapes.h"
#include "imaging/sample_kernels.h"
#include "platform/files/temporary_file.h"
#include "platform/record_text.h"

namespace {

// `cell` counts through the six-sector grid, six cells to a sector. An empty mask name lets the
// layer act everywhere.
ColorLayer layerWith(std::size_t cell, int percent, std::string_view maskName = "") {
  ColorLayer layer;
  layer.enabled = 1;
  layer.kind = SelectiveKind::sixSectors;
  layer.sixSectorValues[cell] = std::int16_t(percent);
  textToField(maskName, layer.maskName);
  return layer;
}

// The list must not be longer than the array in the set, because the copy doesn't check.
ColorLayerSet layersOf(std::initializer_list<ColorLayer> layers) {
  ColorLayerSet set;
  set.count = std::int16_t(layers.size());
  std::ranges::copy(layers, set.layers.begin());
  return set;
}

constexpr std::size_t redCyan = 3;

/// Red after the layers.
int correctedRed(const ColorLayerSet& layers, const MaskSource& masks) {
  CorrectionLayerSet set;
  set.add(layers, masks);
  std::array<std::uint8_t, 3> color{255, 0, 0};
  // The pixel lies at (5, 5), which decides below which masks reach it.
  set.apply<std::uint8_t>(ImageView(color.data(), 1, 1, 3), SampleLayout::interleaved, {5, 5});
  return color[0];
}

TEST(CorrectionLayerSet, AppliesTheEnabledLayersInOrder) {
  const MaskSource none;
  ColorLayerSet layers = layersOf({layerWith(redCyan, 50), layerWith(redCyan, 50)});
  // The first layer turns 255 into 127. The second finds a red strength of 127, adds int(63.5 +
  // 0.5) = 64 and leaves 63.
  EXPECT_EQ(correctedRed(layers, none), 63);
  layers.layers[0].enabled = 0;
  EXPECT_EQ(correctedRed(layers, none), 127);
  layers.layers[1].kind = SelectiveKind::unset;  // whose grid is empty
  EXPECT_EQ(correctedRed(layers, none), 255);
  // A count far beyond the array must be cut to its size, not read past its end.
  layers.count = 32000;
  EXPECT_EQ(correctedRed(layers, none), 255);
}

TEST(CorrectionLayerSet, NeverActsOnEverythingWhenAMaskIsMissing) {
  const TemporaryFile file("masks.prf");
  TaggedRecordFile store;
  ASSERT_EQ(store.open(file.path()), StoreStatus::open);
  ASSERT_TRUE(saveStoredMask(store, correctionMaskType, "there", {{0, 0, 10, 10}, Rect{4, 4, 7, 7}}));
  ASSERT_TRUE(saveStoredMask(store, correctionMaskType, "elsewhere", {{0, 0, 10, 10}, Rect{0, 0, 4, 4}}));
  // This mask exists but covers nothing, so its layer runs without effect. That is a different
  // path from a missing mask, though the pixel ends up the same.
  ASSERT_TRUE(saveStoredMask(store, correctionMaskType, "empty", {{0, 0, 10, 10}, Region()}));
  const MaskSource masks = [&](const std::string& name) {
    const auto mask = readStoredMask(store, correctionMaskType, name);
    // The null pointer is how a source reports a missing mask to CorrectionLayerSet::add.
    return mask ? std::make_shared<const MaskRegion>(placeStoredMask(*mask, {}, {0, 0, 10, 10}), 0) : nullptr;
  };
  const auto redWith = [&](std::string_view maskName) {
    return correctedRed(layersOf({layerWith(redCyan, 50, maskName)}), masks);
  };
  EXPECT_EQ(redWith("there"), 127);
  EXPECT_EQ(redWith("elsewhere"), 255);
  EXPECT_EQ(redWith("empty"), 255);
  EXPECT_EQ(redWith("deleted"), 255);
  // Without a mask source the name is ignored and the layer acts, unlike the line above, where a
  // source exists but doesn't know the name.
  EXPECT_EQ(correctedRed(layersOf({layerWith(redCyan, 50, "deleted")}), {}), 127);
}

// Brings all stages into play: saturation, automatic shift, a plain layer, a masked one and one
// with twelve sectors, whose 72 values are spread between -25 and 24.
FrameSettings frameWithEverything() {
  FrameSettings frame;
  frame.imageSaturation = 10;
  frame.sixColorShift = {10, 0, -20, 5, 0, 30};
  frame.colorLayers = layersOf({layerWith(redCyan, 40), layerWith(17, -30, "mask"), layerWith(0, 0)});
  frame.colorLayers.layers[2].kind = SelectiveKind::twelveSectors;
  for (std::size_t i = 0; i < 72; ++i)
    frame.colorLayers.layers[2].twelveSectorValues[i] = std::int16_t(int(i) * 7 % 50 - 25);
  return frame;
}

std::shared_ptr<const MaskRegion> roundMask(const std::string&) {
  return std::make_shared<const MaskRegion>(Region(Rect{20, 10, 300, 80}) | Region(Rect{100, 0, 150, 99}),
                                            12);
}

template <class Sample>
std::vector<Sample> correctInBands(std::vector<Sample> picture, int width, int bandRows,
                                   SampleLayout layout) {
  const FrameCorrections corrections(frameWithEverything(), roundMask, true);
  const ImageView<Sample> rows(picture.data(), int(picture.size()) / width / 3, width, 3);
  // The last band may be shorter: 100 rows in bands of 7 leave 2.
  for (int y = 0; y < rows.rows; y += bandRows) {
    const auto band = rows.band(y, std::min(bandRows, rows.rows - y));
    corrections.applyBeforeSharpening(band, layout);
    // The start moves down with the band. With a fixed y each band would meet the top of the mask
    // again, and the results would depend on the band height.
    corrections.applyAfterSharpening(band, layout, {3, y});
  }
  return picture;
}

template <class Sample>
void expectSameInAllBands() {
  constexpr int width = 333, rows = 100;
  std::vector<Sample> picture(width * rows * 3);
  std::mt19937 random(9);
  for (Sample& sample : picture) sample = Sample(random());
  const auto planar = SampleLayout::linePlanar, interleaved = SampleLayout::interleaved;
  const auto whole = correctInBands(picture, width, rows, planar);
  // Without this check corrections that do nothing would pass all the comparisons below.
  EXPECT_NE(whole, picture);
  EXPECT_EQ(correctInBands(picture, width, 1, planar), whole);
  EXPECT_EQ(correctInBands(picture, width, 7, planar), whole);
  {
    // The limit to one thread holds while this object lives, hence the block around it.
    const tbb::global_control oneThread(tbb::global_control::max_allowed_parallelism, 1);
    EXPECT_EQ(correctInBands(picture, width, 100, planar), whole);
  }

  const auto pixelAfterPixel = [](const std::vector<Sample>& rowsOfPlanes) {
    std::vector<Sample> pixels(rowsOfPlanes.size());
    interleavePlanarRows<Sample>(ImageView(rowsOfPlanes.data(), rows, width, 3),
                                 ImageView(pixels.data(), rows, width, 3));
    return pixels;
  };
  // The pixel layout goes through a buffer of its own in CorrectionLayerSet::apply and must give
  // the same samples as the planar one.
  EXPECT_EQ(correctInBands(pixelAfterPixel(picture), width, 7, interleaved), pixelAfterPixel(whole));
}

TEST(FrameCorrections, GiveTheSameInBandsOfAnyHeight) {
  expectSameInAllBands<std::uint8_t>();
  expectSameInAllBands<std::uint16_t>();
}

/// Pure red, green and blue after one stage; each must change in its own way.
template <class Sample>
std::vector<int> patchesAfter(const FrameSettings& frame, bool withFixedLayer) {
  // For an unsigned type -1 wraps to the largest value.
  constexpr Sample full = Sample(-1);
  std::vector<Sample> patches{full, 0, 0, 0, full, 0, 0, 0, full};
  const ImageView rows(patches.data(), 1, 3, 3);
  const FrameCorrections corrections(frame, {}, withFixedLayer);
  corrections.applyBeforeSharpening(rows, SampleLayout::interleaved);
  corrections.applyAfterSharpening(rows, SampleLayout::interleaved, {});
  // As ints, bytes and words can be compared with the same kind of list, and bytes are printed as
  // numbers, not as characters.
  return {patches.begin(), patches.end()};
}

TEST(FrameCorrections, KeepRedGreenAndBlueApart) {
  const auto expectPatches = [](const FrameSettings& frame, bool withFixedLayer,
                                const std::vector<int>& bytes, const std::vector<int>& words) {
    EXPECT_EQ(patchesAfter<std::uint8_t>(frame, withFixedLayer), bytes);
    EXPECT_EQ(patchesAfter<std::uint16_t>(frame, withFixedLayer), words);
  };
  // Default settings must leave the samples exactly as they are.
  expectPatches({}, false, {255, 0, 0, 0, 255, 0, 0, 0, 255}, {65535, 0, 0, 0, 65535, 0, 0, 0, 65535});
  expectPatches({}, true, {189, 47, 47, 27, 199, 27, 27, 27, 199},
                {48496, 12451, 12451, 7208, 51117, 7208, 7208, 7208, 51117});

  FrameSettings saturated;
  // The factor is 0.6, so a full channel keeps 153 and each channel gets 0.4 * 255 / 3 = 34: 187
  // and 34.
  saturated.imageSaturation = -20;
  expectPatches(saturated, false, {187, 34, 34, 34, 187, 34, 34, 34, 187},
                {48059, 8738, 8738, 8738, 48059, 8738, 8738, 8738, 48059});

  FrameSettings shifted;  // red, yellow, green, cyan, blue, magenta
  // The blue shift of -10 becomes blue -10 and yellow 20. Blue takes int(-25.5 + 0.5) = -25 from
  // the first two inks, which leaves 25 in red and green, and yellow adds 51, which leaves 204.
  // Red and green push their inks further past limits they have already reached, so they don't
  // change.
  shifted.sixColorShift = {10, 0, 20, 0, -10, 0};
  const auto shiftedBytes = patchesAfter<std::uint8_t>(shifted, false);
  EXPECT_EQ(shiftedBytes, (std::vector<int>{255, 0, 0, 0, 255, 0, 25, 25, 204}));

  FrameSettings layered;
  // Cells 3, 10 and 17 give red, green and blue their opposite ink, so each patch loses its own
  // share: 51, 102 and 153.
  layered.colorLayers = layersOf({layerWith(3, 20), layerWith(10, 40), layerWith(17, 60)});
  expectPatches(layered, false, {204, 0, 0, 0, 153, 0, 0, 0, 102}, {52428, 0, 0, 0, 39321, 0, 0, 0, 26214});
}

}  // namespace
