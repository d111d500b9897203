/*
 * Reads arbitrary bytes as RTF and aborts when writing the result and reading it back changes its
 * plain text.
 */
#include <cstdlib>

#include "print/page/rich_text.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const RichText text = readRtf({reinterpret_cast<const char*>(data), size});
  expandPlaceholders(text, [](std::string_view token) { return std::string(token.substr(1)); });
  if (plainTextOf(readRtf(writeRtf(text))) != plainTextOf(text)) std::abort();
  return 0;
}
