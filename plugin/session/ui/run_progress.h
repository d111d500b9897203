#pragma once

#include <string>

#include "pipeline/image_run.h"

/// Shows the growing picture of a run in the progress window.
ProgressPicture pictureInProgressWindow();

/// What stands before the messages of a run: "CMYK: Bild schreiben...".
std::string colorModeName(const RowFormat& format);
