#include "pipeline/source/file_thumbnail.h"

#include <algorithm>

#include "cameraraw/camera_raw_reader.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/image_files.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imaging/resampling/orient_rows.h"
#include "pipeline/source/reader_colors.h"
#include "pipeline/source/source_image.h"

namespace {

ImageReaderSettings thumbnailSettings(PreferencesRecord preferences, int side) {
  preferences.CMS_Input_to_Internal = InputMatching::embeddedProfile;
  preferences.CMS_Profile_Internal = standardProfilePath(StandardProfile::sRgb);
  ImageReaderSettings settings = workingSpaceReaderSettings(preferences);
  settings.minimumSize = side;
  settings.preferReducedImage = true;
  return settings;
}

int exifOrientationOf(CblImageReader& reader) {
  if (reader.isCameraRaw()) return static_cast<CblCameraRawReader&>(reader).cameraRecord().orientation;
  return int(reader.readTagValue(Tag::orientation, 0).value_or(TagEntry()).wholeAt());
}

}  // namespace

Bitmap readFileThumbnail(const std::string& path, int side, const PreferencesRecord& preferences,
                         std::optional<PreviewOrientation> orientation) {
  const ImageReaderSettings settings = thumbnailSettings(preferences, side);
  const auto reader = openImageReader(path, settings, cameraRawOpener(rawCacheOf(preferences), settings));
  if (!reader || !reader->isOpen() || reader->readInfo() != ReaderResult::done) return {};
  const int width = reader->info().width, height = reader->info().height;
  const double scale = std::min(1.0, double(side) / std::max(width, height));
  Bitmap thumbnail(std::max(1, int(width * scale)), std::max(1, int(height * scale)), 24);
  if (!reader->drawThumbnail(thumbnail)) return {};
  return orientBitmap(
      thumbnail, orientationEntry(orientation.value_or(orientationFromExifCode(exifOrientationOf(*reader)))));
}
