/*
 * Turns what is remembered of windows, previews and tool buttons into tagged records and back. A
 * record is found by its four-letter type and an id; where views or scan modes are kept apart, one
 * function computes the id for saving, loading and deleting alike, so these always meet at the
 * same record. Loaders check what they read, such as versions, lengths and finite numbers, and
 * fall back to a default or to nothing. Functions that change several records do it under one
 * Changes object and save that at the end.
 */
#include "settings/window_records.h"

#include <algorithm>
#include <cmath>

#include "settings/frame_check.h"

namespace {

constexpr std::int32_t firstId = 128;
// Used for the dialog positions and the screen geometry, which have a single record each.
constexpr std::int32_t onlyId = 16000;

// The option decides before transparency does, and a negative shifts the id by 50: a negative
// transparency without an option has 129 + 50 = 179. Options below 0 count as 0 and give 130.
std::int32_t previewBoxRecordId(const ScanMode& mode) {
  const std::int32_t id = mode.option ? 130 + std::max(*mode.option, 0) : mode.transparency ? 129 : 128;
  return mode.negative ? id + 50 : id;
}

// This is the stored layout, so the reserved bytes fill the gaps that alignment would leave: 4 + 4
// bytes put the box at offset 8, and 32 + 1 + 7 more make 48. Changing a field breaks the records
// already stored.
struct PreviewBoxRecord {
  std::int32_t version = 1;
  ReservedBytes<4> reserved4{};
  DoubleRect box;
  std::uint8_t isShown = 0;
  ReservedBytes<7> reserved41{};
};
static_assert(sizeof(PreviewBoxRecord) == 48);

std::int32_t zoomInfoId(bool swapsAxes) {
  return swapsAxes ? firstId + 1 : firstId;
}

bool isFinite(const DoubleRect& rect) {
  return std::isfinite(rect.x) && std::isfinite(rect.y) && std::isfinite(rect.width) &&
         std::isfinite(rect.height);
}

// NaN fails the comparison with 0, and infinity is caught by the second test.
bool isLength(double length) {
  return length > 0 && std::isfinite(length);
}

// Without a record the state keeps the usual value it was set to before reading. A stored value
// above the highest is lowered to it, so a stored 7 with a highest of 3 gives 3; the type is
// unsigned, so there is no lower limit to check.
int loadToolState(const TaggedRecordFile& store, RecordType type, std::uint8_t usual, std::uint8_t highest) {
  std::uint8_t state = usual;
  store.readRecord(type, firstId, state);
  return std::min(state, highest);
}

// The state isn't limited here; that happens in loadToolState.
bool storeToolState(TaggedRecordFile& store, RecordType type, int state) {
  return store.writeRecord(type, firstId, static_cast<std::uint8_t>(state), "");
}

}  // namespace

DialogPositions loadDialogPositions(const TaggedRecordFile& appStore) {
  constexpr Point usual{10, 10}, besideTools{371, 10};
  DialogPositions positions;
  positions.fill(usual);
  positions[0] = {282, 10};
  positions[19] = {520, 10};
  positions[22] = {282, 200};
  positions[28] = {282, 215};
  positions[32] = {10, 561};
  appStore.readRecord("DPOS", onlyId, positions);
  // Done after reading, so that it covers both a missing record and a stored one that still holds
  // the usual place. As a result, a dialog 47 saved at exactly {10, 10} comes back at {371, 10}.
  if (positions[47] == usual) positions[47] = besideTools;
  return positions;
}

bool saveDialogPositions(TaggedRecordFile& appStore, const DialogPositions& positions) {
  return appStore.writeRecord("DPOS", onlyId, positions, "Dialog Positions");
}

// An option from 1 to 9 gives 2 to 10, any other option gives 1, and without one it is 50 or 51.
// These bases stay below 100, so the amounts added for the flags can't make two different views
// meet. Option 3, turned and wide, is 4 + 100 + 1000 = 1104.
std::int32_t dialogSizeRecordId(const ViewKind& view) {
  std::int32_t id = view.mode.transparency ? 51 : 50;
  if (view.mode.option) id = *view.mode.option >= 1 && *view.mode.option <= 9 ? *view.mode.option + 1 : 1;
  if (view.swapsAxes) id += 100;
  if (view.isWide) id += 1000;
  if (view.isZoomed) id += 4000;
  return id;
}

