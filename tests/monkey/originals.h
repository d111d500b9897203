#pragma once

#include <ostream>
#include <string>

/// Looks for each picture below `originals` in everything below `home`, under any name. Its caption may have
/// changed, and it may have been turned, but its pixels must be there. `out` gets the places and what is
/// lost.
bool areAllPicturesThere(const std::string& originals, const std::string& home, std::ostream& out);
