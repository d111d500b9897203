/*
 * Converts a print template to and from an XML tree, with one set of field lists for both
 * directions. putTemplate() and getTemplate() open the "Template_Data" group and pass the record
 * to listTemplate(), which hands each element on to listElement(). The direction lies in XmlFields
 * alone, so a field added to a list is both written and read. After reading, the version rules and
 * isUsable() decide whether there is a result.
 */
#include "settings/documents/print_template_document.h"

#include <algorithm>

#include "settings/documents/xml_fields.h"

namespace {

constexpr std::int32_t templateVersion = 2;

void listTemplateBorder(XmlFields fields, PrintBorder& border) {
  fields.value("Element_frame_on", border.isUsed);
  fields.value("Element_frame_size", border.size);
  fields.value("Element_frame_distance", border.distance);
  fields.value("Element_frame_red", border.red);
  fields.value("Element_frame_green", border.green);
  fields.value("Element_frame_blue", border.blue);
}

void listElement(XmlFields fields, TemplateElement& element) {
  fields.value("Element_box_x", element.box.x);
  fields.value("Element_box_y", element.box.y);
  // "h" takes the width and "v" the height.
  fields.value("Element_box_h", element.box.width);
  fields.value("Element_box_v", element.box.height);
  fields.value("Element_angle", element.angle);
  fields.value("Element_eleType", element.type);
  fields.value("Element_eleFontStyle", element.fontStyle);
  fields.list("Element_frame", element.borders, listTemplateBorder);
}

// The seven single fields share the limit of mostXmlChildren with the elements, hence
// mostTemplateElements is 1280 - 7 = 1273. Another field here lowers it.
void listTemplate(XmlFields fields, std::int32_t& version, TemplateRecord& record) {
  auto count = static_cast<std::int32_t>(record.elements.size());
  fields.value("Template_VersionId", version);
  fields.value("Template_nameStr", record.name);
  fields.value("Template_nameId", record.nameId);
  fields.value("Template_type", record.type);
  fields.value("Element_count", count);
  fields.value("Template_PaperWidth", record.paperWidth);
  fields.value("Template_PaperHeight", record.paperHeight);
  // Written as 1, 2, 3 and so on. When reading, neither these ids nor the count matter: the
  // children present decide how many elements the record gets.
  std::int32_t id = 0;
  fields.list("Template_Element", record.elements, [&](XmlFields child, TemplateElement& element) {
    ++id;
    child.value("Element_Id", id);
    listElement(child, element);
  });
}

// Paper sizes keep -1 when their fields are missing. A template without elements passes, since
// all_of holds for an empty list.
bool isUsable(const TemplateRecord& record) {
  const auto hasArea = [](const TemplateElement& element) {
    return element.box.width > 0 && element.box.height > 0;
  };
  return (!record.name.empty() || record.nameId != 0) && record.type != 0 && record.paperWidth != -1 &&
         record.paperHeight != -1 && std::ranges::all_of(record.elements, hasArea);
}

}  // namespace

XmlDocument putTemplate(TemplateRecord record) {
  XmlDocument document;
  document.root.name = "Template";
  std::int32_t version = templateVersion;
  XmlFields::writingTo(document.root).group("Template_Data", [&](XmlFields data) {
    listTemplate(data, version, record);
  });
  return document;
}

std::optional<TemplateRecord> getTemplate(const XmlDocument& document) {
  TemplateRecord record;
  // Stays 0 when the group or the version field is missing, which the range check below rejects.
  std::int32_t version = 0;
  if (document.root.name != "Template") return std::nullopt;
  XmlFields::readingFrom(document.root).group("Template_Data", [&](XmlFields data) {
    listTemplate(data, version, record);
  });
  if (version == 1) {
    for (TemplateElement& element : record.elements) {
      element.type = 1;
      element.fontStyle.clear();
    }
  }
  if (version < 1 || version > templateVersion || !isUsable(record)) return std::nullopt;
  return record;
}
