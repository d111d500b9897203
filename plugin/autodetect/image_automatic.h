#pragma once

#include <array>
#include <optional>

#include "autodetect/automatic_settings.h"
#include "autodetect/motif_presets.h"
#include "imaging/preview_pictures.h"
#include "imaging/statistics/bitmap_statistics.h"
#include "settings/picture_facts.h"

/// What differs from one run of the automatic to the next.
struct AutomaticCall {
  bool invertsCastOption = false;  ///< the user holds Shift
  /// Every channel gets its own points, whatever type and options say.
  bool fullCastRemoval = false;
  /// Takes the place of the frame's type, for a preset that isn't stored yet.
  std::optional<MotifPreset> preset{};

  bool operator==(const AutomaticCall&) const = default;
};

struct AutomaticConditions {
  AutomaticSettings settings{};
  PictureFacts picture{};
  UserMotifs userMotifs{};
  GreyValue16 greyValue{};  ///< what a grey frame is measured through
  AutomaticCall call{};
};

/// Sets levels, mid-tones and contrast of the frame by what the uncorrected preview shows in it. It answers
/// false, and the frame stays as it is, when there is no pixel. Negatives and the large preview are prepared
/// by `applyImageAutomatic` of the pipeline.
bool runImageAutomatic(FrameSettings& frame, const PreviewPictures& pictures,
                       const AutomaticConditions& conditions);

/// Takes back what the automatic and the pipettes do. `target` and `range` are the lowest and the highest
/// level of an untouched frame.
void resetHighlightShadow(FrameSettings& frame, const std::array<std::int16_t, 2>& target,
                          const std::array<std::int16_t, 2>& range);

bool hasAutoContrast(const AutomaticSettings& settings, const PictureFacts& picture);
