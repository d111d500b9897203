#include "film/ui/expansion_panel.h"

#include "colorcorrection/ui/wheel/color_wheel.h"
#include "platform/string_table.h"
#include "settings/preferences.h"
#include "widgets/dialog_items.h"

namespace {

constexpr int expansionTips = 1569;
constexpr RecordType presetType = "NgDt";
constexpr std::uint8_t allChannels = 15;

/// What a usual film covers with 8 bits.
constexpr FilmParameters usualFilmRange{{{20 / 255.f, 120 / 255.f},
                                         {30 / 255.f, 170 / 255.f},
                                         {20 / 255.f, 120 / 255.f},
                                         {16 / 255.f, 100 / 255.f}}};

}  // namespace

ExpansionPanel::ExpansionPanel(FilmBench& filmBench) : FilmPanel(filmBench) {
  setContent(content());
  registerDialogToolTips(*this, expansionTips);
  presets_ = &PresetList::attach(*this, presets, workbench(), expansionPresets());

  auto* view = item<HistogramView>(*this, histogram);
  connect(view, &HistogramView::markerPressed, this, [this] { atPress_ = parameters(); });
  connect(view, &HistogramView::markerDragged, this, &ExpansionPanel::dragMarker);
  connect(view, &HistogramView::markerReleased, this, [this] { onChangeSettled(histogram); });
  connect(&filmBench, &FilmBench::measured, this, [this] {
    pending_.reset();
    computeExpansionHistogram();
  });
  edit().watch(*this, [this](const FrameSettings&) { refreshExpansionPanel(); });
}

Node ExpansionPanel::content() {
  const auto isHighBit = [this](const FrameSettings&) { return bench().isHighBit(); };
  return column(
      {control<HistogramView>(histogram, QSize(250, 150)).atLeast(0, 130),
       row({label(leftLabel), space(), toolButton(zoomOut, "zoom-out").small().shownWhen(edit(), isHighBit),
            toolButton(swapSides, "mirror-left-right").small(),
            toolButton(zoomIn, "zoom-in").small().shownWhen(edit(), isHighBit), space(), label(rightLabel)}),
       row({control<CblColorWheel>(leftWheel), control<CblColorWheel>(rightWheel)})
           .shownWhen(edit(), isHighBit),
       combo(presets),
       row({check(isAutomatic, "Automatisch")
                .showing(edit(), hasAutomaticExpansion)
                .shownWhen(edit(), isHighBit),
            button(apply, "Übernehmen").shownWhen(edit(), std::not_fn(isHighBit)), space(),
            button(runAutomatic, "Auto"), button(reset, "Reset")})});
}

Presets ExpansionPanel::expansionPresets() {
  return {.type = presetType,
          .current = [this] { return expansionPresetOf(parameters(), bench().isHighBit()); },
          .apply =
              [this](const RecordBytes& preset) {
                if (const auto stored = readExpansionPreset(preset, bench().isHighBit()))
                  changeParameters(*stored);
                onChangeSettled(presets);
              },
          .namePrompt = Text::negativePresetPrompt,
          .namePrefix = stringText(Text::negativePresetPrefix),
          .saveText = Text::saveNegativePreset};
}

void ExpansionPanel::onCommand(int id) {
  switch (id) {
    case leftWheel:
    case rightWheel:
      return takeFilmParametersFromWheels();
    case swapSides:
      return workbench().editPreferences(
          [isRgb = isRgbModel()](auto& preferences) { preferences.General_Colour_Model_RGB = !isRgb; });
    case isAutomatic:
      return isItemChecked(*this, isAutomatic) ? runAutoExpansion() : applyParameters(parameters());
    case runAutomatic:
      return runAutoExpansion();
    case reset:
      if (bench().isHighBit())
        workbench().editPreferences(
            [](auto& preferences) { preferences.Special_NegAuto_Highlight = largestAutoTolerance; });
      return changeParameters(startingRange());
    case apply:
      parameters() == bench().findFilmParameters() ? followAutomatic() : applyParameters(parameters());
      return bench().fitTonesToFilm();
    case zoomIn:
    case zoomOut:
      for (const int wheel : {leftWheel, rightWheel}) {
        WheelColor& color = item<CblColorWheel>(*this, wheel)->change();
        id == zoomIn ? color.zoomIn() : color.zoomOut();
      }
  }
}

void ExpansionPanel::onChangeSettled(int id) {
  FilmPanel::onChangeSettled(id);
  // A wheel goes on speaking of the same pixel.
  if (id != leftWheel && id != rightWheel) findReferenceLevels();
}

const FilmParameters& ExpansionPanel::startingRange() const {
  return bench().isHighBit() ? wholeFilmRange : usualFilmRange;
}

void ExpansionPanel::changeParameters(const FilmParameters& changed) {
  if (changed == parameters()) return;
  if (bench().isHighBit()) return applyParameters(changed);
  pending_ = changed;
  refreshExpansionPanel();
  presets_->selectMatching();
}

