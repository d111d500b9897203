#pragma once

#include "colorcorrection/mask_shapes.h"

class QPainter;

// Outlines of masks: black and white stripes, one pixel of the screen wide at every zoom. The painter counts
// in pixels of the picture as it is seen, as that of a tool or an overlay does.

void drawMaskOutline(QPainter& painter, const StoredMask& mask, const MaskPlacement& seen);
