#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "colormanagement/working_space.h"
#include "imaging/image_view.h"
#include "imaging/numbers/small_matrix.h"

/// Converts between a working space and L*a*b* relative to its white. It takes a few milliseconds to make,
/// never changes, and any number of threads may share it.
///
/// 8 bits hold L* x 2.55, a* + 128 and b* + 128; 16 bits hold 256 times that.
class LabTables {
 public:
  /// Throws `DataError` when the space can't be one.
  explicit LabTables(const WorkingSpace& space);

  void convertRgb8ToLab16(ImageView<const std::uint8_t> rgb, ImageView<std::uint16_t> lab,
                          SampleLayout layout) const;
  void convertRgb16ToLab16(ImageView<const std::uint16_t> rgb, ImageView<std::uint16_t> lab,
                           SampleLayout layout) const;
  void convertLab8ToRgb8(ImageView<const std::uint8_t> lab, ImageView<std::uint8_t> rgb,
                         SampleLayout layout) const;
  void convertLab16ToRgb8(ImageView<const std::uint16_t> lab, ImageView<std::uint8_t> rgb,
                          SampleLayout layout) const;

  // Delivered pictures, line-planar and in place. With `signedAB` a* and b* are signed numbers from -127 to
  // 127, with 16 bits from -32767 to 32767.

  void convertRgb8ToLab8(ImageView<std::uint8_t> rows, bool signedAB) const;
  /// L* 100 becomes 65535, and a* and b* from -127 to 127 become 0 to 65534.
  void convertRgb16ToLab16(ImageView<std::uint16_t> rows, bool signedAB) const;

  // Single colours: RGB from 0 to 1, XYZ relative to the white.

  Vector3 rgbToXyz(const Vector3& rgb) const;
  Vector3 rgbToLab(const Vector3& rgb) const;

 private:
  /// `code` makes the three samples of a colour.
  template <class Sample, class Code>
  void convertRgb8(ImageView<const std::uint8_t> rgb, ImageView<Sample> lab, SampleLayout layout,
                   const Code& code) const;
  std::array<std::uint8_t, 3> rgbOf(int lightness, int a, int b) const;

  WorkingSpace space_;
  std::array<std::int32_t, 9> toXyz_, toRgb_;    ///< times 65536 and 4096
  std::array<std::int32_t, 3> white_;            ///< XYZ of linear RGB 4095
  std::vector<std::int32_t> cubes_, cubeRoots_;  ///< of 0 to 1 in 4096 steps, times 65536
  // One for each of red, green and blue.
  std::array<std::array<std::uint16_t, 256>, 3> decode8_;  ///< to linear values of 12 bits
  std::array<std::array<std::uint8_t, 4096>, 3> encode8_;
  std::array<std::vector<double>, 3> decode16_;  ///< to linear values from 0 to 1
};

/// CIE L*a*b* of XYZ relative to the white, and back.
Vector3 labFromXyz(const Vector3& xyz);
Vector3 xyzFromLab(const Vector3& lab);
