/*
 * Parses arbitrary bytes as a settings document and aborts when hot folders or preferences differ
 * after being written and read again.
 */
#include <cstdint>
#include <cstdlib>

#include "document/image_profile.h"
#include "session/preferences_check.h"
#include "settings/documents/hot_folder_document.h"
#include "settings/documents/preferences_document.h"

// The documents of the user's settings. What was read is written as it was.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::string_view text(reinterpret_cast<const char*>(data), size);
  XmlDocument document;
  document.parse(text);
  const auto folders = getHotFolders(document);
  if (getHotFolders(putHotFolders(folders)) != folders) std::abort();

  PreferencesRecord preferences;
  // Input without readable preferences ends the run quietly, whereas failing to read back a record
  // just written aborts.
  if (!getPreferences(document, preferences)) return 0;
  checkPreferences(preferences, {}, {});
  PreferencesRecord again;
  if (!getPreferences(putPreferences(preferences), again) || again != preferences) std::abort();
  return 0;
}
