#include "platform/error_log.h"

#include <ctime>
#include <fstream>

#include "platform/files/folders.h"
#include "platform/files/paths.h"

void writeErrorLog(std::string_view message) noexcept try {
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  char date[26];  // ends with a line feed
  asctime_r(localtime_r(&now, &local), date);
  std::string entry = std::string("\nFailure date and time: ") + date + "\n";
  entry.append(message) += '\n';
  // One write for the whole entry keeps those of several threads apart.
  std::ofstream file(joinPath(getMakerDataFolder(), "BL_ErrorLog.txt"), std::ios::app);
  file << entry;
} catch (...) {
  // Whoever reports a failure must not meet another one here.
}
