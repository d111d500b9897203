#pragma once

#include <memory>

#include "pipeline/image_run.h"

/// The road for a dialog's details, in the working space. It keeps the pixels that it read last, so that
/// another setting of a filter needs neither the file nor the colour conversion again. Copies share them, on
/// any threads.
class DetailRoad {
 public:
  explicit DetailRoad(RunOrder order);

  /// Works as `prepareImageRun`, with this frame in the order.
  Rows operator()(const FrameSettings& frame, Progress& progress) const;

 private:
  struct Memory;
  RunOrder order_;
  std::shared_ptr<Memory> memory_;
};
