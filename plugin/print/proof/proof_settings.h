#pragma once

#include <string>
#include <vector>

#include "colormanagement/transforms/color_transform.h"
#include "settings/stores/record_store.h"

struct ProofSettings {
  std::string wedgeName = "MKV20-";  ///< Both are files in the proofing folder, or what needs none.
  std::string referenceName = "ISOcoated.icc";
  RenderingIntent adaptation = RenderingIntent::perceptual;  ///< to the reference
  RenderingIntent printerIntent = RenderingIntent::perceptual;
  bool simulatesPaper = true;
  bool isActive = false;
  bool writesCmykFiles = false;
  std::string outputFolder = {};

  /// The intent from the reference to the printer.
  RenderingIntent proofIntent() const {
    return simulatesPaper ? RenderingIntent::absoluteColorimetric : RenderingIntent::relativeColorimetric;
  }
  bool operator==(const ProofSettings&) const = default;
};

/// The record has room for so many bytes of the output folder.
constexpr std::size_t longestProofFolder = 259;

/// A missing record, or one of another size, gives the defaults, which write CMYK files to the desktop.
ProofSettings loadProofSettings(const TaggedRecordFile& appStore);
bool saveProofSettings(TaggedRecordFile& appStore, const ProofSettings& settings);

constexpr char drawnWedgeName[] = "Brightlane-Keil";  ///< see `drawMediaWedge`

// These give the names of the folder's files, in their alphabetical order, and then what needs no file there:
// the wedge that the program draws, and the installed free profile by the name that it gives itself.
std::vector<std::string> listMediaWedges(const std::string& folder);
std::vector<std::string> listReferenceProfiles(const std::string& folder);
/// The file of a listed profile.
std::string referenceProfilePath(const std::string& name, const std::string& folder);

/// A name that isn't listed gives way to the first that is.
ProofSettings withListedNames(ProofSettings settings, const std::string& folder);
