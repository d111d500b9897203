#pragma once

#include <string>

/// The picture that the program opens when it knows no other. It is drawn into the user's data folder when it
/// isn't there; empty when that fails.
std::string firstPicturePath();

/// Draws it into a JPEG file, 3 by 2, in sRGB at 300 pixels per inch.
bool writeFirstPicture(const std::string& path, int width);
