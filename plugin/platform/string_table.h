#pragma once

#include <string>

/// The text of the program's string table with this id; empty when there is none.
std::string stringText(int id);
