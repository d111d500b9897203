#pragma once

#include "tonal/expert_rows.h"
#include "tonal/ui/tone_tools.h"
#include "workbench/correction_dialog.h"

/// The tones of the current frame as numbers, with a column for each channel.
class ExpertDialog : public CorrectionDialog {
 public:
  enum Item {
    resetButton = 1073,
    cancel = 1074,
    ok = 1075,
    firstHeading = 1094,
    colorModel = 1098,
    graph = 1099,
    curvePanel = 1101,
    statistics = 1110,
    help = 1367,
  };
  /// All rows but those of the fixpoints, or only those.
  enum class Mode { tones, fixpoints };

  ExpertDialog(ToneTools& tools, Mode mode);

  /// Channel 0 is the master.
  static int expertFieldId(int row, int channel);

 private:
  struct Cell {
    int row, channel;
  };

  bool isRgbModel() const { return workbench().isRgbModel(); }
  bool isInEffect(int channel) const;
  std::vector<int> shownRows() const;
  std::optional<Cell> cellOf(int id) const;

  Node content();
  Node headings();
  Node numbers(int row);
  std::optional<std::string> tipOf(int id) const;
  void showGraph();

  void typeIntoRow(int digit);
  void saveStatisticsReport();
  void reset() override;
  void onCommand(int id) override;

  ToneTools& tools_;
  Mode mode_;
  ExpertRows rows_;
};
