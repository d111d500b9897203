#pragma once

#include <cstdint>
#include <cstring>
#include <optional>

#include "imaging/geometry/region.h"
#include "imaging/image.h"

enum class DefectCode : std::uint8_t {
  clean,
  defect,      ///< to be filled from its surroundings
  whitened,    ///< the same, but it can't become darker: a negative's dust hides how bright it was
  texture,     ///< looks like a defect, but lies in a busy part of the picture
  repaired,    ///< was covered in part and has been mended
  brightened,  ///< the same, by too little to show it
  excluded,    ///< unknown, so no source for filling either
};

constexpr bool isToFill(DefectCode code) {
  return code == DefectCode::defect || code == DefectCode::whitened;
}

/// What was found, for each pixel.
using DefectMap = Image<DefectCode>;
using DefectMapView = ImageView<const DefectCode>;

/// Gives `code` to everything within `radius` of the pixels that have it.
void dilateMap(DefectMap& map, int radius, DefectCode code);

/// Gives `code` to the pixels outside the mask, if there is one. `origin` is the map's place in the picture.
void clearOutsideMask(DefectMap& map, Point origin, const std::optional<Region>& mask,
                      DefectCode code = DefectCode::clean);

/// Calls `use(x)` for the places of a row that have `code`; fast where they are few.
template <class Use>
void forEachCode(std::span<const DefectCode> row, DefectCode code, Use&& use) {
  const DefectCode *place = row.data(), *end = place + row.size();
  while ((place = static_cast<const DefectCode*>(std::memchr(place, int(code), std::size_t(end - place))))) {
    use(int(place++ - row.data()));
  }
}
