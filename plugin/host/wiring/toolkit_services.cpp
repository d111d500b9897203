/*
 * Hands two services of the session to the widgets: a memory for notices, kept as records in the
 * application's store, and thumbnails for the file chooser.
 */
#include "host/wiring/toolkit_services.h"

#include "pipeline/source/file_thumbnail.h"
#include "session/session.h"
#include "widgets/standard/choosers.h"
#include "widgets/standard/notices.h"

void wireToolkitServices(Session& session) {
  TaggedRecordFile& store = session.appStore();
  setNoticeRecords(
      {.exists = [&store](std::string_view type,
                          int id) { return store.getRecordSize(RecordType(type), id).has_value(); },
       .write = [&store](std::string_view type,
                         int id) { return store.writeRecord(RecordType(type), id, std::uint8_t{0}, ""); }});
  // The settings are copied at the wiring, while the store above is held by reference.
  setPreviewReader([settings = session.runSettings()](const std::string& path, int side) {
    return readFileThumbnail(path, side, settings);
  });
}
