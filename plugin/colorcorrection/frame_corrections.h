#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "colorcorrection/correction_layer.h"
#include "imaging/image_view.h"
#include "imaging/numbers/small_matrix.h"
#include "settings/frame_settings.h"

/// Gives the mask of a name; nothing when it is missing.
using MaskSource = std::function<std::shared_ptr<const MaskRegion>(const std::string& name)>;

/// Selective colour corrections that follow each other. It never changes while it is in use, and any number
/// of threads may use it.
class CorrectionLayerSet {
 public:
  void add(CorrectionLayer layer);
  /// The enabled layers of a frame. One whose mask is missing is left out, and the error log says so. Without
  /// `masks` all layers act everywhere, which is for colours that have no place in the picture.
  void add(const ColorLayerSet& layers, const MaskSource& masks);

  /// Corrects the first three channels, on all processors. `first` is where the first pixel lies in the
  /// coordinates of the masks. Sample is std::uint8_t or std::uint16_t.
  template <class Sample>
  void apply(ImageView<Sample> rows, SampleLayout layout, Point first = {}) const;

 private:
  std::vector<CorrectionLayer> layers_;
};

/// The correction of the frame's `sixColorShift`.
CorrectionLayer automaticCm6Layer(const std::array<std::int16_t, 6>& colorShift);

/// All colour corrections of one frame: what a processing run makes at its start and keeps.
class FrameCorrections {
 public:
  /// The fixed layer is the same for every picture, for image sources that ask for it.
  FrameCorrections(const FrameSettings& frame, const MaskSource& masks, bool withFixedLayer);

  template <class Sample>
  void applyBeforeSharpening(ImageView<Sample> rows, SampleLayout layout) const;
  /// `first` as in `CorrectionLayerSet::apply`.
  template <class Sample>
  void applyAfterSharpening(ImageView<Sample> rows, SampleLayout layout, Point first) const;

 private:
  CorrectionLayerSet fixed_, layers_;
  std::optional<Matrix3> saturation_;
};
