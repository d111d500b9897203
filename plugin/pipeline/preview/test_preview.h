/*
 * Writes a synthetic 16-bit picture to a TIFF file, opens it as the source of an order and sets a
 * frame over it, so tests can run and preview the same order. Tests change the order first and
 * call load afterwards, since load reads the frame's orientation and settings at that moment. The
 * caches are shared by all loads of one test.
 */
#pragma once

#include <cmath>

#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/output/image_writer.h"
#include "pipeline/preview/load_preview.h"
#include "pipeline/preview/preview_renderer.h"
#include "platform/files/test_files.h"
#include "platform/record_text.h"

/// The base of tests with a picture of 4.8 x 3.2 inches in a file, one frame over all of it, and a preview
/// with half its pixels.
class PreviewTest : public FolderTest {
 protected:
  static constexpr int fileWidth = 480, fileHeight = 320, resolution = 100;
  static constexpr int patchSide = 40, patchRows = 4;  ///< in the file
  static constexpr DoubleRect everything{0, 0, 4.8, 3.2};
  using Color = std::array<double, 3>;

  /// Flat patches above, soft waves below.
  static Color patchesAndWaves(int x, int y) {
    if (y >= patchRows * patchSide)
      return {0.5 + 0.4 * std::sin(x / 47.0), 0.5 + 0.4 * std::sin(y / 31.0),
              0.5 + 0.4 * std::sin((x + y) / 59.0)};
    // Twelve patches make a row. Pixel 100, 50 lies in patch 1 * 12 + 2 = 14, whose colour is 0.1
    // + 10 * 0.08 = 0.9, 0.1 + 0 = 0.1 and 0.1 + 4 * 0.2 = 0.9. As 11, 7 and 5 share no factor, no
    // two of the 48 patches have the same colour.
    const int patch = y / patchSide * (fileWidth / patchSide) + x / patchSide;
    return {0.1 + patch * 7 % 11 * 0.08, 0.1 + patch * 3 % 7 * 0.13, 0.1 + patch % 5 * 0.2};
  }

  PreviewTest() {
    order.settings.colors.workingProfile = standardProfilePath(StandardProfile::adobeRgb);
    open(patchesAndWaves);
    // Needs the image that open has just put into the order.
    setDefaultFrameSettings(order.frame, frameSurroundingsOf(order.image.device), true);
    order.frame.colorMode = FrameColorMode::color;
    order.frame.bitDepth = 8;
    order.frame.resolution = resolution;
    order.frame.filterMode = EblFilterMode::none;
  }

  void open(const std::function<Color(int x, int y)>& colorAt) {
    const RowFormat format{fileWidth, fileHeight, PixelColor::rgb, 16, resolution, resolution};
    const Rows rows = makeRows(format, [&]<class Sample>(ImageView<Sample> band, int firstRow) {
      for (int y = 0; y < band.rows; ++y) {
        for (int x = 0; x < fileWidth; ++x) {
          const Color color = colorAt(x, firstRow + y);
          // The factor fits the 16 bits of the format above; colours must lie within 0 to 1.
          for (int channel = 0; channel < 3; ++channel)
            band.plane(y, channel)[x] = Sample(color[channel] * 65535);
        }
      }
    });
    OutputMetadata metadata;
    metadata.profile = standardProfile(StandardProfile::sRgb).readWholeProfile();
    // A failed assertion leaves only this method, so order.image then stays as it was and the test
    // continues.
    ASSERT_TRUE(runImageWriter(EblSaveType::tiff, *rows, metadata, {}, at("picture.tif"), progress).isDone());
    order.image = openSourceImage(at("picture.tif"), order.settings);
  }

  PreviewPictures load(const DoubleRect& shown = everything, int side = fileWidth / 2) {
    const FrameSettings& frame = order.frame;
    const OrientationEntry orientation = orientationEntry(frame.flipX, frame.flipY, frame.quarterTurns);
    return loadPreview(order, fitPreview(shown, shown != everything, orientation, side, side), caches,
                       progress);
  }

  /// The first layer takes half the magenta out of every colour, within a mask when one is given (pixels of
  /// the file).
  static void addSelectiveCorrection(RunOrder& changed, std::optional<Rect> mask = {}) {
    ColorLayer& layer = changed.frame.colorLayers.layers[0];
    layer.enabled = 1;
    layer.kind = SelectiveKind::sixSectors;
    // Each sector has six values, and the fifth is changed: indices 4, 10, 16 and so on up to 34.
    for (std::size_t sector = 0; sector < 6; ++sector) layer.sixSectorValues[sector * 6 + 4] = -50;
    if (!mask) return;
    textToField("mask", layer.maskName);
    // The key must be the name in the layer, since no store is read here.
    changed.records.masks["mask"] = {{0, 0, fileWidth, fileHeight}, *mask};
  }

  /// The frame is `rect`, turned about its centre.
  static void turnFrame(FrameSettings& frame, const DoubleRect& rect, double radians) {
    const Quad corners = quadFromRect(rect);
    // The upright rectangle becomes the bounds of the turned one, while frameRect keeps the
    // unturned size. A frame of 2.8 x 2.0 inches turned by 0.2 has bounds of about 3.14 x 2.52
    // inches.
    frame.setUprightRect(quadBoundsRect(rotateQuadAbout(corners, -radians, quadCenter(corners))));
    frame.frameRect = rect;
    frame.rotationAngle = float(radians);
  }

  RunOrder order;
  PreviewCaches caches;
  Progress progress;
};
