#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "imagefiles/image_reader.h"

enum class EblImageFileType {
  none = 0,
  tiff = 1,
  jpeg = 2,
  jpeg2000 = 3,
  cameraRaw = 4,
  photoCd = 5,
  psd = 6
};

/// An extension, in lower case with its point.
struct ImageFileExtension {
  std::string_view text;
  EblImageFileType type;
};

/// The one list for choosers, drops and folders: what the readers open. Folders are listed in this order.
std::span<const ImageFileExtension> imageFileExtensions();
/// The same for a chooser: "*.tif;*.tiff;...".
std::string imageFilePatterns();

/// Makes a reader when the file is a camera RAW file, else nothing. Asked before the extension counts,
/// because such files may be named ".tif".
using CameraRawOpener = std::function<std::unique_ptr<CblImageReader>(const std::string& path)>;

/// The reader for a file, or nothing when there is no such file or no reader takes it. `isOpen` tells whether
/// the file could be opened.
std::unique_ptr<CblImageReader> openImageReader(const std::string& path,
                                                const ImageReaderSettings& settings = {},
                                                const CameraRawOpener& openCameraRaw = {});

/// Goes by the extension; a name without one may be that of a camera RAW file.
bool isSupportedImageFile(const std::string& path);
/// Goes by the extension, and by the contents where these decide whether it is a camera RAW file.
EblImageFileType imageTypeOfFile(const std::string& path, const CameraRawOpener& openCameraRaw = {});
