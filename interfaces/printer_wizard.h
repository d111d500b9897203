#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "interfaces/dialog_library.h"

class QWidget;

// What the library `marld` offers for printer profiles. The wizard prints the target and builds the profile;
// the caller opens the scan and measures it. The wizard waits for an answer to each of those two requests.

struct PrinterWizardBlock {
  /// It gets `startPrescan`, `startMeasuring` and `guideMovie`.
  BridgeCallback callback = {};
  /// The wizard stays above this window, and goes with it.
  QWidget* owner = nullptr;
  std::string ownerTitle = {};  ///< It is printed on the target.
  bool hasGuideMovie = false;
};

enum class ScanResult : std::int32_t { opened = 0, none = 1 };
using MeasuredLab = std::array<double, 3>;

/// `createPrinterWizard` shows a new wizard, or brings the one that is open to the front. Null stands for an
/// empty block.
using PrinterWizardBlockExport = void(const PrinterWizardBlock* block);
/// `signalScanIsFinishedToPrinterWizard` answers `startPrescan`.
using ScanFinishedExport = void(ScanResult result);
/// `sentLabToPrinterWizard` answers `startMeasuring` with a colour for each patch. They are all 0 when the
/// frame holds no target, and there are none when the user has cancelled or knows of a failure already.
using MeasuredLabExport = void(const MeasuredLab* colors, std::int32_t count);
/// `mayEndPrinterWizard` is called before the owner ends. It asks the user about a profile that has been
/// edited and not saved, and answers false when the user wants to keep it.
using MayEndWizardExport = bool();
