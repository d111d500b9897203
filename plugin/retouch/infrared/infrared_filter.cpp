/*
 * Takes one band through the infrared steps in a fixed order: mask, crosstalk, smoothing, smears,
 * clear film, attenuation. Each step works on the rows as the one before left them, and all of
 * them share one map, in which pixels once marked are passed over by the search for clear film.
 */
#include "retouch/infrared/infrared_filter.h"

#include <cmath>

#include "retouch/infrared/smears.h"

InfraredFilter::InfraredFilter(const DefectLayer& layer, const InfraredScan& scan,
                               const InfraredStatistics& statistics)
    : layer_(layer),
      scan_(scan),
      statistics_(statistics),
      tuning_(deriveTuning(layer.settings, scan, statistics)),
      attenuation_(tuning_, scan) {}

int InfraredFilter::reach() const {
  // A pixel's mean asks for the depths in its window, and each depth for the infrared in its own.
  return 2 * tuning_.windowRadius() + reachOfSmears(tuning_) + int(std::ceil(tuning_.extraSpread));
}

template <class Sample>
DefectMap InfraredFilter::filterBand(ImageView<Sample> visible, InfraredPlane<Sample> infrared, Point origin,
                                     const Progress& progress) const {
  DefectMap map(visible.rows, visible.width, 1);
  clearOutsideMask(map, origin, layer_.mask, DefectCode::excluded);
  if (infrared.isEmpty()) return map;

  // Where crosstalk is strong it is left in, and ClearFilmSearch works with its full tolerance
  // instead.
  if (!tuning_.hasStrongCrosstalk && !statistics_.crosstalk.empty()) {
    removeInfraredCrosstalk(infrared, visible, statistics_.crosstalk);
  }
  if (tuning_.extraSpread > 0) smoothInfraredPlane(infrared, tuning_.extraSpread);
  // The exposed area is given in the picture: a top of 1200 is row 200 in a band that begins at
  // 1000.
  const Rect area = clipRectTo(infrared.valid, offsetRect(statistics_.exposed, -origin.x, -origin.y));
  // This film's own picture shows in the infrared, and would be taken for a smear.
  if (!scan_.isKodachrome) liftSmears(visible, infrared.samples.view(), area, tuning_, scan_, map);
  // Comes after the smears, so that the clear film is measured in rows already freed of them.
  const ClearFilmLevels levels = estimateClearFilmLevels(visible, infrared, area, tuning_,
                                                         scan_.inverse[visible.channels / 2], map, progress);
  attenuation_.correctInfraredAttenuation(visible, infrared.samples.view(), levels, map, progress);
  return map;
}

template DefectMap InfraredFilter::filterBand(ImageView<std::uint8_t>, InfraredPlane<std::uint8_t>, Point,
                                              const Progress&) const;
template DefectMap InfraredFilter::filterBand(ImageView<std::uint16_t>, InfraredPlane<std::uint16_t>, Point,
                                              const Progress&) const;
