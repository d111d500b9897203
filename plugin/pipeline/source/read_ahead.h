#pragma once

#include "imaging/row_source.h"

/// The same rows, made on a thread of their own in bands of `bandRows`, at most two bands before they are
/// asked for. What `source` throws arrives with the first row that is missing.
Rows readAhead(Rows source, int bandRows);
