#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"

/// The colours that the corrections work in: those of the working space, or the picture's own without one, or
/// those of a scanner that the user doesn't want to be converted. A grey frame has the neutral ones. The
/// profile is invalid when nothing says what they are.
CblIcmProfile correctedProfileOf(const RunOrder& order);

// From the working space to the colours that are delivered. All throw `WorkFailed` when the settings ask
// for an output that can't be made.

PixelColor outputColorOf(const RunOrder& order);
/// Describes the delivered samples; invalid when nothing does.
CblIcmProfile outputProfileOf(const RunOrder& order);

/// Hands on what isn't a processed colour frame.
Rows convertToOutputSpace(Rows rows, const RunOrder& order);
