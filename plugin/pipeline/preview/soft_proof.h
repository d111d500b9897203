#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "colormanagement/color_table.h"
#include "pipeline/run_order.h"

/// The colours of the output, in the working space. It never changes, and any number of threads may use it.
class SoftProof {
 public:
  SoftProof(const RunOrder& order, unsigned outputChannels);

  bool serves(const RunOrder& order, unsigned outputChannels) const;
  /// Interleaved pixels, in place.
  void convertRow(ImageView<std::uint8_t> row) const;
  /// For the user: why the colours stay as they are. Empty when all is well.
  const std::string& problem() const { return problem_; }

 private:
  PreferencesRecord preferences_;
  WorkingSpace space_;
  unsigned channels_;
  std::optional<ColorTable<std::uint8_t>> table_;
  std::string problem_;
};
