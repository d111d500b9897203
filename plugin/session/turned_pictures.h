#pragma once

#include <string>

#include "imaging/geometry/orientation.h"
#include "platform/outcome.h"

/// Turns a JPEG file by its Orientation tag alone. So it stays the same
/// picture: its frames, corrections and captions still fit, also those on other computers.
Outcome turnJpegPicture(const std::string& path, const PreviewOrientation& shown);
