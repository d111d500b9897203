#pragma once

#include "imaging/row_source.h"
#include "pipeline/run_order.h"
#include "platform/progress.h"

/// The one road of every finished picture: for the host, a file, a job, a print, a dialog's detail. The rows
/// keep what they need of the order; `progress` must outlive them. Both this and reading the rows throw
/// `WorkFailed` or `WorkCancelled`. Any number of runs may go on at once.
Rows prepareImageRun(const RunOrder& order, Progress& progress);
