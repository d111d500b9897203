#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "settings/frame_settings.h"
#include "tonal/gamma_table.h"

/// What decides a tone table besides the frame: the source, the preferences, and the curves that film
/// conversion, calibration and camera development add. A function that is not set adds nothing.
struct ToneConditions {
  ToneGamma gamma;
  bool calibrated = false;     ///< the colours pass the grey-step curves of the calibration
  bool highBitSource = false;  ///< more than 8 bits for each sample
  bool negative = false;       ///< the frame is a negative
  bool invertNegative = true;  ///< the tables turn a negative into a positive
  bool genericFilm = false;    ///< the source offers film types and the generic one is chosen
  bool shortShoulder = false;  ///< white is reached 10 levels above the highlight point
  bool cameraRawDevelopment = false;
  /// Used for a negative whose frame has no film range; parts of full scale before the gamma.
  std::array<FilmRange, 4> defaultFilmRange{{{0, 1}, {0, 1}, {0, 1}, {0, 1}}};

  using Table = std::span<std::uint16_t>;

  /// Points of a colour's grey-step curve: x from 0 to `count`, y from 0 to `range`. Colours are 0 to 2.
  std::function<std::vector<DoublePoint>(int count, int range, int color)> greyStepCurvePoints;
  /// Fills the table with the picture file's own curve, false when it has none.
  std::function<bool(Table table, int color)> transferTable;
  /// Fills the entries from `x0` to `x1` with the film curve, or a line without one, from `y0` to `y1`;
  /// `gamma` 0 means none.
  std::function<void(Table table, double x0, double x1, double y0, double y1, int channel,
                     const FrameSettings& frame, double gamma)>
      buildFilmCurve;
  /// Puts the film curve before a table of 256 or 65,536 entries.
  std::function<void(Table table, const FrameSettings& frame, int channel)> applyFilmCurve;
  /// Sends the values of a table, which has as many levels as entries, through the camera's tone curve.
  std::function<void(double curveValue, Table table, int channel, double exposure)> applyCameraToneCurve;
  std::function<void(Table table)> applyCameraGammaAdjust;
};

// Channels are 0 for the master curve, 1 to 3 for red, green and blue. A table that needs the calibration
// throws `DataError` when that has no grey steps.

/// Gamma and tone curve in one table of `length` entries for samples of 0 to 65,535.
std::vector<std::uint16_t> buildToneCurve16(int channel, const FrameSettings& frame,
                                            const ToneConditions& conditions, int length = 65536);
std::vector<std::uint8_t> buildToneCurve8(int channel, const FrameSettings& frame,
                                          const ToneConditions& conditions, int length = 65536);

/// The tone curve alone, 256 entries, for pictures that are already encoded with the gamma.
std::vector<std::uint8_t> buildGradationTable(int channel, const FrameSettings& frame,
                                              const ToneConditions& conditions);
std::vector<std::uint8_t> buildGradationTableNoFixpoints(int channel, const FrameSettings& frame,
                                                         const ToneConditions& conditions);

/// The table that comes before the tone curve: gamma, calibration and inversion, as the conditions ask.
std::vector<std::uint16_t> buildToneGammaTable(int count, int channel, const FrameSettings& frame,
                                               const ToneConditions& conditions);
/// The gamma table followed by the channel's grey-step curve.
std::vector<std::uint16_t> buildComposedGammaTable(int count, int channel, const ToneConditions& conditions);
