#pragma once

/// What the user has chosen for the image automatic and the frame finder.
struct AutomaticSettings {
  /// So many thousandths of the pixels may lie beyond a point, or it lies so many levels further inside.
  struct Threshold {
    int value = 0, ofCameraFile = 0;
    bool isLevels = false;  ///< both are
    bool operator==(const Threshold&) const = default;
  };
  Threshold black{0, 1}, white{2, 6};
  int shadowTarget = 2, highlightTarget = 2;  ///< what the points become: percent from black and from white
  double lightening = 30, darkening = 30;  ///< of dark and bright pictures: percent of the way to middle grey
  bool keepsCast = true;
  int castRemoval = 100;  ///< percent
  bool addsContrast = true, addsContrastToFilm = false;
  int marginPercent = 10;  ///< of a frame that no measurement looks at
  bool measuresLargePreview = false;
  int foundFrameInset = 0;  ///< see `FramePlacing`

  bool operator==(const AutomaticSettings&) const = default;
};
