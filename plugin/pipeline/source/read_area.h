#pragma once

#include "imaging/row_source.h"
#include "pipeline/source/source_image.h"
#include "platform/progress.h"
#include "settings/frames/output_size.h"

enum class AreaQuality {
  best,     ///< from all pixels of the file, with exact kernels
  centred,  ///< the same with centred kernels: a part is sampled at the same places as the whole
  plain,    ///< from all pixels, between two neighbours
  preview,  ///< with exact, centred kernels, from a smaller rendition of the file if that will do
};

/// An area of the picture (inches; what lies outside is left out) at the given size, as 16-bit red, green and
/// blue with the values that the file has. A grey picture has three equal channels. Both this and reading the
/// rows throw `WorkFailed` with the file's name and the reason, and `WorkCancelled` when `progress`, which
/// must outlive the rows, says so.
Rows readPictureArea(const SourceImage& image, const DoubleRect& area, PixelSize size,
                     AreaQuality quality = AreaQuality::best, const Progress* progress = nullptr);

/// Camera files have, and scans that were saved without any processing.
bool hasLinearSamples(const SourceImage& image);

/// The file's pixels under an area: at least one, and all inside the picture.
Rect filePixelsOf(const SourceImage& image, const DoubleRect& area);

/// Rows of either depth at another size. `weighted` and `centred` as in `ResamplerSetup`.
Rows resampleRows(Rows source, PixelSize size, bool weighted = true, bool centred = false);
