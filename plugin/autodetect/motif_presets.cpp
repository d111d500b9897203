/*
 * Turns the type number of a frame into slider values and cast rules, and finds the type again
 * from the tones of a frame. Built-in types are computed here, the user's come from the record
 * store through `loadUserMotifs`, and `getMotifPreset` hides the difference. `setImageType` stores
 * the number and clears the sliders before the automatic runs; `matchingImageType` later tests
 * whether the result still agrees with that number.
 */
#include "autodetect/motif_presets.h"

#include <algorithm>

#include "platform/string_table.h"
#include "tonal/point_pipettes.h"

namespace {

// The order must follow `motif::Type`, because `motifNames` takes the position as the type: a name
// out of place would select another preset.
constexpr std::array builtInNames{
    Text::motifStandard,      Text::motifLandscape,  Text::motifSkinTones,
    Text::motifGoldTones,     Text::motifTechnical,  Text::motifEvening,
    Text::motifSnow,          Text::motifNight,      Text::motifHighlightShadowCast,
    Text::motifHighlightCast, Text::motifShadowCast, Text::motifUserDefined};
/// A frame has one byte for its type. When all numbers have been given, the oldest are given again.
constexpr int mostUserMotifs = 256 - motif::firstOfUser;

/// It gives nothing where the option decides.
std::optional<CastFlags> builtInCastRule(int type) {
  switch (type) {
    case motif::gold:
    case motif::evening:
      return CastFlags{.keepCast = 1};
    case motif::castAtBothEnds:
      return CastFlags{};
    // The flags say what is kept, so the type that removes the cast in the highlights sets the
    // flag for the shadows.
    case motif::highlightCast:
      return CastFlags{.keepShadowCast = 1};
    case motif::shadowCast:
      return CastFlags{.keepHighlightCast = 1};
    default:
      // Not the same as empty flags, which would remove the cast even when the option keeps it.
      return std::nullopt;
  }
}

// Contrast and shadows are compared when matching, brightness and highlights are not, so changing
// those two leaves a built-in type recognisable.
MotifPreset builtInPreset(int type) {
  MotifPreset preset{.isUsed = {1, 0, 0, 1}, .cast = builtInCastRule(type).value_or(CastFlags{})};
  if (type == motif::landscape) preset.values[MotifPreset::contrast] = 15;
  if (type == motif::skin) preset.values[MotifPreset::contrast] = -10;
  if (type == motif::technical) preset.values[MotifPreset::shadows] = 20;
  return preset;
}

bool allBlocksHave(const FrameSettings& frame, std::int16_t ChannelCurveBlock::*field, int value) {
  return std::ranges::all_of(editedChannels(frame),
                             [&](int channel) { return frame.toneBlocks[channel].*field == value; });
}

bool isCommonLevel(const FrameSettings& frame, std::int16_t ChannelCurveBlock::*field) {
  return allBlocksHave(frame, field, frame.toneBlocks[editedChannels(frame).front()].*field);
}

bool typeStillHolds(const FrameSettings& frame, const UserMotifs& userMotifs, bool keepsCastByOption,
                    bool hasAutoContrast) {
  const int type = frame.originalType;
  auto preset = getMotifPreset(type, userMotifs);
  if (!preset) return false;
  // The automatic may have chosen a contrast of its own where the preset has 0, so that value
  // proves nothing. Landscape's 15 is still compared.
  if (hasAutoContrast && preset->values[MotifPreset::contrast] == 0)
    preset->isUsed[MotifPreset::contrast] = 0;
  const CastFlags cast = getMotifAutoFlags(type, userMotifs, keepsCastByOption);
  // Standard holds whatever the sliders are. Where a cast is kept the channels must still share
  // one level, so a point set for a single channel ends the type.
  return (type == motif::standard || motifPresetMatches(*preset, frame)) &&
         (type != motif::snow || allBlocksHave(frame, &ChannelCurveBlock::shadow, 0)) &&
         (type != motif::night || allBlocksHave(frame, &ChannelCurveBlock::highlight, 255)) &&
         (!cast.keepsInShadows() || isCommonLevel(frame, &ChannelCurveBlock::shadow)) &&
         (!cast.keepsInHighlights() || isCommonLevel(frame, &ChannelCurveBlock::highlight));
}

}  // namespace

