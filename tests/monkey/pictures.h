#pragma once

#include <string>
#include <vector>

/// Where the monkey's pictures lie, and where it saves. Below its home.
std::string pictureFolder();

/// Writes one small picture of each kind and gives their names.
std::vector<std::string> writePictures();
