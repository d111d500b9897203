/*
 * Selective corrections are tested from the single step in a sector up to the presets in a store.
 * The grid tests use tables of hues and values, the layer test marks layers to follow them through
 * moves and deletions. The preset tests install the factory's records, disturb them and install
 * again, or import from a second store.
 */
#include <gmock/gmock.h>

#include "colorcorrection/color_layers.h"
#include "colorcorrection/sector_presets.h"
#include "settings/frames/frame_defaults.h"
#include "settings/stores/old_presets.h"
#include "settings/stores/test_store.h"

namespace {

TEST(SectorGrid, HuesBelongToTheNearestSector) {
  const struct {
    int hue, ofSix, ofTwelve;
  } cases[]{{0, 0, 0},  {14, 0, 0},  {15, 0, 1},   {29, 0, 1},   {30, 5, 1},
            {90, 1, 3}, {209, 3, 7}, {329, 4, 11}, {330, 0, 11}, {345, 0, 0}};
  for (const auto& [hue, ofSix, ofTwelve] : cases) {
    EXPECT_EQ(SectorGrid{6}.sectorOfHue(hue), ofSix) << hue;
    EXPECT_EQ(SectorGrid{12}.sectorOfHue(hue), ofTwelve) << hue;
  }
}

TEST(SectorGrid, StepsChangeTheChannelsAroundTheSector) {
  using enum SectorChange;
  const struct {
    int hue;
    SectorChange change;
    int step;
    SectorValues before, after;
  } cases[]{{60, lightness, 1, {}, {0, 0, 1, 0, 0, 1}},
            {150, lightness, 10, {0, 995}, {0, 999, 0, 0, 10, 0}},
            {0, saturation, 1, {}, {-1, 0, 0, 2, 0, 0}},
            {300, saturation, -1, {}, {0, -1, 0, 0, 2, 0}},
            {330, saturation, 1, {}, {-1, 1, 0, 1, -1, 0}},
            {30, hue, 1, {}, {0, 1, 0, 0, -1, 0}},
            {330, hue, 1, {}, {0, 0, -1, 0, 0, 1}},
            {0, hue, 1, {}, {-1, 0, 0, 0, 0, 2}},
            {0, hue, 1, {0, 0, 0, 0, 3, 0}, {1, 0, 0, 0, 1, 0}},
            {180, hue, -1, {}, {0, 1, 0, -2, 0, 0}},
            {180, hue, -1, {0, 0, 4}, {0, 0, 3, 2, 0, 0}}};
  // The bindings are copies, because the table is const and the step writes into `values`.
  for (auto [sectorHue, change, step, values, after] : cases) {
    stepSector(values, sectorHue, change, step);
    EXPECT_EQ(values, after) << sectorHue << " " << int(change) << " " << step;
  }
}

TEST(ColorLayers, KeepTheirValuesWhileOthersComeAndGo) {
  FrameSettings frame;
  ColorLayerSet& set = frame.colorLayers = defaultColorLayers();
  for (int i = 0; i < 5; ++i) {
    currentLayer(set).twelveSectorValues[0] = set.current;
    addLayer(set);
  }
  EXPECT_EQ(set.count, 4);
  EXPECT_FALSE(hasSelectiveCorrection(frame));
  moveCurrentLayer(set, 1);
  moveCurrentLayer(set, -1);
  // The marks 1, 2, 3, 4 have become 1, 2, 4, 3 by moving the last layer back. Without the second
  // layer 1, 4, 3 remain.
  set.current = 2;
  deleteCurrentLayer(set);
  const auto mark = [&](int layer) { return set.layers[layer].twelveSectorValues[0]; };
  EXPECT_THAT((std::array{set.count, set.current, mark(0), mark(1), mark(2)}),
              testing::ElementsAre(3, 2, 1, 4, 3));

  currentLayer(set).kind = SelectiveKind::twelveSectors;
  // The name fills its array without a terminator; the copy in the frame must still end as a
  // string.
  std::ranges::fill(currentLayer(set).maskName, 'x');
  copyCurrentLayerToFrame(frame);
  EXPECT_TRUE(hasSelectiveCorrection(frame));
  EXPECT_EQ(std::string(frame.maskName), std::string(63, 'x'));
}

using SectorPresets = StoreTest;

int countSectorPresets(const TaggedRecordFile& store, int sectors) {
  int count = 0;
  for (int sector = 0; sector < sectors; ++sector)
    count += store.countRecords(sectorPresetType(sectors, sector));
  return count;
}

TEST_F(SectorPresets, ThoseOfTheFactoryAreInstalledAndComeBack) {
  ASSERT_TRUE(installFactorySectorPresets(store));
  EXPECT_EQ(countSectorPresets(store, 6), 72);
  EXPECT_EQ(countSectorPresets(store, 12), 38);
  EXPECT_EQ(readVersionRecord(store), 66205);
  EXPECT_EQ(store.getRecordName("PiCM", 31), "himmelblau");
  EXPECT_EQ(gridOfRecord(*store.readRecord("PiCM", 31), 12)->values[8], (SectorValues{0, 0, 0, 0, -25, -25}));

  // A changed preset for six sectors is restored. The deleted one for twelve stays away, because
  // its sector still has others.
  ASSERT_TRUE(store.writeRecord("P6CM", 67, recordOfGrid({6}), "orange"));
  ASSERT_TRUE(store.deleteRecord("PiCM", 31));
  ASSERT_TRUE(installFactorySectorPresets(store));
  EXPECT_EQ(gridOfRecord(*store.readRecord("P6CM", 67), 6)->values[5], (SectorValues{50, 0, 0, -12, 0, 0}));
  EXPECT_EQ(countSectorPresets(store, 12), 37);
}

TEST_F(SectorPresets, AnImportDoesNotDoubleThoseOfTheFactory) {
  TemporaryFile foreignFile("foreign.prf");
  TaggedRecordFile foreign;
  foreign.open(foreignFile.path());
  ASSERT_TRUE(installFactorySectorPresets(store) && installFactorySectorPresets(foreign));
  ASSERT_TRUE(savePreset(foreign, "P1CM", "Ziegel", recordOfGrid({6})));
  ASSERT_TRUE(importPresets(foreign, store, "P1CM", [](const RecordBytes& record) { return record; }));
  // The foreign store differs by one preset, so the import adds that one alone.
  EXPECT_EQ(store.countRecords("P1CM"), 13);
}

}  // namespace
