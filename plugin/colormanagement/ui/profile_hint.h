#pragma once

#include <string>

#include "colormanagement/color_settings.h"

/// The name that a profile gives itself, or else that of its file.
std::string describeProfileFile(const std::string& path);

/// Names the profile or separation that colour frames are converted to; empty when there is no such step.
std::string buildProfileHint(const ColorSettings& colors);
