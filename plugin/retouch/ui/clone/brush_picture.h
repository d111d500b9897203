#pragma once

#include <QImage>

#include "retouch/clone/clone_record.h"

/// A square that shows a brush in black on white, in its middle.
QImage brushPicture(int side, QSize brushSize, const BrushTip& tip);
