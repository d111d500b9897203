#pragma once

#include <array>
#include <cstdint>

#include "batch/job_entry.h"

/// The groups of settings that one entry can hand to others, in the order of the stored choice.
enum class SettingGroup {
  imageMode,
  filter,
  scale,
  outputWidth,
  outputHeight,
  resolution,
  outputConversion,
  selectiveColor,
  curves,
  imageAutomatic,
  imageType,
  orientation,
  inputConversion,
  lampBrightness,
  focus,
  dustRemoval,
  multiSampling,
  pictureSettings,
  allGeometry,
  filmCurve,
  filmExpansion,
  findFrames,
};

/// Which groups are copied. It is stored as it stands.
struct CopySettingsChoice {
  std::int16_t version = 5;
  std::array<std::uint8_t, 22> groups{};

  bool has(SettingGroup group) const { return groups[std::size_t(group)] != 0; }
  /// Groups that contradict this one, or that belong to it, follow.
  void choose(SettingGroup group, bool isChosen);
};
static_assert(sizeof(CopySettingsChoice) == 24);

/// The camera's picture settings are never chosen at first.
CopySettingsChoice loadCopySettingsChoice(const TaggedRecordFile& appStore);
bool saveCopySettingsChoice(TaggedRecordFile& appStore, const CopySettingsChoice& choice);

/// A group takes along the masks and curves that it names. Clone strokes, red eyes and the caption belong to
/// one picture, and stay. Turns and mirroring count from each picture's own upright position, which cameras
/// note. `source` has records.
void copySettings(const JobEntry& source, JobEntry& target, const CopySettingsChoice& choice,
                  const PreviewOrientation& uprightSource = {}, const PreviewOrientation& uprightTarget = {});
/// Brings mode, scale and resolution to what the entry's own picture can give.
void revalidateOutputSize(FrameSettings& frame, const DeviceDescription& device);
