#pragma once

#include <cmath>
#include <numbers>

#include "pipeline/run_order.h"
#include "platform/record_text.h"

/// Four layers of selective correction, of six and of twelve sectors in turn. Each has a round mask with a
/// soft edge over a fifth of the picture.
inline void addMaskedLayers(RunOrder& order) {
  order.settings.picture.softMaskWidth = 0.05;
  ColorLayerSet& set = order.frame.colorLayers;
  set.count = 4;
  for (int i = 0; i < set.count; ++i) {
    std::vector<Point> corners;
    for (int degrees = 0; degrees < 360; ++degrees) {
      const double angle = degrees * std::numbers::pi / 180;
      corners.push_back(
          {int(400 + 230 * i + 300 * std::cos(angle)), int(350 + 100 * i + 300 * std::sin(angle))});
    }
    const std::string name = std::to_string(i);
    order.records.masks[name] = {{0, 0, 1500, 1000}, Region::fromPolygon(corners)};
    ColorLayer& layer = set.layers[i];
    layer = {.enabled = 1, .kind = i % 2 == 0 ? SelectiveKind::sixSectors : SelectiveKind::twelveSectors};
    layer.sixSectorValues.fill(10);
    layer.twelveSectorValues.fill(10);
    textToField(name, layer.maskName);
  }
}
