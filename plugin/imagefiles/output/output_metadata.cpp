#include "imagefiles/output/output_metadata.h"

#include "imagefiles/image_files.h"

OutputMetadata readSourceMetadata(const std::string& path) {
  OutputMetadata metadata;
  metadata.sourcePaths = {path};
  const auto reader = openImageReader(path, {});
  if (!reader || reader->readInfo() != ReaderResult::done) return metadata;
  metadata.sourceTags = reader->readTagDirectory();
  metadata.sourceResources = reader->getMetadataBlocks().imageResources;
  return metadata;
}
