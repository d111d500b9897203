#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "settings/frame_settings.h"
#include "settings/stores/record_store.h"

// The image type, or motif, of a frame tells the automatic what to do beyond the levels.

/// The values of `FrameSettings::originalType`.
namespace motif {
enum Type : int {
  standard,
  landscape,
  skin,
  gold,
  technical,
  evening,
  snow,
  night,
  castAtBothEnds,
  highlightCast,
  shadowCast,
  custom,  ///< stands for the dialog, and has no preset
  firstOfUser,
};
}  // namespace motif

/// Where the channels keep one common level, and the picture with that its colour cast.
struct CastFlags {
  std::uint8_t keepCast = 0, keepHighlightCast = 0, keepShadowCast = 0;

  bool keepsInHighlights() const { return keepCast || keepHighlightCast; }
  bool keepsInShadows() const { return keepCast || keepShadowCast; }
  bool operator==(const CastFlags&) const = default;
};

/// Stored as it stands.
struct MotifPreset {
  enum Slider { contrast, brightness, highlights, shadows };

  std::array<std::int16_t, 4> values{};
  std::array<std::uint8_t, 4> isUsed{};
  CastFlags cast{};
  std::uint8_t reserved15 = 0;

  bool operator==(const MotifPreset&) const = default;
};
static_assert(sizeof(MotifPreset) == 16);

/// What `MotifPreset::values` stand for, and how far each goes either way.
inline constexpr std::array<std::int16_t ChannelCurveBlock::*, 4> motifSliders{
    &ChannelCurveBlock::contrast, &ChannelCurveBlock::brightness, &ChannelCurveBlock::highlights,
    &ChannelCurveBlock::shadows};
inline constexpr std::array<int, 4> motifSliderLimits{50, 100, 50, 50};
/// A preset from a file may hold anything.
MotifPreset withinLimits(MotifPreset preset);

/// The former ones are those that the user has deleted or replaced. Frames that name them keep them.
constexpr RecordType motifPresetType{"ITOM"}, formerMotifType{"OldM"};

struct UserMotif {
  int type;  ///< from `motif::firstOfUser` on
  std::string name;
  MotifPreset preset;
  bool isFormer = false;
};
using UserMotifs = std::vector<UserMotif>;
UserMotifs loadUserMotifs(const TaggedRecordFile& appStore);

std::optional<MotifPreset> getMotifPreset(int type, const UserMotifs& userMotifs);
/// The types that a frame can be given, with their names.
std::vector<std::pair<int, std::string>> motifNames(const UserMotifs& userMotifs);

/// `keepsCastByOption` holds for the types without a rule of their own.
CastFlags getMotifAutoFlags(int type, const UserMotifs& userMotifs, bool keepsCastByOption);

/// Tells whether the tone blocks in use have the values that the preset uses.
bool motifPresetMatches(const MotifPreset& preset, const FrameSettings& frame);

/// Gives the frame a type and takes the sliders of the former one back; the automatic does the rest.
void setImageType(FrameSettings& frame, int type);

/// The frame's type while its tones still agree with it; otherwise the first whose preset they match.
int matchingImageType(const FrameSettings& frame, const UserMotifs& userMotifs, bool keepsCastByOption,
                      bool hasAutoContrast);
