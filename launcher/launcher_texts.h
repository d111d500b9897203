#pragma once

#include <string>

#include "resources/launcher_texts.h"

/// `LauncherText` is generated from the names in resources/launcher_strings.txt.
std::string launcherText(LauncherText text);
