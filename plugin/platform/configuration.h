#pragma once

#include <string>
#include <string_view>
#include <vector>

// What the person who installs the program may set, such as
//
//   [Documentation]
//   path = /usr/share/doc/brightlane
//
// in "Tervane Roreriz/Brightlane.ini" below the user's configuration folder or the system's (/etc/xdg).
// The user's file comes first. The files are read at every call.

/// The result is empty when it isn't set.
std::string configurationValue(std::string_view section, std::string_view key);

/// The values of `key` in all sections whose names begin with `sectionStart`, in the order of the files.
std::vector<std::string> configurationValues(std::string_view sectionStart, std::string_view key);
