#pragma once

#include <string>

#include "imaging/geometry/orientation.h"
#include "platform/outcome.h"

/// Turns a JPEG file without loss, see `transformJpegFileLossless`. Where the program has a store of the
/// picture, only its tag changes, so that frames and corrections still fit.
Outcome turnJpegPicture(const std::string& path, const PreviewOrientation& shown);
/// For a picture with frames and corrections that no store knows of.
Outcome turnJpegPictureByTag(const std::string& path, const PreviewOrientation& shown);
