#pragma once

#include <cstdint>
#include <optional>

#include "colorcorrection/frame_corrections.h"
#include "colorcorrection/mask_shapes.h"
#include "colormanagement/color_conversion.h"
#include "film/film_tables.h"
#include "film/layer_mix.h"
#include "film/negative_conversion.h"
#include "imaging/image.h"
#include "pipeline/run_order.h"

// The steps of the road that take each pixel by itself, for the run and the preview alike, in their order:
//
//     InputColors   FrameTones   colour frames: frameCorrections
//                                other frames:  GreyReduction
//
// Each is made from an order and never changes; any number of threads may use it, on bands of any size. Rows
// are line-planar red, green, blue, for grey frames and line art too, until `GreyReduction`.

/// The one channel that grey is made of, when the user has chosen one.
std::optional<int> chosenGreyChannel(const RunOrder& order);

/// They point into the order and the pictures.
FilmConversion filmConversionOf(const RunOrder& order);
Negative negativeOf(const RunOrder& order, const PreviewPictures& pictures);

/// These conditions serve tables that take the samples of the file, as `buildToneCurve16` makes them.
ToneConditions toneConditionsOf(const RunOrder& order);

/// Brings the file's samples to the colours of the working space. Of the frame only its kind counts, so the
/// result can be kept while the user corrects.
class InputColors {
 public:
  /// Throws `WorkFailed` when a profile can't be used; without `image.profile` none is needed.
  explicit InputColors(const RunOrder& order);

  /// Tells whether the same is right for a frame with these settings, in an otherwise equal order.
  bool serves(const FrameSettings& frame) const;

  bool changesSamples() const { return conversion_ || isMonochrome_; }
  /// Converts the rows in place. Only `FrameTones` knows the gamma of the result.
  void convert(ImageView<std::uint16_t> rows) const;

 private:
  friend class FrameTones;
  enum class Kind { processed, lineArt, unprocessed, unprocessedGrey };
  static Kind kindOf(const FrameSettings& frame);

  Kind kind_;
  bool isNegative_ = false, isMonochrome_ = false, isGreyFile_ = false;
  ColorConversionSettings settings_;
  std::optional<ColorConversion> conversion_;  ///< nothing when the colours stay
};

/// Gamma, inversion of a negative and the frame's tone curves, in one table for each channel.
/// A negative's `LayerMix` comes before them.
class FrameTones {
 public:
  /// `sampleBits`, 8 or 16, is the depth of the result, whatever the frame's.
  FrameTones(const RunOrder& order, const InputColors& input, int sampleBits);

  /// `converted` comes from `input`; with 16 bits it may be the same rows as `toned`.
  template <class Sample>
  void apply(SourceView<std::uint16_t> converted, ImageView<Sample> toned) const {
    if (!mix_.changesSamples()) return tables_.applyToneTables<Sample>(converted, toned);
    Image<std::uint16_t> mixed(converted.rows, converted.width, 3);
    mix_.mix(converted, mixed.view());
    tables_.applyToneTables<Sample>(mixed.view(), toned);
  }

 private:
  LayerMix mix_;
  ColorConversion tables_;
};

/// The frame with straight curves and neither exposure nor white balance: its tones are what the curves
/// start from.
FrameSettings withoutTones(FrameSettings frame);

/// Makes the one channel of a grey frame, or the 0 and 255 of line art.
class GreyReduction {
 public:
  explicit GreyReduction(const RunOrder& order);

  /// `grey` has one channel and may lie over the first of `rgb`.
  template <class Sample>
  void apply(SourceView<Sample> rgb, ImageView<Sample> grey) const;

 private:
  GreyConversion conversion_;
  std::optional<int> channel_;    ///< that is taken alone
  std::optional<int> threshold_;  ///< of line art: the darkest of 256 levels that is white
  bool inverts_ = false;
};

/// Tells how the order's masks fit a grid of pixels in which the whole picture covers `picture`.
MaskPlacement maskPlacementOf(const RunOrder& order, const Rect& picture,
                              const OrientationEntry& orientation = {});

/// Saturation and selective corrections of a colour frame; not for an unprocessed one.
FrameCorrections frameCorrections(const RunOrder& order, const MaskPlacement& placement);
/// The same with masks that the caller keeps; without any, all layers act everywhere.
FrameCorrections frameCorrections(const RunOrder& order, const MaskSource& masks);
