#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"

// From the working space to the colours that are delivered. All throw `WorkFailed` when the settings ask
// for an output that can't be made.

PixelColor outputColorOf(const RunOrder& order);
/// Describes the delivered samples; invalid when nothing does.
CblIcmProfile outputProfileOf(const RunOrder& order);

/// Hands on what isn't a processed colour frame.
Rows convertToOutputSpace(Rows rows, const RunOrder& order);
