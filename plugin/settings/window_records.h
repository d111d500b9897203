#pragma once

#include <cstdint>
#include <optional>

#include "imaging/orientation.h"
#include "platform/dialog_positions.h"
#include "platform/geometry.h"
#include "settings/frame_settings.h"
#include "settings/record_store.h"
#include "settings/store_files.h"

// What the program remembers of its windows and views. A missing record gives the defaults.

DialogPositions loadDialogPositions(const TaggedRecordFile& appStore);
bool saveDialogPositions(TaggedRecordFile& appStore, const DialogPositions& positions);

/// How a picture lies in the main window; each way has its own window sizes.
struct ViewKind {
  ScanMode mode;
  bool swapsAxes = false;  ///< the picture is turned by a quarter
  bool isWide = false;     ///< the scan area is wider than high
  bool isZoomed = false;
};

struct DialogSize {
  std::int32_t version = 1;
  std::int32_t previewWidth = 0, previewHeight = 0;
  std::int16_t rightMargin = 16, bottomMargin = 24;  ///< from the preview to the edges of the window

  bool operator==(const DialogSize&) const = default;
};
static_assert(sizeof(DialogSize) == 16);

std::int32_t dialogSizeRecordId(const ViewKind& view);
bool saveDialogSize(TaggedRecordFile& appStore, const ViewKind& view, const DialogSize& size);
/// Nothing when the stored preview doesn't have the shape of the picture. A zoomed view may have any shape.
std::optional<DialogSize> loadDialogSize(const TaggedRecordFile& appStore, const ViewKind& view,
                                         double imageWidth, double imageHeight);
/// Deletes the sizes of the zoomed view for both orientations.
void deleteDialogSizes(TaggedRecordFile& appStore, ViewKind view);

/// Notes the size of the screen. Where it has become smaller, `forgetSizes` makes the window forget its own.
void restoreScreenGeometry(TaggedRecordFile& appStore, const Rect& screen, const ViewKind& view,
                           bool forgetSizes);

/// The part of the picture that the zoomed view shows, and the size of that view.
struct ZoomInfo {
  std::int16_t version = 1;
  ReservedBytes<6> reserved2{};
  DoubleRect rect;
  std::int32_t width = 0, height = 0;

  bool operator==(const ZoomInfo&) const = default;
};
static_assert(sizeof(ZoomInfo) == 48);

std::optional<ZoomInfo> loadZoomInfo(const TaggedRecordFile& appStore, bool swapsAxes);
bool saveZoomInfo(TaggedRecordFile& appStore, bool swapsAxes, const ZoomInfo& zoom);
void deleteZoomInfo(TaggedRecordFile& appStore, bool swapsAxes);

/// The size of the preview relative to the zoomed view.
float loadRelativeZoomSize(const TaggedRecordFile& appStore);
void saveRelativeZoomSize(TaggedRecordFile& appStore, bool swapsAxes, int previewWidth, int previewHeight);

/// How the preview is mirrored and turned. Nothing without a valid record: a picture's own orientation counts
/// then.
std::optional<PreviewOrientation> loadPreviewOrientation(const TaggedRecordFile& deviceStore);
bool savePreviewOrientation(TaggedRecordFile& deviceStore, const PreviewOrientation& orientation);

std::optional<DoubleRect> loadPreviewBox(const TaggedRecordFile& deviceStore, const ScanMode& mode);
bool savePreviewBox(TaggedRecordFile& deviceStore, const ScanMode& mode, const DoubleRect& box, bool isShown);

/// What the stored preview picture was made with.
struct PreviewParameters {
  FrameSettings frame;
  Rect control;  ///< of the preview, before quarter turns
  std::int16_t scale = 0;
  ReservedBytes<6> reserved5554{};
  double imageWidth = 0, imageHeight = 0;

  bool operator==(const PreviewParameters&) const = default;
};
static_assert(sizeof(PreviewParameters) == 5576);

bool savePreviewParameters(TaggedRecordFile& deviceStore, const PreviewParameters& parameters);
std::optional<PreviewParameters> loadPreviewParameters(const TaggedRecordFile& deviceStore);

/// State of the main window's button with four states, 0 to 3.
int loadTdemToolState(const TaggedRecordFile& appStore);
bool storeTdemToolState(TaggedRecordFile& appStore, int state);
/// The film format, from 0: the main window's button has two, the palette's list those of the source.
int loadTmffToolState(const TaggedRecordFile& appStore, int last = 1);
bool storeTmffToolState(TaggedRecordFile& appStore, int state);
