#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// Texts are UTF-8. Nothing here follows the locale.

/// Text from a foreign or old record: UTF-8 as it is, anything else read as Windows-1252.
std::string textFromBytes(std::string_view bytes);

/// Text from a library that has wide characters.
std::string textFromWide(std::wstring_view wide);

/// The start of `text` that fits `size` bytes, cut between two characters.
std::string_view fittingText(std::string_view text, std::size_t size);

/// Changes a to z only.
std::string upperCaseText(std::string_view text);
/// Compares with a to z and A to Z as the same; every other character must be equal.
bool equalsIgnoringCase(std::string_view a, std::string_view b);

/// `value` with a point and `decimals` (0 to 9) digits behind it, halves rounded away from zero.
std::string formatFixedPoint(double value, int decimals);
/// The number at the start of what a person typed, with a comma or a point; 0 when there is none.
double parseNumberText(std::string_view text);

/// Lower-case digits without leading zeros.
std::string hexadecimal(std::uint64_t value);
/// Two upper-case hexadecimal digits.
std::array<char, 2> byteToHex(std::uint8_t value);
