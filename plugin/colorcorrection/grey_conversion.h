#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "colorcorrection/correction_layer.h"
#include "imaging/image_view.h"
#include "settings/frame_settings.h"
#include "settings/stores/presets.h"

enum class GreyMode : std::int32_t { weights = 1, sixSectors = 2, twelveSectors = 3 };

/// How colours become grey, stored as it stands.
struct GreyConversionSettings {
  GreyMode mode = GreyMode::sixSectors;
  std::uint8_t active = 0;  ///< only written: grey is more than the mean of the channels
  ReservedBytes<3> reserved5{};
  std::array<double, 3> weights{0.3, 0.59, 0.11};  ///< of red, green and blue; their sum is 1
  Cm6Grid sixSectorValues{};
  ReservedBytes<272> reserved104{};
  Cm12Grid twelveSectorValues{};
  ReservedBytes<3536> reserved520{};

  bool operator==(const GreyConversionSettings&) const = default;
};
static_assert(sizeof(GreyConversionSettings) == 4056 &&
              offsetof(GreyConversionSettings, sixSectorValues) == 32 &&
              offsetof(GreyConversionSettings, twelveSectorValues) == 376);

/// Makes grey of colours. It never changes, and any number of threads may use it.
class GreyConversion {
 public:
  /// The mean of the channels.
  GreyConversion() = default;
  explicit GreyConversion(const GreyConversionSettings& settings);

  /// It answers false for the mean.
  bool isGreyConversionActive() const { return weights_ || correction_; }

  /// Sample is std::uint8_t or std::uint16_t, here and below.
  template <class Sample>
  Sample greyValueOfRgb(Sample red, Sample green, Sample blue) const;

  /// Whole line-planar rows, on all processors. `grey` may lie over their first channel.
  template <class Sample>
  void convertToGrey(SourceView<Sample> rgb, ImageView<Sample> grey) const;

 private:
  /// Changes `rgb` on the way.
  template <class Sample>
  void reduceRow(std::span<Sample> rgb, std::span<Sample> grey) const;

  std::optional<std::array<double, 3>> weights_;
  std::optional<CorrectionLayer> correction_;
};

// The settings of a picture are a record of its own store. That of the application has those that were chosen
// last, which new pictures begin with, and presets.

constexpr RecordType greyConversionType{"GrL2"};

/// Settings that come from a file pass here.
void repairGreyConversionSettings(GreyConversionSettings& settings);
GreyConversionSettings loadGreyConversionSettings(const TaggedRecordFile& store);
/// The picture's own, or else those that it begins with.
GreyConversionSettings loadGreyConversionSettings(const TaggedRecordFile& picture,
                                                  const TaggedRecordFile& appStore);
bool saveGreyConversionSettings(TaggedRecordFile& store, const GreyConversionSettings& settings);

/// Takes over a preset's values; the mode stays. It answers false when the record is none.
bool takeGreyPreset(const RecordBytes& record, GreyConversionSettings& settings);
/// Tells whether its values for the current mode are those of `settings`.
bool matchesGreyPreset(const RecordBytes& record, const GreyConversionSettings& settings);

// What the user does to the settings.

/// The weights lie side by side from 0 to 1; border 0 is that between red and green, 1 that between green and
/// blue. They move in hundredths, and leave each weight five of them.
void moveGreyWeightBorder(std::array<double, 3>& weights, int border, double place);
/// It serves the six sectors; `color` counts red, green, blue, cyan, magenta, yellow. More is darker.
int greyBrightness(const GreyConversionSettings& settings, int color);
void stepGreyBrightness(GreyConversionSettings& settings, int color, int step);
