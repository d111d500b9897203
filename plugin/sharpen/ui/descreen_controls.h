#pragma once

#include <optional>

#include "workbench/correction_dialog.h"

/// The switch that detects the screen and the unit's button are the dialog's to answer.
Node descreenGroup(FrameEdit& edit, const Workbench& workbench);

/// Gives the frame a screen frequency, as far as the picture can hold it.
void chooseScreenFrequency(FrameSettings& frame, int linesPerInch, const PictureFacts& picture);

/// Work for another thread: measures the screen around a place of the current frame, in lines per inch.
std::function<std::optional<double>(Progress&)> screenDetectionAt(DoublePoint place,
                                                                  const Workbench& workbench);
