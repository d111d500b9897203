#pragma once

#include <functional>
#include <string>
#include <vector>

#include "imaging/row_source.h"
#include "platform/progress.h"
#include "retouch/defect_layers.h"
#include "retouch/infrared/infrared_scan.h"
#include "settings/device_description.h"

/// What is to be cleaned in a whole picture, and how.
struct DefectRemovalOrder {
  std::vector<DefectLayer> layers;  ///< each works on the result of the one before it
  /// Infrared layers take their threshold and extent from the picture.
  bool isAutomatic = false;
  InfraredScan scan = {};
  std::string scratchFolder = {};
  int bandRows = 0;  ///< 0: as many as suit the width. The result is the same for any number
};

/// The grey or red, green, blue rows of `visible` without dust and scratches. `infrared` has one channel of
/// the same size and depth; it may be null when no layer needs it. All work is done in this call, in scratch
/// pictures; it throws `WorkFailed` or `WorkCancelled`.
Rows removeDefects(Rows visible, Rows infrared, const DefectRemovalOrder& order, Progress& progress);

/// The frame with the pixels of its file. Dust is removed and strokes are cloned there, and the output is
/// scaled afterwards: what is the size of a speck there is an eye in a small picture.
FrameSettings frameAtFileSize(const FrameSettings& frame, const DeviceDescription& device);

/// The road's share in dust removal, for any frame and on any thread, with the masks and preferences of one
/// moment. Both are for the frame's area as it lies in the file.
struct DustRoad {
  std::function<DefectRemovalOrder(const FrameSettings& frame)> removalOf;
  std::function<Rows(const FrameSettings& frame)> infraredOf;
};
