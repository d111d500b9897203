#pragma once

#include "firstpicture/painting.h"

// An evening at a mountain lake, one and a half heights wide. Every correction finds something in it: a
// smooth sky, foliage, skin, strong colours, fine lines, deep shadows and bright lights.

constexpr float sceneWidth = 1.5F;
/// The scene ends here; the chart stands below.
constexpr float sceneBottom = 0.9F;

/// Sky, mountains, forest and water.
void paintDistance(Painting& painting);
/// The jetty with two people, the shore with its flowers, and a bough above.
void paintForeground(Painting& painting);
/// Colour patches, skin tones, and greys in steps and as a ramp.
void paintChart(Painting& painting);
