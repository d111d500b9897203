#pragma once

#include <optional>
#include <string>

#include "cameraraw/raw_picture.h"
#include "imagefiles/image_reader.h"
#include "platform/progress.h"

// All that LibRaw does for the program. Any number of threads may call these at once.

/// Decodes nothing. JPEG files and TIFF files that hold a finished picture are never camera files.
std::optional<RawCameraRecord> identifyRawFile(const std::string& path);

/// Writes the camera's own linear colours, unbalanced and unturned, as a Photoshop file of 16 bits: black is
/// 0 and the sensor's white 65,535. Unless the answer is `done`, there is no new file.
ReaderResult convertRawToPsdFile(const std::string& rawPath, const std::string& psdPath, Progress& progress);
/// `camera` with what the conversion noted in its file; nothing when that isn't a whole one of this picture.
std::optional<RawCameraRecord> readConvertedCamera(const std::string& psdPath, const RawCameraRecord& camera);

/// The picture that the camera made for its own display; empty when there is none. It may come smaller as
/// long as one side keeps `minimumSize`.
Bitmap readEmbeddedPicture(const std::string& path, int minimumSize);
/// Decodes at half the size, develops that and stretches it over the target.
bool decodeRawIntoBitmap(const std::string& path, Bitmap& target);
