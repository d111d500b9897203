#pragma once

#include "settings/frame_settings.h"

// An automatic may replace what it has found itself, never what the user has set. So the frame notes a hash
// of what was found. Whoever changes the value needn't know of it: the hash no longer fits, and the value is
// the user's.

enum class FrameValue {
  tones,
  place,
  film  ///< what was measured on a negative where the frame lies
};

/// The value is the program's, or nobody's yet. Tones that are noted so may always be found anew.
void noteFound(FrameSettings& frame, FrameValue value);
bool isFound(const FrameSettings& frame, FrameValue value);

/// The tones were found on a negative or on a positive. They stay when the user trims the frame, since he
/// goes on seeing them.
void noteTonesFoundFor(FrameSettings& frame, bool isNegative);
/// Tells whether they still suit it.
bool areTonesFoundFor(const FrameSettings& frame, bool isNegative);
/// Also when the user has changed them since, or taken them back.
bool wereTonesFoundFor(const FrameSettings& frame, bool isNegative);

/// Tells whether only rounding tells them apart. The hash of a place counts every digit.
bool isSamePlace(const DoubleRect& a, const DoubleRect& b);
