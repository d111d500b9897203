#include "colormanagement/transforms/color_transform_set.h"

#include "colormanagement/separation/separation_list.h"
#include "platform/data_error.h"
#include "platform/error_log.h"

namespace {

bool isGrey(const FrameSettings* frame) {
  return frame != nullptr && frame->colorMode == FrameColorMode::oneChannel;
}

SourceProfileKind kindOf(const CblIcmProfile& fromSource) {
  return fromSource.isValid() ? SourceProfileKind::imageSource : SourceProfileKind::none;
}

SourceProfileKind kindOfUnprocessed(const ColorSettings& settings, const ImageSourceProfiles& source) {
  if (source.unprocessed) return kindOf(*source.unprocessed);
  switch (settings.inputMatching) {
    case InputMatching::none:
      return SourceProfileKind::input;
    case InputMatching::profile:
    case InputMatching::calibration:
      return settings.inputProfileFor(source.isFilm).empty() ? SourceProfileKind::working
                                                             : SourceProfileKind::input;
    case InputMatching::embeddedProfile:
      return source.embedded.isValid() ? SourceProfileKind::embedded : SourceProfileKind::working;
  }
  return SourceProfileKind::none;
}

SourceProfileKind kindOfRgb(const ColorSettings& settings, const ImageSourceProfiles& source) {
  if (source.isNegative)
    return settings.workingProfile.empty() ? SourceProfileKind::none : SourceProfileKind::working;
  if (source.processed) return kindOf(*source.processed);
  const bool keepsInput =
      settings.inputMatching == InputMatching::none && !settings.inputProfileFor(source.isFilm).empty();
  return keepsInput ? SourceProfileKind::input : SourceProfileKind::working;
}

/// The result is empty for a profile that the settings don't name.
std::string pathOfKind(const ColorSettings& settings, SourceProfileKind kind, bool grey, bool isFilm) {
  switch (kind) {
    case SourceProfileKind::input:
      return settings.inputProfileFor(isFilm);
    case SourceProfileKind::working:
      return grey ? settings.greyProfile : settings.workingProfile;
    case SourceProfileKind::output:
      return settings.outputProfile;
    case SourceProfileKind::separation:
      return separationProfilePath(settings.separation);
    default:
      return {};
  }
}

}  // namespace

SettingsTransform::SettingsTransform(const std::string& source, const std::string& destination,
                                     RenderingIntent intent) {
  if (source.empty() || destination.empty()) {
    problem_ = "no internal colour profile is chosen";
    return;
  }
  try {
    transform_.emplace(CblIcmProfile(source), CblIcmProfile(destination), intent);
  } catch (const DataError& error) {
    problem_ = error.what();
    writeErrorLog(problem_);
  }
}

const std::optional<ColorTransform>& SettingsTransform::wanted() const {
  if (!problem_.empty()) throw DataError(problem_);
  return transform_;
}

SourceProfileKind selectSourceProfileKind(const ColorSettings& settings, const FrameSettings* frame,
                                          const ImageSourceProfiles& source) {
  if (isGrey(frame))
    return settings.greyProfile.empty() ? SourceProfileKind::none : SourceProfileKind::working;
  if (frame && isUnprocessed(*frame)) return kindOfUnprocessed(settings, source);
  switch (settings.outputColor) {
    case OutputColor::rgb:
      return kindOfRgb(settings, source);
    case OutputColor::profile:
      return SourceProfileKind::output;
    case OutputColor::cmyk:
      return SourceProfileKind::separation;
    default:
      return SourceProfileKind::none;
  }
}

CblIcmProfile deliveredProfile(const ColorSettings& settings, const FrameSettings* frame,
                               const ImageSourceProfiles& source) {
  const SourceProfileKind kind = selectSourceProfileKind(settings, frame, source);
  switch (kind) {
    case SourceProfileKind::embedded:
      return source.embedded;
    case SourceProfileKind::imageSource:
      return frame && isUnprocessed(*frame) ? *source.unprocessed : *source.processed;
    case SourceProfileKind::output:
      if (!SettingsTransform(settings.workingProfile, settings.outputProfile, settings.intent).available())
        return {};
      [[fallthrough]];
    default:
      return CblIcmProfile(pathOfKind(settings, kind, isGrey(frame), source.isFilm));
  }
}
