#include "host/wiring/toolkit_services.h"

#include <algorithm>

#include "cameraraw/camera_raw_reader.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/image_files.h"
#include "pipeline/source/reader_colors.h"
#include "session/session.h"
#include "widgets/standard/choosers.h"
#include "widgets/standard/notices.h"

namespace {

/// A chooser shows pictures of any gamma and embedded profile in sRGB, like the rest of the desktop.
ImageReaderSettings chooserColors(PreferencesRecord preferences) {
  preferences.CMS_Input_to_Internal = InputMatching::embeddedProfile;
  preferences.CMS_Profile_Internal = standardProfilePath(StandardProfile::sRgb);
  return workingSpaceReaderSettings(preferences);
}

Bitmap readThumbnail(const std::string& path, int side, ImageReaderSettings settings,
                     const RawCachePlace& rawCache) {
  settings.minimumSize = side;
  settings.preferReducedImage = true;
  const auto reader = openImageReader(path, settings, cameraRawOpener(rawCache, settings));
  if (!reader || !reader->isOpen() || reader->readInfo() != ReaderResult::done) return {};
  const int width = reader->info().width, height = reader->info().height;
  const double scale = std::min(1.0, double(side) / std::max(width, height));
  Bitmap thumbnail(std::max(1, int(width * scale)), std::max(1, int(height * scale)), 24);
  return reader->drawThumbnail(thumbnail) ? thumbnail : Bitmap();
}

}  // namespace

void wireToolkitServices(Session& session) {
  TaggedRecordFile& store = session.appStore();
  setNoticeRecords(
      {.exists = [&store](std::string_view type,
                          int id) { return store.getRecordSize(RecordType(type), id).has_value(); },
       .write = [&store](std::string_view type,
                         int id) { return store.writeRecord(RecordType(type), id, std::uint8_t{0}, ""); }});
  setPreviewReader([preferences = session.preferences()](const std::string& path, int side) {
    return readThumbnail(path, side, chooserColors(preferences), rawCacheOf(preferences));
  });
}
