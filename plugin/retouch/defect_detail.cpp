/*
 * Runs one layer's defect removal on a detail held in memory, by software detection or with the
 * infrared channel. Both routes first get a `DefectMap` with one code per pixel, then either paint
 * that map onto the detail or hand it to `fillDefects` with the route's own fill rule. The detail
 * is changed in place, and the painters go through its rows in parallel, each row touching only
 * its own pixels.
 */
#include "retouch/defect_detail.h"

#include <algorithm>
#include <utility>

#include "imaging/parallel_rows.h"
#include "retouch/defect_fill.h"
#include "retouch/infrared/infrared_filter.h"
#include "retouch/software/software_detection.h"

namespace {

constexpr int red = 0, green = 1;

/// Marks need colours, so a grey detail gets three channels first.
ImageView<std::uint8_t> inColor(Image<std::uint8_t>& detail) {
  if (detail.channels() > 1) return detail.view();
  // The new image's size is read before the exchange, and the view must be taken from `detail`
  // after it, since the old pixels live on only in `grey`.
  const Image<std::uint8_t> grey =
      std::exchange(detail, Image<std::uint8_t>(detail.rows(), detail.width(), 3));
  for (int y = 0; y < grey.rows(); ++y) {
    for (int c = 0; c < detail.channels(); ++c)
      std::ranges::copy(grey.view().row(y), detail.view().plane(y, c).begin());
  }
  return detail.view();
}

void paintPixel(ImageView<std::uint8_t> detail, int x, int y, int channel, int level) {
  for (int c = 0; c < detail.channels; ++c) detail.plane(y, c)[x] = std::uint8_t(c == channel ? level : 0);
}

/// The marks keep the brightness of their pixels, so that one still sees what lies under them.
void markDefectsInPreview(ImageView<std::uint8_t> detail, DefectMapView map) {
  parallelRows(detail.rows, [&](int y) {
    for (int x = 0; x < detail.width; ++x) {
      const DefectCode code = map.row(y)[x];
      if (code == DefectCode::clean) continue;
      int sum = 0;
      for (int c = 0; c < detail.channels; ++c) sum += detail.plane(y, c)[x];
      // The sum is complete before the pixel is overwritten: 90, 120, 150 gives 360 / 3 = 120,
      // painted as 120, 0, 0. Every code but clean and texture turns red.
      paintPixel(detail, x, y, code == DefectCode::texture ? green : red, sum / detail.channels);
    }
  });
}

void paintDefectClasses(ImageView<std::uint8_t> detail, DefectMapView map) {
  parallelRows(detail.rows, [&](int y) {
    for (int x = 0; x < detail.width; ++x) {
      const DefectCode code = map.row(y)[x];
      // Full red, whatever the brightness was; texture, brightened and excluded pixels keep their
      // look.
      if (isToFill(code) || code == DefectCode::repaired) paintPixel(detail, x, y, red, 255);
    }
  });
}

}  // namespace

void removeDefectsInPreview(Image<std::uint8_t>& detail, Point origin, const DefectLayer& layer,
                            DefectView view, const Progress& progress) {
  const DefectMap map = detectDefects<std::uint8_t>(detail.view(), origin, layer, progress);
  // The map is found on the detail's own channels, before `inColor` may replace the image. It
  // still fits afterwards, having one code per pixel and not per channel.
  if (view == DefectView::marked) return markDefectsInPreview(inColor(detail), map.view());
  fillDefects(detail.view(), map.view(), softwareFillRule(layer.settings), progress);
}

void removeInfraredDefectsInPreview(Image<std::uint8_t>& detail, InfraredPlane<std::uint8_t> infrared,
                                    Point origin, const DefectLayer& layer, const InfraredScan& scan,
                                    const InfraredStatistics& statistics, DefectView view,
                                    const Progress& progress) {
  const InfraredFilter filter(layer, scan, statistics);
  const DefectMap map = filter.filterBand(detail.view(), std::move(infrared), origin, progress);
  if (view == DefectView::marked) return paintDefectClasses(inColor(detail), map.view());
  fillDefects(detail.view(), map.view(), infraredFillRule(scan), progress);
}
