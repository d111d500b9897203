#pragma once

#include <array>
#include <optional>
#include <vector>

#include "retouch/infrared/clear_film.h"

/// Mends pixels that dust covers only in part. In flat surroundings they take the mean of these; otherwise
/// they get back the light that the dust took, which keeps the detail under it. Where that would be too much,
/// they are left to the filling.
class AttenuationCorrection {
 public:
  /// `scan` must outlive this object.
  AttenuationCorrection(const DefectEngineTuning& tuning, const InfraredScan& scan);

  template <class Sample>
  void correctInfraredAttenuation(ImageView<Sample> visible, SourceView<Sample> infrared,
                                  const ClearFilmLevels& levels, DefectMap& map,
                                  const Progress& progress) const;

 private:
  using Color = std::array<int, 3>;
  struct Repair {
    DefectCode code;
    bool isMean;
    Color color;
  };

  template <class Sample>
  std::optional<Color> meanOfFlatSurroundings(ImageView<const Sample> visible,
                                              ImageView<const std::uint8_t> depths, Point pixel) const;
  template <class Sample>
  Repair brighten(ImageView<const Sample> visible, int y, const CoveredPixel& pixel, int infrared) const;
  /// What lies deeper under the dust than a neighbour that is filled is filled as well.
  template <class Sample>
  static void growCoveredDefects(std::span<const CoveredPixel> pixels, std::span<const Sample> infrared,
                                 std::span<Repair> repairs);

  DefectEngineTuning tuning_;
  const InfraredScan& scan_;
  std::array<double, 256> depthWeights_{};
  std::vector<double> distanceWeights_;
  EngineToneTable toEven_, fromEven_;  ///< flatness is judged as the eye would
};
