#include "imagefiles/output/output_metadata.h"

#include "imagefiles/image_files.h"

OutputMetadata readSourceMetadata(const std::string& path) {
  OutputMetadata metadata;
  metadata.sourcePaths = {path};
  const auto reader = openImageReader(path, {});
  if (!reader || reader->readInfo() != ReaderResult::done) return metadata;
  metadata.sourceTags = reader->readTagDirectory();
  MetadataBlocks blocks = reader->getMetadataBlocks();
  metadata.sourceResources = std::move(blocks.imageResources);
  metadata.iptc = std::move(blocks.iptc);
  if (auto iptc = findImageResource(metadata.sourceResources, ImageResourceId::iptc);
      iptc && metadata.iptc.empty())
    metadata.iptc = std::move(iptc->data);
  return metadata;
}
