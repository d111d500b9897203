#pragma once

#include <array>
#include <memory>
#include <optional>

#include "imaging/preview_measurements.h"
#include "imaging/row_source.h"
#include "pipeline/color_steps.h"
#include "pipeline/preview/preview_display.h"
#include "platform/progress.h"

/// The preview's samples after the first step of the road, for one kind of frame.
struct InputPicture {
  InputPicture(const RunOrder& order, const Image<std::uint16_t>& source);

  InputColors colors;
  Image<std::uint16_t> converted;
  /// For frames of one channel: what their 256 levels are in the working space.
  std::array<RgbColor, 256> colorsOfGrey{};
};

/// How the order's masks fit the preview before it is mirrored and turned.
MaskPlacement maskPlacementOnPreview(const RunOrder& order, const PreviewGeometry& geometry);

/// The steps of the road that give one frame its look, made ready for the preview. It never changes, and any
/// number of threads may use it.
class FrameLook {
 public:
  /// The frame's tones alone.
  FrameLook(const RunOrder& order, std::shared_ptr<const InputPicture> input);
  /// With all its corrections. `masks` gives the order's masks as `placement` places them.
  FrameLook(const RunOrder& order, std::shared_ptr<const InputPicture> input, const MaskPlacement& placement,
            const MaskSource& masks, bool withSharpening);

  /// Paints the frame's pixels into a bitmap of the preview's size. Throws `WorkCancelled`.
  void paint(const FramePlace& place, Bitmap& bitmap, const Progress& progress) const;

  /// What becomes of a colour of the file at a pixel of the preview.
  RgbColor colorOf(const Rgb16& samples, Point position) const;

  /// Whether both make the same of every sample before any colour is corrected.
  bool hasSameTones(const FrameLook& other) const;

 private:
  Rows tonedRows(ImageView<const std::uint16_t> converted, const Rect& rect) const;
  /// `first` is where the rows begin on the preview.
  Rows correctedRows(Rows toned, Point first) const;

  RunOrder order_;
  std::shared_ptr<const InputPicture> input_;
  int sampleBits_;
  FrameTones tones_;
  std::optional<FrameCorrections> corrections_;
  std::optional<GreyReduction> grey_;
};
