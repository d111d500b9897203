#pragma once

#include <string>
#include <string_view>

#include "imaging/row_source.h"

/// The program that draws the picture, up to the place where its data follow. Each row of the data has the
/// picture's planes and then a grey one.
std::string compositeProcedures(const RowFormat& format);
/// The same for one plate of the picture, whose rows are grey.
std::string plateProcedures(const RowFormat& format);

/// Follows the data of both.
constexpr std::string_view epsTrailer = "\n%%EndBinary\ngrestore end\ngrestore\n";
