#pragma once

#include <string>

/// The launcher's own text with this id.
std::string launcherText(int id);
