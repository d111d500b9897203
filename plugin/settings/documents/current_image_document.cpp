/*
 * Turns the colour matching record into an XML tree and back. One field list, listCurrentImage,
 * serves both directions: putCurrentImage gives it a writing XmlFields and getCurrentImage a
 * reading one, so element names and nesting have a single home. The tree is accepted only with the
 * right root name and version.
 */
#include "settings/documents/current_image_document.h"

#include "settings/documents/xml_fields.h"

namespace {

constexpr std::int32_t currentVersion = 1;

void listCurrentImage(XmlFields fields, std::int32_t& version, CurrentImageRecord& record) {
  fields.group("CurrentImage_Data", [&](XmlFields data) {
    data.value("CurrentImage_VersionId", version);
    data.valueUnlessEmpty("CurrentImage_imagePath", record.imagePath);
    data.group("CurrentImage_inputColormatch", [&](XmlFields matching) {
      matching.valueUnlessEmpty("CurrentImage_inputProfile_kind", record.inputProfileKind);
      matching.valueUnlessEmpty("CurrentImage_inputProfile_path", record.inputProfilePath);
      matching.valueUnlessEmpty("CurrentImage_internalProfile_path", record.internalProfilePath);
    });
  });
}

}  // namespace

XmlDocument putCurrentImage(CurrentImageRecord record) {
  XmlDocument document;
  document.root.name = "CurrentImage";
  std::int32_t version = currentVersion;
  listCurrentImage(XmlFields::writingTo(document.root), version, record);
  return document;
}

std::optional<CurrentImageRecord> getCurrentImage(const XmlDocument& document) {
  CurrentImageRecord record;
  std::int32_t version = 0;
  if (document.root.name != "CurrentImage") return std::nullopt;
  listCurrentImage(XmlFields::readingFrom(document.root), version, record);
  // Version starts at 0 before reading, so a document without CurrentImage_VersionId is refused
  // just as one with version 2 is.
  if (version != currentVersion) return std::nullopt;
  return record;
}
