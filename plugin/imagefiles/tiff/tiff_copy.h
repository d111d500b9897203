#pragma once

#include <string>

#include "imagefiles/image_reader.h"

/// Copies a TIFF file and gives every image in it these blocks; an empty one leaves what was there. False
/// when the copy can't be written or the file's directories can't be read.
bool copyWithNewMetadata(CblFileStream& source, const MetadataBlocks& blocks, const std::string& targetPath);
