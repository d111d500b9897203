#pragma once

#include <string>

/// Where most of the monkey's pictures lie, and where it saves. Below its home.
std::string pictureFolder();

/// Lays out, as they will lie in the monkey's home, one small picture of each kind and copies of the user's
/// pictures in `real`: in the folder of pictures, on a memory card and where a hot folder takes them.
void writeOriginals(const std::string& originals, const std::string& real);

/// Copies them into the home, with a hot folder that keeps its originals.
void settleIn(const std::string& originals);
