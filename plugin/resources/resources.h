#pragma once

#include <string>

/// A compiled-in file, by its path in this folder, such as "art/open.svg"; empty when there is none.
std::string readResource(const std::string& path);
