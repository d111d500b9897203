#include "captions/metadata_maps.h"

#include "captions/captions.h"
#include "imagefiles/tags/iptc_fields.h"
#include "thumbnails/file_facts.h"

std::map<int, ExifField> readExifFieldMap(const std::string& path) {
  std::map<int, ExifField> map;
  for (ExifField& field : readFileExifFields(path)) {
    const int label = int(field.label);
    if (!field.value.empty()) map.insert_or_assign(label, std::move(field));
  }
  return map;
}

std::map<int, std::string> readIptcFieldMap(const std::string& path) {
  std::map<int, std::string> map;
  const CblIptcBlock block = CaptionFinder().findForOutput(path);
  for (const IptcDataset& dataset : block.datasets()) map[dataset.key] = iptcDisplayText(dataset.value);
  return map;
}
