#pragma once

#include <string_view>

/// Appends the message, with date and time, to "BL_ErrorLog.txt" in the maker's data folder. May be called
/// from any thread.
void writeErrorLog(std::string_view message) noexcept;
