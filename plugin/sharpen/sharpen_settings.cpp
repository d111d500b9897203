#include "sharpen/sharpen_settings.h"

namespace {

SharpenSettings::Kind kindOf(EblFilterMode mode) {
  switch (mode) {
    case EblFilterMode::unsharpMask:
    case EblFilterMode::descreenAndUnsharpMask:
    case EblFilterMode::autoSharpenLess:
    case EblFilterMode::autoSharpen:
    case EblFilterMode::autoSharpenMore:
    case EblFilterMode::autoSharpenLess2:
    case EblFilterMode::autoSharpenLess3:
    case EblFilterMode::autoSharpenMore2:
    case EblFilterMode::autoSharpenMore3:
      return SharpenSettings::Kind::unsharpMask;
    case EblFilterMode::tolx:
    case EblFilterMode::tolxAndUnsharpMask:
      return SharpenSettings::Kind::grainRemoval;
    default:
      return SharpenSettings::Kind::none;
  }
}

}  // namespace

SharpenSettings::SharpenSettings(const FrameSettings& frame, bool negativeFilm)
    : kind(kindOf(frame.filterMode)),
      radius(kind == Kind::grainRemoval ? 3 : frame.usmRadiusClass + 1),
      threshold(frame.usmThreshold),
      strength(frame.usmStrength),
      lightEdge(frame.usmLightEdge),
      darkEdge(frame.usmDarkEdge),
      oversharpen(frame.usmOversharpen),
      sharpenUpTo(frame.usmSharpenUpTo),
      softShadows(frame.usmSoftShadows != 0),
      negative(negativeFilm),
      grainThreshold(frame.sharpenParamB),
      grainStrength(frame.sharpenParamA) {}
