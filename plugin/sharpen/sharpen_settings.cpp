#include "sharpen/sharpen_settings.h"

#include "sharpen/filter_settings.h"

namespace {

SharpenSettings::Kind kindOf(EblFilterMode mode) {
  using enum EblFilterMode;
  if (mode == tolx || mode == tolxAndUnsharpMask) return SharpenSettings::Kind::grainRemoval;
  if (mode == unsharpMask || mode == descreenAndUnsharpMask || isAutoSharpening(mode))
    return SharpenSettings::Kind::unsharpMask;
  return SharpenSettings::Kind::none;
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
