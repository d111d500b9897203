/*
 * Looks up settings by scanning the configuration files line by line. Both public functions share
 * one scan and differ only in how they match section names; values keep the order in which they
 * are found, so the first one wins where a single value is wanted.
 */
#include "platform/configuration.h"

#include <QStandardPaths>
#include <fstream>
#include <functional>

namespace {

std::string trimmed(std::string_view text) {
  constexpr std::string_view blanks = " \t\r";
  const std::size_t first = text.find_first_not_of(blanks);
  if (first == std::string_view::npos) return {};
  return std::string(text.substr(first, text.find_last_not_of(blanks) + 1 - first));
}

std::vector<std::string> valuesInSections(std::string_view key,
                                          const std::function<bool(const std::string& section)>& isWanted) {
  std::vector<std::string> values;
  for (const QString& folder : QStandardPaths::standardLocations(QStandardPaths::GenericConfigLocation)) {
    std::ifstream file(folder.toStdString() + "/Tervane Roreriz/Brightlane.ini");
    // Starts anew for each file, so keys above its first section header are ignored.
    bool inWantedSection = false;
    for (std::string line; std::getline(file, line);) {
      line = trimmed(line);
      // Only the first equals sign divides the line: "path = a=b" yields "a=b". Without one, the
      // line is skipped.
      const std::size_t equals = line.find('=');
      if (line.starts_with('[') && line.ends_with(']')) {
        inWantedSection = isWanted(line.substr(1, line.size() - 2));
      } else if (inWantedSection && equals != std::string::npos && trimmed(line.substr(0, equals)) == key) {
        values.push_back(trimmed(line.substr(equals + 1)));
      }
    }
  }
  return values;
}

}  // namespace

std::string configurationValue(std::string_view section, std::string_view key) {
  const auto values = valuesInSections(key, [&](const std::string& name) { return name == section; });
  return values.empty() ? "" : values.front();
}

std::vector<std::string> configurationValues(std::string_view sectionStart, std::string_view key) {
  return valuesInSections(key, [&](const std::string& name) { return name.starts_with(sectionStart); });
}
