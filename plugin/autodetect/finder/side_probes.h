#pragma once

#include <array>
#include <optional>

#include "autodetect/finder/turned_box.h"
#include "imaging/bitmap.h"

/// Red, green and blue, 0 to 255.
using ProbedColor = std::array<float, 3>;

/// The colour at any place of a colour bitmap; nothing outside it.
std::optional<ProbedColor> colorBetweenPixels(const Bitmap& bitmap, DoublePoint place);
/// The mean of its channels.
std::optional<float> lightnessBetweenPixels(const Bitmap& bitmap, DoublePoint place);
/// Two colours differ by as much as their most different channel.
float colorDifference(const ProbedColor& a, const ProbedColor& b);

struct SideProbing {
  double outside = 2.5, inside = 3;  ///< pixels from the side at which a probe begins and gives up
  float contrast = 10;               ///< levels that make an edge
  double smallestShare = 0.3;        ///< of its probes must meet an edge for a side to move
  bool passesShadows = false;
};

struct RefinedBox {
  TurnedBox box;
  double support = 0;  ///< the share of its outline that lies on an edge
};

/// Moves the sides of a box onto the edges next to them, to a fraction of a pixel. Angle and sides are
/// medians, so that neither dust nor a stretch without an edge moves them.
RefinedBox refineSides(const Bitmap& bitmap, const TurnedBox& box, const SideProbing& probing);
