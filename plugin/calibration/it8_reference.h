#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "colormanagement/calibration.h"

enum class TargetKind {
  it8,    ///< 12 x 22 patches and a grey scale
  wmPro,  ///< 10 x 14 patches, for cameras
};

/// The true colours of a batch of targets. XYZ has Y = 100 for white.
struct It8ReferenceData {
  bool hasXyz = false, hasLab = false;
  It8Calibration::Patches<It8PatchEntry> patches{};  ///< rows A to L, then the grey steps GS1 to GS22
  It8PatchEntry gs0, gs23;
  bool kodachrome = false;
};

/// Reads a CGATS text. It gives nothing when it has no colours, or lacks patches of an IT8 target.
std::optional<It8ReferenceData> parseIt8Reference(std::string_view text, TargetKind kind);
std::optional<It8ReferenceData> readIt8ReferenceFile(const std::string& path, TargetKind kind);

// Reference files are kept by the names of their targets, such as "R151101.txt".

/// Tells where the user may put them; ends with '/'.
std::string referenceFolder();
/// Tells where the program sorts this one in.
std::string sortedReferenceFolder(const std::string& fileName);
/// Its path; one that lies in `referenceFolder` is sorted in on the way.
std::optional<std::string> findReferenceFile(const std::string& fileName);
/// Copies a file that the user has chosen to where `fileName` belongs, and gives the path to read.
std::string keepReferenceFile(const std::string& chosen, const std::string& fileName);
