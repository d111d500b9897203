#pragma once

#include <string>
#include <string_view>

// The files that hold the user's settings: the application store, the store of one picture (none for an empty
// name), and their documents. No store may be open. False when one of them is there and could not be treated.

bool deletePreferenceFiles(std::string_view sourceName);
bool copyPreferenceFiles(std::string_view sourceName, const std::string& folder);
