#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "settings/frame_settings.h"

/// What the palette needs of other modules, apart from their commands. A topic of `host/wiring` fills in its
/// share after the palette stands; what is left empty isn't offered.
struct PaletteLinks {
  /// The list "Bildtyp".
  struct ImageTypes {
    /// Each with its `FrameSettings::originalType`.
    std::function<std::vector<std::pair<int, std::string>>()> names;
    /// The frame's own type while its tones still fit that, else the first that they fit. Asked after every
    /// change.
    std::function<int(const FrameSettings& frame)> matching;
    /// Gives the current frame this type and runs the automatic; for the user's own, after their dialog.
    std::function<void(int type)> choose;
  } imageTypes;

  /// The list "Pos/Neg". Without it a negative is a frame with `invert`.
  struct Negatives {
    std::function<bool()> isNegative;
    std::function<void(bool negative)> choose;
  } negatives;

  /// While an entry of a job is edited, "Scan" reads "Speichern" and "Beenden" reads "Abbrechen", and neither
  /// picture nor mode can be changed. Call `CommandRegistry::refresh` when it begins and ends.
  struct JobEditing {
    std::function<bool()> isActive;
    /// It tells whether another entry of the job has this name.
    std::function<bool(const std::string& name)> isNameTaken;
  } jobEditing;

  bool isEditingJob() const { return jobEditing.isActive && jobEditing.isActive(); }
};
