#pragma once

#include <optional>
#include <vector>

#include "tonal/cast_removal.h"
#include "tonal/level_markers.h"
#include "tonal/ui/graphs/histogram_view.h"
#include "tonal/ui/tone_dialog.h"

/// The levels of the current frame under its histogram: shadow, mid-tones, highlight, the output ranges and
/// the removal of a colour cast.
class HistogramDialog : public ToneDialog {
 public:
  enum Item {
    rightCompression = 1048,
    castNumber = 1049,
    castSlider = 1050,
    displayMode = 1081,
    countScale = 1116,
    leftLevel = 1118,
    rightLevel = 1119,
    leftOutput = 1120,
    rightOutput = 1121,
    leftCompression = 1122,
    leftName = 1124,
    rightName = 1125,
    histogram = 1126,
    midtonesNumber = 1127,
    levelStrip = 1168,
    outputStrip = 1169,
    compressionStrip = 1170,
    zoom = 1171,
    zoomNote = 1172,
    help = 1361,
  };

  explicit HistogramDialog(ToneTools& tools);

 private:
  /// What the counts were taken from.
  struct Counted {
    std::shared_ptr<const Bitmap> picture;
    DoubleRect frameRect;
    float angle = 0;
    bool isInverted = false;
    bool operator==(const Counted&) const = default;
  };

  Node content();
  Node topRow();
  Node levelNumbers();
  Node castRow();
  /// A field for `inRgb`, which is `inCmy` where the axis runs the other way.
  Node levelNumber(Item id, LevelMarker inRgb, LevelMarker inCmy);
  Node strip(Item id, const std::vector<LevelMarker>& markers);
  void moveMarker(ChannelCurveBlock& block, LevelMarker marker, int level) const;

  void showHistogram();
  void showCastDegree();
  void dragHistogramLane(int channel, HistogramView::Marker marker, int level);

  void reset() override;
  void onCommand(int id) override;

  Edit<HistogramDisplay> display_;
  std::optional<CastRemoval> cast_;
  HistogramView* view_ = nullptr;
  Counted counted_;
};
