#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "colormanagement/color_table.h"
#include "pipeline/preview/preview_view.h"
#include "pipeline/run_order.h"

/// The colours of the output or of a press, in the working space. It never changes, and any number of threads
/// may use it.
class SoftProof {
 public:
  SoftProof(const RunOrder& order, const PreviewView& view);

  bool serves(const RunOrder& order, const PreviewView& view) const;
  /// Interleaved pixels, in place.
  void convertRow(ImageView<std::uint8_t> row) const;
  /// It tells the user why the colours stay as they are. The result is empty when all is well.
  const std::string& problem() const { return problem_; }

 private:
  ColorSettings colors_;
  WorkingSpace space_;
  PreviewView view_;
  std::optional<ColorTable<std::uint8_t>> table_;
  std::string problem_;
};