void ExpansionPanel::applyParameters(FilmParameters applied) {
  pending_.reset();
  edit().change([&](FrameSettings& changed) {
    changed.filmParameters = applied;
    changed.filmConversionFlag = 1;
  });
}

/// With 8 bits the ranges wait to be applied, since the frame's tones must be found anew then.
void ExpansionPanel::runAutoExpansion() {
  if (bench().isHighBit()) return followAutomatic();
  changeParameters(bench().findFilmParameters());
}

void ExpansionPanel::followAutomatic() {
  pending_.reset();
  edit().change([](FrameSettings& changed) { changed.filmConversionFlag = 0; });
  bench().measureWholeFrame();
}

/// The shadows of the positive are the high end of the film.
void ExpansionPanel::dragMarker(int channel, HistogramView::Marker marker, int level) {
  const MarkerScale scale(bench().negative());
  const auto end = marker == HistogramView::shadowMarker ? &FilmRange::high : &FilmRange::low;
  const int distance = level - scale.positionOf(atPress_[channel].*end);
  changeParameters(moveFilmMarker(atPress_, channel, end, distance, scale));
}

void ExpansionPanel::takeFilmParametersFromWheels() {
  if (!references_) return;
  const auto colorOf = [this](int wheel) {
    const auto [red, green, blue] = item<CblColorWheel>(*this, wheel)->getColor();
    return FilmColor{red, green, blue};
  };
  changeParameters(wheelColoursToFilmParameters(parameters(), {colorOf(lightWheel()), colorOf(darkWheel())},
                                                *references_));
  showFilmParametersOnWheels();
}

void ExpansionPanel::showEvent(QShowEvent* event) {
  FilmPanel::showEvent(event);
  computeExpansionHistogram();
}

void ExpansionPanel::computeExpansionHistogram() {
  if (!isVisible()) return;
  const FrameHistograms measured =
      buildFrameHistograms(workbench().preview(), frame().scanRect(),
                           {.gamma = MarkerScale(bench().negative()).gamma, .reversed = true});
  DibHistograms counts;
  const std::array targets{&counts.luminance, &counts.red, &counts.green, &counts.blue};
  for (std::size_t channel = 0; channel < targets.size(); ++channel) {
    const std::size_t read = isMonochromeFilm(frame()) ? monochromeColor + 1 : channel;
    std::ranges::copy(measured.counts[read], targets[channel]->begin());
  }
  counts.average = counts.luminance;
  item<HistogramView>(*this, histogram)->setCounts(counts);
  findReferenceLevels();
}

void ExpansionPanel::findReferenceLevels() {
  if (bench().isHighBit()) {
    const bool isMonochrome = isMonochromeFilm(frame());
    SampleRange limits{{0, 0, 0}, {65535, 65535, 65535}};
    for (int color = 0; color < 3; ++color) {
      if (isMonochrome && color != monochromeColor) continue;
      limits.low[color] = std::uint16_t(parameters()[color + 1].low * 65535 + 0.5f);
      limits.high[color] = std::uint16_t(parameters()[color + 1].high * 65535 + 0.5f);
    }
    references_ = findDarkestAndBrightest(workbench().preview(), frame().scanRect(), limits);
    if (references_ && isMonochrome) {
      for (Rgb16* sample : {&references_->darkest, &references_->brightest})
        sample->fill(std::uint16_t((*sample)[monochromeColor]));
    }
  }
  refreshExpansionPanel();
}

void ExpansionPanel::refreshExpansionPanel() {
  auto* view = item<HistogramView>(*this, histogram);
  view->setHistogramStyle({{.mode = HistogramMode::stacked}, allChannels, isRgbModel()});
  const MarkerScale scale(bench().negative());
  for (int channel = 0; channel < std::ssize(parameters()); ++channel) {
    const FilmRange range = parameters()[channel];
    view->setLaneMarkers(channel, {{scale.positionOf(range.high), scale.positionOf(range.low)}});
  }
  setDlgItemText(*this, leftLabel, stringText(isRgbModel() ? Text::shadows : Text::highlights));
  setDlgItemText(*this, rightLabel, stringText(isRgbModel() ? Text::highlights : Text::shadows));
  enableDlgItem(*this, apply, parameters() != frame().filmParameters);
  enableDlgItem(*this, reset, bench().isHighBit() || parameters() != startingRange());
  showFilmParametersOnWheels();
}

void ExpansionPanel::showFilmParametersOnWheels() {
  const auto colors = references_ ? filmParametersToWheelColours(parameters(), *references_) : std::nullopt;
  if (!colors) return;
  for (const auto& [id, color] : {std::pair{lightWheel(), colors->light}, {darkWheel(), colors->dark}}) {
    // Near grey, rounding alone would throw the hue about under the user's hand.
    constexpr double rounding = 1e-4;
    auto* wheel = item<CblColorWheel>(*this, id);
    const auto [red, green, blue] = wheel->getColor();
    if (std::hypot(red - color[0], green - color[1], blue - color[2]) > rounding)
      wheel->change().setColor({color[0], color[1], color[2]});
  }
}
