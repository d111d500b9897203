#pragma once

#include <string>

/// Tells the user why the system refused to write a file, by its error code.
std::string describeWriteError(int error);
