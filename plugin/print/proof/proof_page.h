#pragma once

#include <functional>
#include <string>

#include "print/page/page.h"
#include "print/proof/proof_setup.h"

struct ProofLegend {
  std::string printerName, printerProfilePath;
  /// Names the profile that the colours of a picture are taken from.
  std::function<std::string(const std::string& path)> profileNameOf;
  /// The screen says so when the wedge is wider than the paper. The print just cuts it.
  bool isForScreen = false;
};

/// What a proof adds to a page: the wedge at the bottom of the printable area, as a picture with the wedge's
/// path, and the legend above it. The set-up must be on.
Page proofAnnotationsOf(const Page& page, const ProofSetup& proof, const ProofLegend& legend);
