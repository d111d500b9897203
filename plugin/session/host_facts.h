#pragma once

#include "interfaces/acquire.h"

/// What settings depend on of the program that has loaded the plug-in.
struct HostFacts {
  std::uint32_t signature = host_signature::launcher;
  bool showsColors = false;  ///< it offers to display pixels in true colours
  HostMonitor monitor{};
  std::int16_t (*colorServices)(ColorServicesInfo*) = nullptr;
  HostDisplayPixels displayPixels = nullptr;

  /// Our own launcher, in any of its modes.
  bool isStandaloneHost() const {
    return signature == host_signature::launcher || isHotFolderHost() || isDirectHost();
  }
  bool isHotFolderHost() const { return signature == host_signature::hotFolderLauncher; }
  bool isDirectHost() const { return signature == host_signature::directLauncher; }
  /// Takes the samples of a pixel side by side, and neither L*a*b* nor CMYK.
  bool isHostPPUB() const { return signature == host_signature::interleavedPixels; }
};
