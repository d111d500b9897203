#include "batch/job_bytes.h"

/// The same bytes are tried as a job file, as the clipboard, and as the records of an entry.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const UserSettings settings;
  const auto bytes = std::as_bytes(std::span(data, size));
  const auto tryToRead = [](auto read) {
    try {
      read();
    } catch (const DataError&) {
    }
  };
  tryToRead([&] { writeJobFile(readJobFile(bytes, settings)); });
  tryToRead([&] { readClipboardEntries(bytes, {}); });
  tryToRead([&] { return RecordsFile(bytes); });
  return 0;
}
