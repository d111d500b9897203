#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "pipeline/source/read_area.h"
#include "pipeline/steps/progress_picture.h"
#include "platform/progress.h"

/// The one road of every finished picture: for the host, a file, a job, a print, a dialog's detail. The rows
/// keep what they need of the order; `progress` must outlive them. Both this and reading the rows throw
/// `WorkFailed` or `WorkCancelled`. Any number of runs may go on at once.
///
/// A negative with automatic expansion is first measured on its own frame, unless a preview has done so.
/// Steps that need the whole picture, such as a turn, do their work in this call and report it. How far the
/// rows have come is for their reader to report.
Rows prepareImageRun(const RunOrder& order, Progress& progress, const ProgressPicture& picture = {});

// Its parts, for whoever keeps the rows between them: up to the frame's tones, the corrections of the whole
// picture, and the rest. They take a negative as it has been measured, so they suit a part of a frame.
Rows readTonedRows(const RunOrder& order, Progress& progress);
/// The same with another quality of scaling than the settings ask for.
Rows readTonedRows(const RunOrder& order, AreaQuality quality, Progress& progress);
Rows correctTonedRows(Rows rows, const RunOrder& order, Progress& progress);
Rows finishImageRun(Rows rows, const RunOrder& order, Progress& progress,
                    const ProgressPicture& picture = {});

/// What the rows of a run will be.
struct Delivery {
  RowFormat format;
  CblIcmProfile profile;  ///< that describes them; invalid when there is none
  double gamma = 2.2;     ///< of their samples, before any output profile
};

/// Reads no pixel. Throws `WorkFailed` for an empty frame and for an output that can't be made.
Delivery describeDelivery(const RunOrder& order);

/// The bytes of the profile, for a file or the host; none when the user wants none embedded.
std::vector<std::byte> profileToEmbed(const RunOrder& order);
