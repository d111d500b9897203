#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "pipeline/run_order.h"
#include "platform/progress.h"
#include "print/job/device_colors.h"
#include "print/job/print_document.h"
#include "print/page/page.h"
#include "print/proof/proof_setup.h"

class CmykFiles;

/// Gives the order for the whole of a picture, or throws `WorkFailed`. It is called on workers.
using PictureOrders = std::function<RunOrder(const std::string& path, Progress& progress)>;

/// Pages and all that printing them needs. Nothing in it changes while the job lasts.
struct PrintJob {
  std::string title = "Brightlane Print";
  std::vector<Page> pages = {};
  PictureOrders orderFor = {};
  PrintColors colors = {};
  /// While it is on, a printer gets a proof, for which it needs its profile. A file never does.
  ProofSetup proof = {};
  std::string scratchFolder = {};
};

/// A proof also writes its separated pictures into `cmykFiles`, if there are any.
PrintDocument documentOf(PrintJob job, std::shared_ptr<CmykFiles> cmykFiles = {});

/// The name that a proof's legend gives to the profile of a plain order's picture.
std::string sourceProfileName(const RunOrder& order, const CblIcmProfile& defaultProfile);