bool saveDialogSize(TaggedRecordFile& appStore, const ViewKind& view, const DialogSize& size) {
  return appStore.writeRecord("DSiz", dialogSizeRecordId(view), size, "Dialog Size");
}

std::optional<DialogSize> loadDialogSize(const TaggedRecordFile& appStore, const ViewKind& view,
                                         double imageWidth, double imageHeight) {
  DialogSize size;
  if (!appStore.readRecord("DSiz", dialogSizeRecordId(view), size) || size.version != 1) return std::nullopt;
  if (size.previewWidth <= 0 || size.previewHeight <= 0) return std::nullopt;
  // This comes before the picture is looked at, so a zoomed view gets its size even when there is
  // no picture.
  if (view.isZoomed) return size;
  // Written as a negation so that NaN is turned away too; it also keeps the division below from a
  // zero.
  if (!(imageWidth > 0 && imageHeight > 0)) return std::nullopt;
  const double shape = view.swapsAxes ? imageHeight / imageWidth : imageWidth / imageHeight;
  // Two pixels of difference are allowed for rounding. A stored preview of 300 x 200 fits a
  // picture of 6 x 4, as 200 * 1.5 = 300, but not one of 6.1 x 4, which asks for about 305.
  if (std::abs(std::trunc(size.previewHeight * shape) - size.previewWidth) > 2) return std::nullopt;
  return size;
}

// The view is a copy, so its flags can be changed freely. Mode and isWide stay as given: a default
// view loses 4050 and 4150, while the sizes of unzoomed views remain.
void deleteDialogSizes(TaggedRecordFile& appStore, ViewKind view) {
  TaggedRecordFile::Changes changes(appStore);
  view.isZoomed = true;
  for (bool swapsAxes : {false, true}) {
    view.swapsAxes = swapsAxes;
    appStore.deleteRecord("DSiz", dialogSizeRecordId(view));
  }
  (void)changes.save();
}

void restoreScreenGeometry(TaggedRecordFile& appStore, const Rect& screen, const ViewKind& view,
                           bool forgetSizes) {
  constexpr RecordType type = "GEOM";
  Rect stored;
  const bool isKnown = appStore.readRecord(type, onlyId, stored);
  if (isKnown && stored == screen) return;
  // An unknown screen counts as smaller, and then the edges in stored aren't looked at. One
  // smaller edge is enough, even if the other has grown.
  const bool isSmaller = !isKnown || screen.right < stored.right || screen.bottom < stored.bottom;
  TaggedRecordFile::Changes changes(appStore);
  if (forgetSizes && isSmaller) {
    // Only the size of the unzoomed view is forgotten; the zoomed one has its own record, which
    // stays.
    ViewKind whole = view;
    whole.isZoomed = false;
    appStore.deleteRecord("DSiz", dialogSizeRecordId(whole));
  }
  // Written for a larger screen as well, so that the next comparison is with the screen used last.
  appStore.writeRecord(type, onlyId, screen, "Screen_Geometry");
  (void)changes.save();
}

// The width and height aren't checked here, so whoever divides by them has to do it, as
// saveRelativeZoomSize does.
std::optional<ZoomInfo> loadZoomInfo(const TaggedRecordFile& appStore, bool swapsAxes) {
  ZoomInfo zoom;
  const bool isStored = appStore.readRecord("ZInf", zoomInfoId(swapsAxes), zoom);
  if (!isStored || zoom.version != 1 || !isFinite(zoom.rect)) return std::nullopt;
  return zoom;
}

bool saveZoomInfo(TaggedRecordFile& appStore, bool swapsAxes, const ZoomInfo& zoom) {
  return appStore.writeRecord("ZInf", zoomInfoId(swapsAxes), zoom, "Zoom Info");
}

void deleteZoomInfo(TaggedRecordFile& appStore, bool swapsAxes) {
  appStore.deleteRecord("ZInf", zoomInfoId(swapsAxes));
}

