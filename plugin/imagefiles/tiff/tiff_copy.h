#pragma once

#include <string>

#include "imagefiles/image_reader.h"
#include "imagefiles/tags/appended_directory.h"

class NewFile;

/// Appends the directory to a copied file and lets the link at this position lead to it. The answer is the
/// position of its own link to the next one.
std::int64_t writeNewDirectory(NewFile& copy, const AppendedDirectory& directory, ByteOrder order,
                               std::int64_t link);

/// Copies a TIFF file and gives every image in it these blocks; an empty one leaves what was there. It
/// answers false when the copy can't be written or the file's directories can't be read.
bool copyWithNewMetadata(CblFileStream& source, const MetadataBlocks& blocks, const std::string& targetPath);
