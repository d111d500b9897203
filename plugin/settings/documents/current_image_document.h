#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "settings/documents/xml_document.h"

/// The colour matching that was chosen for the picture worked on last.
struct CurrentImageRecord {
  std::string imagePath;
  std::int32_t inputProfileKind = 0;  ///< 0 = not chosen
  std::string inputProfilePath;
  std::string internalProfilePath;

  bool operator==(const CurrentImageRecord&) const = default;
};

XmlDocument putCurrentImage(CurrentImageRecord record);
std::optional<CurrentImageRecord> getCurrentImage(const XmlDocument& document);
