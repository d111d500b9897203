#include "retouch/defect_detail.h"

#include <algorithm>

#include "imaging/parallel_rows.h"
#include "retouch/defect_fill.h"
#include "retouch/infrared/infrared_filter.h"
#include "retouch/software/software_detection.h"

namespace {

constexpr int red = 0, green = 1;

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
      paintPixel(detail, x, y, code == DefectCode::texture ? green : red, sum / detail.channels);
    }
  });
}

void paintDefectClasses(ImageView<std::uint8_t> detail, DefectMapView map) {
  parallelRows(detail.rows, [&](int y) {
    for (int x = 0; x < detail.width; ++x) {
      const DefectCode code = map.row(y)[x];
      if (code == DefectCode::defect || code == DefectCode::repaired) paintPixel(detail, x, y, red, 255);
    }
  });
}

}  // namespace

void removeDefectsInPreview(ImageView<std::uint8_t> detail, Point origin, const DefectLayer& layer,
                            DefectView view, const Progress& progress) {
  const DefectMap map = detectDefects<std::uint8_t>(detail, origin, layer, progress);
  if (view == DefectView::marked) return markDefectsInPreview(detail, map.view());
  fillDefects(detail, map.view(), softwareFillRule(layer.settings), progress);
}

void removeInfraredDefectsInPreview(ImageView<std::uint8_t> detail, InfraredPlane<std::uint8_t> infrared,
                                    Point origin, const DefectLayer& layer, const InfraredScan& scan,
                                    const InfraredStatistics& statistics, DefectView view,
                                    const Progress& progress) {
  const InfraredFilter filter(layer, scan, statistics);
  const DefectMap map = filter.filterBand(detail, std::move(infrared), origin, progress);
  if (view == DefectView::marked) return paintDefectClasses(detail, map.view());
  fillDefects(detail, map.view(), infraredFillRule, progress);
}
