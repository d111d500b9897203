#include "host/wiring/toolkit_services.h"

#include <algorithm>

#include "cameraraw/camera_raw_reader.h"
#include "imagefiles/image_files.h"
#include "session/session.h"
#include "widgets/choosers.h"
#include "widgets/notices.h"

namespace {

Bitmap readThumbnail(const std::string& path, int side, const RawCachePlace& rawCache) {
  ImageReaderSettings settings;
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
  setPreviewReader([cache = rawCacheOf(session.preferences())](const std::string& path, int side) {
    return readThumbnail(path, side, cache);
  });
}
