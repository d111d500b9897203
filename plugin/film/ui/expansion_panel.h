#pragma once

#include <optional>

#include "film/expansion.h"
#include "film/ui/film_panel.h"
#include "tonal/ui/graphs/histogram_view.h"
#include "workbench/preset_list.h"

/// The part of the scale that the film covers in each channel. With more than 8 bits a change acts at once;
/// with 8 it waits to be applied.
class ExpansionPanel : public FilmPanel {
 public:
  enum Item {
    histogram = 1317,
    leftLabel = 1318,
    leftWheel = 1319,
    rightWheel = 1321,
    rightLabel = 1323,
    swapSides = 1324,
    presets = 1325,
    runAutomatic = 1326,
    reset = 1327,
    isAutomatic = 1328,
    apply = 1329,
    zoomIn = 1348,
    zoomOut = 1349
  };
  explicit ExpansionPanel(FilmBench& bench);

 private:
  Node content();
  Presets expansionPresets();
  const FilmParameters& parameters() const { return pending_ ? *pending_ : frame().filmParameters; }
  /// "Reset" goes back to it.
  const FilmParameters& startingRange() const;
  void changeParameters(const FilmParameters& parameters);
  void applyParameters(FilmParameters parameters);
  void runAutoExpansion();
  void followAutomatic();
  void takeFilmParametersFromWheels();
  void dragMarker(int channel, HistogramView::Marker marker, int level);

  void computeExpansionHistogram();
  void findReferenceLevels();
  void refreshExpansionPanel();
  void showFilmParametersOnWheels();
  /// As in all histograms, the lights are then on the right.
  bool isRgbModel() const { return workbench().isRgbModel(); }
  int lightWheel() const { return isRgbModel() ? rightWheel : leftWheel; }
  int darkWheel() const { return isRgbModel() ? leftWheel : rightWheel; }

  void onCommand(int id) override;
  void onChangeSettled(int id) override;
  void showEvent(QShowEvent* event) override;

  std::optional<FilmParameters> pending_;
  FilmParameters atPress_{};
  std::optional<DarkestAndBrightest> references_;
  PresetList* presets_ = nullptr;
};
