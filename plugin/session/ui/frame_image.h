#pragma once

#include <QImage>

#include "pipeline/run_order.h"

class QWidget;

/// The finished frame for a drag or the clipboard, with progress. The result is null for 16 bits, L*a*b* and
/// CMYK, after a cancel, and after a failure, which the user is told.
QImage renderFrameImage(QWidget* owner, const RunOrder& order);
