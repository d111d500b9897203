#pragma once

#include <QObject>
#include <functional>
#include <optional>
#include <string>

#include "tonal/curve_editing.h"
#include "tonal/histogram_bars.h"
#include "tonal/tone_tables.h"
#include "workbench/workbench.h"

/// What the tone dialogs need of later modules.
struct ToneLinks {
  /// They serve the tone tables of the current frame.
  std::function<ToneConditions()> toneConditions = [] { return ToneConditions(); };
  /// What the current frame, if it is grey, makes of a colour.
  std::function<GreyValue16()> greyValue = [] { return GreyValue16(); };
  /// The current frame after the image automatic has given every colour its own shadow and highlight.
  std::function<std::optional<FrameSettings>()> withCastRemoved = {};
  std::function<std::string()> statisticsReport = {};
};

/// What all windows with a curve or a histogram share, for as long as the workbench lives.
class ToneTools : public QObject {
  Q_OBJECT
 public:
  /// `activePoints` belong to whoever stores them.
  ToneTools(Workbench& workbench, ActivePoints& activePoints, ToneLinks links = {});

  Workbench& workbench() const { return workbench_; }
  const ToneLinks& links() const { return links_; }
  ActivePoints& activePoints() const { return activePoints_; }

  /// The channels that are edited, as `CurveEdit` names them: the master unless the frame has colours.
  std::uint8_t selection() const;
  /// Only the colours count; none of them means all.
  void select(std::uint8_t selection);

  /// Its mode is a preference; zoom and scale last as long as the picture.
  const HistogramDisplay& histogramDisplay() const { return display_; }
  void setHistogramDisplay(const HistogramDisplay& display);

  /// The colour under the active measuring point, which graphs mark.
  const std::optional<ColorReading>& measuredColor() const { return measured_; }
  void setMeasuredColor(const std::optional<ColorReading>& color);

 signals:
  /// The selection, the display of histograms or the measured colour.
  void changed();

 private:
  Workbench& workbench_;
  ActivePoints& activePoints_;
  ToneLinks links_;
  std::uint8_t colors_ = CurveEdit::allColors;
  HistogramDisplay display_;
  std::optional<ColorReading> measured_;
};
