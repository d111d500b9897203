/*
 * Searches a stream for RDF blocks and decides whether one holds more than a device writes by
 * itself. Each block is cut out as text and parsed, and the names of its elements and attributes
 * are compared with a list of known beginnings. The first unknown name settles the answer.
 * Doubtful cases, such as broken XML or an overlong block, count as notes.
 */
#include "imagefiles/tags/xmp_notes.h"

#include <QXmlStreamReader>
#include <algorithm>

#include "imagefiles/read_bytes.h"

namespace {

/// The frame of the data, and what stands in the EXIF data too or only describes the file.
bool isNoteOfDevice(const QString& name) {
  static constexpr const char* known[] = {"http://www.w3.org/1999/02/22-rdf-syntax-ns#",
                                          "http://www.w3.org/XML/1998/namespace",
                                          "http://ns.adobe.com/exif/1.0/",
                                          "http://ns.adobe.com/tiff/1.0/",
                                          "http://cipa.jp/exif/1.0/",
                                          "http://ns.adobe.com/xap/1.0/mm/",
                                          "http://ns.adobe.com/xap/1.0/sType/",
                                          "http://ns.adobe.com/xap/1.0/CreateDate",
                                          "http://ns.adobe.com/xap/1.0/CreatorTool",
                                          "http://ns.adobe.com/xap/1.0/MetadataDate",
                                          "http://ns.adobe.com/xap/1.0/ModifyDate",
                                          "http://ns.adobe.com/photoshop/1.0/ColorMode",
                                          "http://ns.adobe.com/photoshop/1.0/DateCreated",
                                          "http://ns.adobe.com/photoshop/1.0/ICCProfile",
                                          "http://purl.org/dc/elements/1.1/format"};
  // Compared as prefixes: an entry that is a whole namespace covers all its names, while one
  // ending in a property name covers that property and longer names beginning with it.
  return std::ranges::any_of(known, [&](const char* start) { return name.startsWith(QLatin1String(start)); });
}

bool hasNotes(const std::vector<std::byte>& description) {
  // Cameras note that there is no rating yet.
  const QString rating = "http://ns.adobe.com/xap/1.0/Rating";
  QXmlStreamReader xml(QByteArray(reinterpret_cast<const char*>(description.data()), description.size()));
  while (!xml.atEnd()) {
    if (xml.readNext() != QXmlStreamReader::StartElement) continue;
    for (const QXmlStreamAttribute& attribute : xml.attributes()) {
      // Namespace and local name are joined, so the prefix that a file chooses doesn't matter.
      const QString name = attribute.namespaceUri().toString() + attribute.name().toString();
      if (!isNoteOfDevice(name) && !(name == rating && attribute.value() == u"0")) return true;
    }
    const QString name = xml.namespaceUri().toString() + xml.name().toString();
    // `readElementText` moves the reader to the end of the element, so it must come last, where it
    // runs for ratings alone. Called for other elements, it would swallow their children
    // unchecked.
    if (!isNoteOfDevice(name) && !(name == rating && xml.readElementText() == "0")) return true;
  }
  return xml.hasError();
}

}  // namespace

/// In every format the data are one piece of plain text.
bool hasXmpNotes(CblFileStream& stream) {
  constexpr std::string_view start = "<rdf:RDF", end = "</rdf:RDF>";
  constexpr std::int64_t longest = 1 << 20;
  std::int64_t position = 0;
  while (const auto begun = findBytes(stream, position, start)) {
    // `begun` lies behind the opening mark, so its length is subtracted to include the mark in the
    // XML.
    const std::int64_t first = *begun - std::int64_t(start.size());
    // Without a closing mark the block gets the full 1 MiB, which makes the next condition true
    // without parsing.
    position = findBytes(stream, *begun, end).value_or(first + longest);
    if (position - first >= longest || hasNotes(readBytesAt(stream, first, position - first))) return true;
  }
  return false;
}
