#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "colormanagement/calibration.h"
#include "colormanagement/transforms/color_transform_set.h"
#include "settings/frame_settings.h"
#include "tonal/tone_tables.h"

/// What decides how the samples of a source get into the working space.
struct ColorConversionSettings {
  double sourceGamma = 2.2;      ///< of the stored samples; 1 for camera raw files
  double activeGamma = 2.2;      ///< that the corrections expect
  bool limitGammaSlope = false;  ///< a gentle start near black

  /// At most one of these is set; none leaves the colours as they are. A transform to grey fills all three
  /// channels.
  std::optional<ColorTransform> transform;
  std::shared_ptr<const It8Calibration> calibration;

  /// The tone tables follow on samples of the source's gamma again, as those of negatives need it.
  bool keepSourceGamma = false;
  /// It lacks its gamma and calibration, which follow from the above.
  ToneConditions tone;
};

/// Brings 16-bit rows of a source into the working space and then through the frame's tone curves. It belongs
/// to one run and never changes. Rows are line-planar, with one channel for a grey frame and three for
/// others.
class ColorConversion {
 public:
  ColorConversion(const FrameSettings& frame, const ColorConversionSettings& settings);
  /// Such a one serves `convertColorRows16` alone.
  explicit ColorConversion(const ColorConversionSettings& settings);

  /// Converts the rows in place.
  void convertColorRows16(ImageView<std::uint16_t> rows) const;
  /// Sample is that of the frame's bit depth; with 16 bits both may be the same rows.
  template <class Sample>
  void applyToneTables(SourceView<std::uint16_t> source, ImageView<Sample> destination) const;

 private:
  using Tables = std::vector<std::vector<std::uint16_t>>;

  void buildGammaTables(const ColorConversionSettings& settings, const ToneConditions& tone);
  void convertByCalibration(ImageView<std::uint16_t> rows) const;

  std::optional<ColorTransform> transform_;
  std::shared_ptr<const It8Calibration> calibration_;
  Tables gammaTables_, inverseGammaTables_, toneTables16_;  ///< one for each channel, or none
  std::vector<std::vector<std::uint8_t>> toneTables8_;
};

/// 65,536 values that encode linear samples with a gamma; `limitSlope` as in `buildGammaTable`. Only the
/// upper `inputBits` of a sample count.
std::vector<std::uint16_t> createGammaTable(int inputBits, double gamma, bool limitSlope);
