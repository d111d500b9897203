#pragma once

#include <memory>
#include <optional>
#include <string>

#include "imaging/bitmap.h"
#include "imaging/geometry/orientation.h"
#include "imaging/scratch_picture.h"
#include "pipeline/run_settings.h"
#include "settings/frames/output_size.h"

// The pixels of the large view and the whole screen. Everything here throws `WorkFailed` or `WorkCancelled`.

/// All pixels of a picture in 8 bits, in memory or, when they are very many, in a scratch picture. It never
/// changes, so any thread may read it.
class LargePicture {
 public:
  static constexpr std::int64_t usualMemory = 160 << 20;

  LargePicture(RowSource& rows, const std::string& scratchFolder, Progress& progress,
               std::int64_t mostMemory = usualMemory);

  Rect bounds() const { return {0, 0, format_.width, format_.height}; }
  /// The piece lies within the bounds; its bitmap has 32 bits.
  Bitmap readPreviewPiece(const Rect& piece) const;
  /// The object must outlive them.
  Rows rows() const;

 private:
  RowFormat format_;
  Image<std::uint8_t> pixels_;
  std::shared_ptr<ScratchPicture> scratch_;
};

/// Shrinks the rows until they fit, and never enlarges them.
Bitmap fitPreviewInto(Rows rows, PixelSize room);

struct ZoomPreviewRequest {
  std::string path;
  std::optional<PreviewOrientation> orientation;  ///< as in `ListedPicture`
  std::optional<PixelSize> room;                  ///< Without it all pixels are read.
  /// Without this, a camera file that the cache doesn't hold gives its embedded picture as a draft.
  bool mayConvert = false;
};

/// It is unturned, and in sRGB.
struct ZoomPreview {
  Bitmap fitted;
  std::shared_ptr<const LargePicture> whole;
  PreviewOrientation fileOrientation;
  bool isDraft = false;
};
ZoomPreview buildZoomPreview(const ZoomPreviewRequest& request, const RunSettings& settings,
                             Progress& progress);
