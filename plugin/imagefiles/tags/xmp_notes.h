#pragma once

#include "platform/files/stream.h"

/// Tells whether the XMP data of a file say more than a camera or scanner writes there, such as a rating,
/// keywords or the edits of another program. Throws `DataError`.
bool hasXmpNotes(CblFileStream& stream);