float loadRelativeZoomSize(const TaggedRecordFile& appStore) {
  float size = 1;
  appStore.readRecord("rZSz", firstId, size);
  return size > 0 && std::isfinite(size) ? size : 1;
}

// Compares along the longer side of the zoomed view, or the height if it is square: a preview of
// 300 x 200 and a zoomed view of 600 x 500 give 300 / 600 = 0.5. Without a usable zoomed view the
// earlier record stays. Both orientations write to the same record.
void saveRelativeZoomSize(TaggedRecordFile& appStore, bool swapsAxes, int previewWidth, int previewHeight) {
  const auto zoom = loadZoomInfo(appStore, swapsAxes);
  if (!zoom || zoom->width <= 0 || zoom->height <= 0) return;
  const float size = zoom->height < zoom->width
                         ? static_cast<float>(previewWidth) / static_cast<float>(zoom->width)
                         : static_cast<float>(previewHeight) / static_cast<float>(zoom->height);
  appStore.writeRecord("rZSz", firstId, size, "Relative Zoom Size");
}

std::optional<PreviewOrientation> loadPreviewOrientation(const TaggedRecordFile& deviceStore) {
  // The id isn't fixed: a record under 200 is found too if it comes first.
  const auto ids = deviceStore.recordIds("PvOt");
  PreviewOrientation orientation;
  const bool isStored = !ids.empty() && deviceStore.readRecord("PvOt", ids.front(), orientation);
  if (!isStored || !isValidOrientation(orientation)) return std::nullopt;
  return orientation;
}

bool savePreviewOrientation(TaggedRecordFile& deviceStore, const PreviewOrientation& orientation) {
  TaggedRecordFile::Changes changes(deviceStore);
  // Loading takes the first record it finds, so older ones under other ids have to go before the
  // new one is written.
  deviceStore.deleteRecordsInIdRange("PvOt");
  return deviceStore.writeRecord("PvOt", firstId, orientation, "pPreviewOrientation") && changes.save();
}

std::optional<DoubleRect> loadPreviewBox(const TaggedRecordFile& deviceStore, const ScanMode& mode) {
  PreviewBoxRecord record;
  const bool isStored = deviceStore.readRecord("PvBx", previewBoxRecordId(mode), record);
  if (!isStored || record.version != 1 || !isFinite(record.box)) return std::nullopt;
  return record.box;
}

bool savePreviewBox(TaggedRecordFile& deviceStore, const ScanMode& mode, const DoubleRect& box,
                    bool isShown) {
  PreviewBoxRecord record;
  record.box = box;
  record.isShown = isShown;
  return deviceStore.writeRecord("PvBx", previewBoxRecordId(mode), record, "PreviewBox");
}

bool savePreviewParameters(TaggedRecordFile& deviceStore, const PreviewParameters& parameters) {
  return deviceStore.writeRecord("PSPa", firstId, parameters, "PreviewParam");
}

std::optional<PreviewParameters> loadPreviewParameters(const TaggedRecordFile& deviceStore) {
  PreviewParameters parameters;
  if (!deviceStore.readRecord("PSPa", firstId, parameters)) return std::nullopt;
  const bool hasSize = isLength(parameters.imageWidth) && isLength(parameters.imageHeight);
  if (!hasSize || parameters.frame.version != FrameSettings::currentVersion) return std::nullopt;
  // Repairs the loaded copy only; the record in the store stays as it was.
  repairFrame(parameters.frame);
  return parameters;
}

int loadTdemToolState(const TaggedRecordFile& appStore) {
  return loadToolState(appStore, "Tdem", 1, 3);
}
bool storeTdemToolState(TaggedRecordFile& appStore, int state) {
  return storeToolState(appStore, "Tdem", state);
}
int loadTmffToolState(const TaggedRecordFile& appStore, int last) {
  return loadToolState(appStore, "tmFF", 0, last);
}
bool storeTmffToolState(TaggedRecordFile& appStore, int state) {
  return storeToolState(appStore, "tmFF", state);
}
