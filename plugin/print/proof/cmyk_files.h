#pragma once

#include <string>
#include <vector>

#include "imaging/row_source.h"
#include "pipeline/source/source_image.h"
#include "platform/progress.h"
#include "print/proof/proof_setup.h"

/// The separated pictures of one proof. They are removed with this object unless it is told to keep them.
class CmykFiles {
 public:
  /// Makes the folder. Throws `WorkFailed` when nothing can be written there.
  explicit CmykFiles(const ProofSetup& proof);
  ~CmykFiles();
  CmykFiles(const CmykFiles&) = delete;
  CmykFiles& operator=(const CmykFiles&) = delete;

  /// Writes 8-bit inks under the picture's name, with a number when that is taken. Throws `WorkFailed` or
  /// `WorkCancelled`.
  void write(const SourceImage& picture, RowSource& inks, Progress& progress);
  void keep() { isKept_ = true; }

  /// Tells the user what was written; it is empty when nothing was.
  std::string report() const;

 private:
  ProofSetup proof_;
  std::string folder_;
  std::vector<std::string> written_;
  bool isKept_ = false;
};
