#pragma once

#include <vector>

#include "autodetect/finder/edge_lines.h"
#include "autodetect/finder/turned_box.h"

/// The pictures of a strip of 35 mm film that lies along the plane's longer side. They stand at one pitch, so
/// that a nearly empty one keeps its place between the others.
std::vector<TurnedBox> followFilmStrip(const LightnessPlane& plane, double pixelsPerMm);
