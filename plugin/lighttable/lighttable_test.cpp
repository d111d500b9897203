#include <gmock/gmock.h>

#include <cstring>

#include "imagefiles/test_pictures.h"
#include "lighttable/large_picture.h"
#include "lighttable/light_table_layout.h"
#include "platform/files/test_files.h"
#include "settings/stores/presets.h"
#include "settings/stores/test_store.h"

namespace {

using LayoutRecordTest = StoreTest;
using LargePictureTest = FolderTest;

TEST_F(LayoutRecordTest, WhatIsStoredIsBroughtIntoRange) {
  for (const int filling : {0x00, 0x7F, 0xFF}) {
    ASSERT_TRUE(store.writeRecord("LTDl", 128, RecordBytes(400, std::byte(filling)), ""));
    const LightTableLayout layout = restoreLightTableLayout(store).value();
    EXPECT_EQ(layout.zoomSize, filling == 0x7F ? ZoomSize::full : ZoomSize::thumbnail);
    EXPECT_EQ(layout.infoPaneMode, filling == 0x7F ? 8 : 5);
    EXPECT_EQ(layout.albumSizeStep, filling == 0x7F ? 4 : 1);
    EXPECT_EQ(layout.previewMode, EblPreviewMode::off);
    EXPECT_TRUE(layout.splitRatio >= 0 && layout.splitRatio <= 1 && layout.showsOverview);
    EXPECT_LT(std::strlen(layout.folder.data()), 256U);
  }
}

TEST_F(LayoutRecordTest, TheUsersPresetsMatchBeforeTheBuiltInOnes) {
  const auto matching = [&](const LightTableLayout& layout) {
    const auto presets = listLayoutPresets(store);
    return presets[findMatchingLayoutPreset(presets, layout)].name;
  };
  LightTableLayout layout;
  layout.splitRatio = 0.3F;
  EXPECT_EQ(matching(layout), "Übersicht & Album");
  ASSERT_TRUE(savePreset(store, layoutPresetType, proposeLayoutPresetName(store), bytesOfRecord(layout)));
  layout.width = 900;
  EXPECT_EQ(matching(layout), "Unbenannt-1");
  EXPECT_EQ(proposeLayoutPresetName(store), "Unbenannt-2");
  layout.overviewSizeStep = 4;
  EXPECT_EQ(matching(layout), "Benutzerdefiniert");
  layout = applyLayoutPreset(layout, listLayoutPresets(store)[3]);
  EXPECT_EQ(matching(layout), "Übersicht & Preview im Album");
  EXPECT_EQ(layout.width, 900);
}

TEST_F(LayoutRecordTest, UndoCopiesLeadBackToTheLayoutBeforeTheStep) {
  const auto putStep = [&](std::int32_t kind, std::int32_t mode, std::int32_t background) {
    std::array<std::int32_t, 71> descriptor{kind};
    descriptor[65] = mode;
    descriptor[66] = background;
    descriptor[67] = 0x030201;
    EXPECT_TRUE(store.writeRecord(undoCopyType, 128, descriptor, ""));
  };
  LightTableLayout current, former;
  former.splitRatio = 0.7F;
  EXPECT_EQ(findUndoCopies(store), UndoCopyKind::none);
  putStep(7, 0, 0);
  EXPECT_EQ(findUndoCopies(store), UndoCopyKind::album);
  putStep(15, 3, 9);
  EXPECT_EQ(findUndoCopies(store), UndoCopyKind::layout);
  EXPECT_EQ(restoreUndoLayout(store, current).previewMode, EblPreviewMode::inAlbum);
  putStep(16, 0, 4);
  EXPECT_EQ(restoreUndoLayout(store, current).userColor, (RgbColor{1, 2, 3}));
  putStep(2, 0, 0);
  EXPECT_EQ(restoreUndoLayout(store, current), current);
  ASSERT_TRUE(store.writeRecord(undoCopyType, 1001, former, ""));
  EXPECT_EQ(restoreUndoLayout(store, current), former);
}

TEST_F(LargePictureTest, FitsThePictureAsItWillBeTurnedAndNeverEnlargesIt) {
  runProgram("convert -size 1200x800 gradient:red-blue " + at("a.jpg") + " && exiftool -q -Orientation#=6 " +
             at("a.jpg"));
  Progress progress;
  const auto fitted = [&](std::optional<PreviewOrientation> orientation, PixelSize room) {
    return buildZoomPreview({at("a.jpg"), orientation, room}, {}, progress).fitted.bounds();
  };
  EXPECT_EQ(fitted({}, {400, 300}), (Rect{0, 0, 300, 200}));
  EXPECT_EQ(fitted(PreviewOrientation(), {400, 300}), (Rect{0, 0, 400, 267}));
  EXPECT_EQ(fitted({}, {4000, 3000}), (Rect{0, 0, 1200, 800}));
  EXPECT_THROW(buildZoomPreview({put("empty.jpg", ""), {}, {}}, {}, progress), WorkFailed);
}

TEST_F(LargePictureTest, AScratchPictureGivesTheSamePiecesAsMemory) {
  runProgram("convert -size 120x80 plasma: -depth 8 -compress none " + at("a.tif"));
  Progress progress;
  const auto inMemory = buildZoomPreview({at("a.tif"), {}, {}}, {}, progress).whole;
  const LargePicture onDisk(*inMemory->rows(), folder_.path(), progress, 1000);
  const Rect piece{100, 70, 120, 80};
  EXPECT_EQ(onDisk.readPreviewPiece(piece), inMemory->readPreviewPiece(piece));
  EXPECT_EQ(onDisk.readPreviewPiece(piece).color(3, 4),
            fitPreviewInto(onDisk.rows(), {500, 500}).color(103, 74));
}

}  // namespace
