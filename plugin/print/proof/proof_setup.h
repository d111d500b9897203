#pragma once

#include <memory>
#include <string>

#include "imaging/row_source.h"
#include "print/proof/proof_settings.h"

/// The strip of patches by which a proof is measured.
struct MediaWedge {
  std::string path;
  Image<std::uint8_t> inks;      ///< line-planar cyan, magenta, yellow, black
  double width = 0, height = 0;  ///< millimetres

  /// The inks in 16 bits. The wedge must outlive the rows.
  Rows rows() const;
};

/// Both throw `WorkFailed` with the file's name.
MediaWedge loadMediaWedge(const std::string& path);
/// The profile holds its bytes, so that it stays the same whatever happens to the file.
CblIcmProfile loadReferenceProfile(const std::string& path);

/// The settings with the files that they name. A job and the preview take a copy.
struct ProofSetup {
  ProofSettings settings = {};
  std::shared_ptr<const MediaWedge> wedge = {};
  CblIcmProfile reference = {};

  bool isUsable() const { return wedge && reference.isValid(); }
  bool isOn() const { return settings.isActive && isUsable(); }
};

/// Reads the files that the settings name in `folder`; an empty name stands for none. What can't be used is
/// left out and told in `problem`, and proofing is off then.
ProofSetup loadProofSetup(const ProofSettings& settings, const std::string& folder, std::string& problem);
