#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/geometry.h"
#include "settings/documents/print_document.h"
#include "settings/documents/xml_document.h"

struct TemplateElement {
  DoubleRect box;
  double angle = 0;
  std::int16_t type = 0;
  std::string fontStyle;
  std::array<PrintBorder, 5> borders;

  bool operator==(const TemplateElement&) const = default;
};

/// A page arrangement that the print dialog offers.
struct TemplateRecord {
  std::string name;
  std::int32_t nameId = 0;  ///< text of the string table that stands for the name
  std::int16_t type = 0;
  std::int32_t paperWidth = -1, paperHeight = -1;
  std::vector<TemplateElement> elements;

  bool operator==(const TemplateRecord&) const = default;
};

/// A file with more couldn't be read again.
constexpr std::size_t mostTemplateElements = mostXmlChildren - 7;

XmlDocument putTemplate(TemplateRecord record);
/// It gives nothing when the document doesn't hold a template that can be used.
std::optional<TemplateRecord> getTemplate(const XmlDocument& document);