MotifPreset withinLimits(MotifPreset preset) {
  for (std::size_t i = 0; i < preset.values.size(); ++i)
    preset.values[i] =
        toShort(std::clamp<int>(preset.values[i], -motifSliderLimits[i], motifSliderLimits[i]));
  return preset;
}

UserMotifs loadUserMotifs(const TaggedRecordFile& appStore) {
  UserMotifs motifs;
  // Current presets come before former ones, so that the search by type finds the current one when
  // two share a number.
  for (const RecordType recordType : {motifPresetType, formerMotifType}) {
    for (const std::int32_t id : appStore.recordIds(recordType)) {
      MotifPreset preset;
      if (id < firstUserRecordId || !appStore.readRecord(recordType, id, preset)) continue;
      // There are 256 - 12 = 244 numbers: the first user record gets 12, the one 243 further 255,
      // and the next 12 again.
      const int type = motif::firstOfUser + (id - firstUserRecordId) % mostUserMotifs;
      motifs.push_back({type, appStore.getRecordName(recordType, id), withinLimits(preset),
                        recordType == formerMotifType});
    }
  }
  return motifs;
}

std::optional<MotifPreset> getMotifPreset(int type, const UserMotifs& userMotifs) {
  if (type >= motif::standard && type < motif::custom) return builtInPreset(type);
  const auto found = std::ranges::find(userMotifs, type, &UserMotif::type);
  return found == userMotifs.end() ? std::nullopt : std::optional(found->preset);
}

std::vector<std::pair<int, std::string>> motifNames(const UserMotifs& userMotifs) {
  std::vector<std::pair<int, std::string>> names;
  for (const Text text : builtInNames) names.emplace_back(int(names.size()), stringText(text));
  for (const UserMotif& user : userMotifs)
    if (!user.isFormer) names.emplace_back(user.type, user.name);
  return names;
}

CastFlags getMotifAutoFlags(int type, const UserMotifs& userMotifs, bool keepsCastByOption) {
  if (type >= motif::firstOfUser) {
    // The user's flags count even when they are all 0. If the preset can't be found, the option
    // decides.
    if (const auto preset = getMotifPreset(type, userMotifs)) return preset->cast;
  }
  return builtInCastRule(type).value_or(CastFlags{.keepCast = keepsCastByOption});
}

bool motifPresetMatches(const MotifPreset& preset, const FrameSettings& frame) {
  for (std::size_t i = 0; i < motifSliders.size(); ++i) {
    // A preset that uses no slider matches any frame.
    if (preset.isUsed[i] && !allBlocksHave(frame, motifSliders[i], preset.values[i])) return false;
  }
  return true;
}

void setImageType(FrameSettings& frame, int type) {
  // The field is one byte, which is why `loadUserMotifs` wraps its numbers at 255.
  frame.originalType = std::uint8_t(type);
  for (const int channel : editedChannels(frame)) {
    for (const auto slider : motifSliders) frame.toneBlocks[channel].*slider = 0;
  }
}

int matchingImageType(const FrameSettings& frame, const UserMotifs& userMotifs, bool keepsCastByOption,
                      bool hasAutoContrast) {
  if (typeStillHolds(frame, userMotifs, keepsCastByOption, hasAutoContrast)) return frame.originalType;
  // Several built-in presets have the same values, gold and standard for instance, so the frame's
  // own type is asked first and the list order settles the rest.
  for (const auto& [type, name] : motifNames(userMotifs)) {
    const auto preset = getMotifPreset(type, userMotifs);
    if (preset && motifPresetMatches(*preset, frame)) return type;
  }
  return motif::standard;
}
