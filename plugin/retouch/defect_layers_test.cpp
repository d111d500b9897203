/*
 * Tests the layer block's rules through its public functions: clamping on load, the expert's
 * settings, and the editing of the stack. Each test starts from the defaults and changes just the
 * fields it is about.
 */
#include "retouch/defect_layers.h"

#include <gtest/gtest.h>

#include "settings/frames/frame_defaults.h"

namespace {

TEST(DefectLayers, StoredLayersAreBroughtIntoTheirRanges) {
  DefectLayerBlock stored = defaultDefectLayers(true);
  stored.layerCount = 6, stored.currentLayer = 9;
  stored.layers[0].softwareRemoval = 1, stored.layers[0].infraredThreshold = 25,
  stored.layers[0].defectSize = 99;
  const DefectLayerBlock loaded = loadDefectLayers(stored, true);
  EXPECT_EQ(loaded.layerCount, 4);
  EXPECT_EQ(loaded.currentLayer, 4);
  EXPECT_EQ(loaded.layers[0].infraredThreshold, 20);
  EXPECT_EQ(loaded.layers[0].defectSize, 12);
  EXPECT_TRUE(usesInfraredRemoval(loaded.layers[0]));
  // Without infrared the conflict isn't settled on load, so the software switch stays on and rules
  // out infrared removal.
  EXPECT_FALSE(usesInfraredRemoval(loadDefectLayers(stored, false).layers[0]));
}

TEST(DefectLayers, OnlyTheExpertRemovesLongScratches) {
  DefectRemovalSettings layer = defaultDefectLayer(false);
  layer.elongatedScratches = 1, layer.scratchLength = 150;
  EXPECT_EQ(layerForRun(layer, true), layer);
  EXPECT_EQ(layerForRun(layer, false), defaultDefectLayer(false));
  EXPECT_FALSE(defectSettingsEqual(layer, defaultDefectLayer(false), false));
  // The same two layers count as equal here, since the infrared comparison ignores all scratch
  // values.
  EXPECT_TRUE(defectSettingsEqual(layer, defaultDefectLayer(false), true));
}

TEST(DefectLayers, AreAddedMovedResetAndDeleted) {
  DefectLayerBlock block = defaultDefectLayers(true);
  EXPECT_FALSE(deleteDefectLayer(block));
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(addDefectLayer(block));
  EXPECT_FALSE(addDefectLayer(block));
  EXPECT_FALSE(moveDefectLayerLater(block));
  block.layers[3].maskName[0] = 'a', block.layers[3].detection = 70;
  // Runs until the layer is first and can't move; the original first layer is then second.
  while (moveDefectLayerEarlier(block)) {
  }
  EXPECT_EQ(block.layers[0].detection, 70);
  resetDefectLayer(block, false);
  EXPECT_STREQ(block.layers[0].maskName, "a");
  EXPECT_TRUE(defectSettingsEqual(block.layers[0], defaultDefectLayer(false), false));
  EXPECT_TRUE(deleteDefectLayer(block));
  EXPECT_EQ(block.layerCount, 3);
  // With the moved layer gone, the original infrared layer is first again.
  EXPECT_EQ(block.layers[0], defaultDefectLayer(true));
}

}  // namespace
