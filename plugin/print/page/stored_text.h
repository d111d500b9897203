#pragma once

#include "platform/byte_reader.h"
#include "print/page/page.h"
#include "settings/documents/print_document.h"

// Texts and fonts as documents and records hold them. Numbers outside their ranges give way to the defaults.

constexpr double smallestFontPoints = 1, largestFontPoints = 1638;

TextFont textFontOf(const PrintFont& stored);
PrintFont storedFontOf(const TextFont& font);
PageText pageTextOf(const PrintText& stored);
PrintText storedTextOf(const PageText& text);

/// The font block of records has 276 bytes. Reading throws `DataError` when they aren't there.
PrintFont readFontBlock(ByteReader& reader);
void writeFontBlock(ByteWriter& writer, const PrintFont& font);
