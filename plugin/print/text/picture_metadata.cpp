#include "print/text/picture_metadata.h"

#include <QDate>

#include "captions/captions.h"
#include "imagefiles/tags/exif_texts.h"
#include "imagefiles/tags/iptc_fields.h"
#include "platform/files/paths.h"
#include "print/text/placeholders.h"
#include "thumbnails/file_facts.h"

PictureMetadata readPictureMetadata(const std::string& path) {
  PictureMetadata metadata;
  for (const ExifField& field : readFileExifFields(path)) {
    if (field.value.empty()) continue;
    const auto [label, value] = formatExifFieldText(field);
    metadata.values[field.label] = value;
    metadata.exifText += (metadata.exifText.empty() ? "" : "\n") + label + ": " + value;
  }
  CblIptcBlock iptc;
  (void)attempt([&] { iptc = CaptionFinder().findForOutput(path); });
  metadata.iptcText = formatIptcText(iptc);
  for (const IptcField& field : getIptcFieldTable())
    metadata.values[field.label] =
        formatIptcText(iptc, {.separator = ", ", .hasLabels = false, .onlyLabel = field.label});
  return metadata;
}

const PictureMetadata& MetadataCache::of(const std::string& path) {
  const auto [place, isNew] = known_.try_emplace(path);
  if (!isNew || path.empty()) return place->second;
  if (!reading_) return place->second = readPictureMetadata(path);
  reading_->start([path](Progress&) { return readPictureMetadata(path); },
                  [this, path](const Outcome&, PictureMetadata read) {
                    known_[path] = std::move(read);
                    onRead_();
                  });
  return place->second;
}

std::optional<std::string> MetadataCache::valueOf(const PagePicture& picture, std::string_view token) {
  const PlaceholderEntry* entry = findPlaceholder(token);
  if (!entry) return {};
  if (entry->label == Text::metaFileName)
    return picture.name.empty() ? getFileNamePart(picture.path) : picture.name;
  if (entry->label == Text::metaFilePath) return picture.path;
  if (entry->label == Text::metaCurrentDate) return QDate::currentDate().toString("dd.MM.yyyy").toStdString();
  const auto& values = of(picture.path).values;
  const auto found = values.find(entry->label);
  return found == values.end() ? "" : found->second;
}
