#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "colormanagement/color_settings.h"
#include "colormanagement/working_space.h"
#include "imaging/image_view.h"

/// What the densitometer shows of a colour.
struct InkReading {
  std::array<int, 4> percent{};  ///< cyan, magenta, yellow, black
  bool isPrintable = true;
  std::array<std::uint8_t, 3> printed{};  ///< how it will look, in the working space

  int sum() const { return percent[0] + percent[1] + percent[2] + percent[3]; }
};

/// Turns colours of the working space into cyan, magenta, yellow and black; 0 is no ink. It never changes,
/// and any number of threads may share it.
class Separation {
 public:
  virtual ~Separation() = default;

  /// Whole rows, on all processors.
  virtual void separate(ImageView<const std::uint8_t> rgb, ImageView<std::uint8_t> inks,
                        SampleLayout layout) const = 0;
  virtual void separate(ImageView<const std::uint16_t> rgb, ImageView<std::uint16_t> inks,
                        SampleLayout layout) const = 0;
  /// The colours of the working space that interleaved inks print. `rgb` stays when the separation can't
  /// tell.
  virtual void showInks(ImageView<const std::uint8_t> /*inks*/, ImageView<std::uint8_t> /*rgb*/) const {}
  virtual bool isPrintable(const std::array<std::uint8_t, 3>& /*color*/) const { return true; }

  InkReading readInks(const std::array<std::uint8_t, 3>& color) const;
};

/// Tells whether CMYK pictures are asked for.
bool isOutputCmyk(const ColorSettings& colors);

/// The separation that makes the output; for an output that isn't CMYK the chosen one, so that inks can
/// always be read. It takes some milliseconds: keep it until the settings change. Throws `WorkFailed` when
/// it is missing or damaged.
std::unique_ptr<const Separation> loadSeparation(const ColorSettings& colors, const WorkingSpace& space);
