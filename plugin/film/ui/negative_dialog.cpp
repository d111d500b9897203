#include "film/ui/negative_dialog.h"

#include <QAbstractButton>
#include <QTabBar>
#include <cmath>

#include "film/ui/curves_panel.h"
#include "film/ui/expansion_panel.h"
#include "platform/string_table.h"
#include "settings/preferences.h"
#include "widgets/controls/help_button.h"
#include "widgets/dialog_items.h"

namespace {

enum HelpItem { guide = 1272, movie = 1371 };
constexpr int negativeTips = 1568, guideTopic = 524, movieTopic = 582;

constexpr int exposureSteps = 100, middleExposure = 50;
constexpr double stopsEitherWay = 3;
constexpr int toleranceSteps = 120;

NumberScale exposureScale() {
  return {-stopsEitherWay, stopsEitherWay, 1,
          [](int position) { return (position - middleExposure) * stopsEitherWay / middleExposure; },
          [](double stops) {
            return middleExposure + int(std::lround(stops * middleExposure / stopsEitherWay));
          }};
}

int exposureToSliderPosition(const FrameSettings& frame) {
  return int(std::lround(frame.filmExposure * exposureSteps));
}

void takeExposure(FrameSettings& frame, int position) {
  frame.filmExposure = float(position) / exposureSteps;
}

int sliderPositionOfTolerance(const PreferencesRecord& preferences) {
  return int(
      std::lround(std::sqrt(preferences.Special_NegAuto_Highlight / largestAutoTolerance) * toleranceSteps));
}

}  // namespace

NegativeDialog::NegativeDialog(FilmBench& filmBench) : FilmPanel(filmBench), lists_(*this, filmBench) {
  const auto shownTolerance = [this](const FrameSettings&) {
    return sliderPositionOfTolerance(workbench().preferences());
  };
  const auto isAdjustable = [this](const FrameSettings& shown) {
    return hasAutomaticExpansion(shown) && !bench().isFilmCurveEditing();
  };
  setContent(column(
      {filmGroup(),
       row({label("Auto-Toleranz:"), slider(tolerance, 0, toleranceSteps)
                                         .byDefault(sliderPositionOfTolerance({}))
                                         .showing(edit(), shownTolerance)
                                         .enabledWhen(edit(), isAdjustable)}),
       row({check(castRemoval, "CCR (Farbstich entfernen)").bound(edit(), &FrameSettings::filmMode), space(),
            label(manualNote, "von Hand").shownWhen(edit(), std::not_fn(hasAutomaticExpansion)),
            helpButton(guide, guideTopic), helpButton(movie, movieTopic, "film")}),
       section(details, "Expansion und Kurven",
               {tabs(pages, {page(stringText(Text::expansionTab),
                                  {control<ExpansionPanel>(expansionPage, std::ref(filmBench))}),
                             page(stringText(Text::curvesTab),
                                  {control<CurvesPanel>(curvesPage, std::ref(filmBench))})})}),
       space()}));
  registerDialogToolTips(*this, negativeTips);
  edit().watch(*this, [this](const FrameSettings&) { lists_.show(); });
  connect(&filmBench, &FilmBench::editingChanged, this, &NegativeDialog::showEditing);
}

Node NegativeDialog::filmGroup() {
  Nodes rows = FilmLists::rows();
  rows.push_back(
      row({label("Belichtung:"),
           slider(exposure, 0, exposureSteps)
               .neutral(middleExposure)
               .bound(edit(), exposureToSliderPosition, takeExposure),
           number(exposureNumber, exposureScale())})
          .enabledWhen(edit(), [this](const FrameSettings&) { return bench().curves().size() > 1; }));
  return group("Filmtyp und Belichtung", std::move(rows));
}

void NegativeDialog::onCommand(int id) {
  lists_.onCommand(id);
  if (id != tolerance) return;
  const auto part = float(getSliderFraction(*this, tolerance));
  workbench().editPreferences([=](PreferencesRecord& preferences) {
    preferences.Special_NegAuto_Highlight = part * part * largestAutoTolerance;
  });
}

void NegativeDialog::onChangeSettled(int id) {
  FilmPanel::onChangeSettled(id);
  bench().measureWholeFrame();
}

void NegativeDialog::showEditing() {
  const bool isFree = !bench().isFilmCurveEditing();
  for (const int list :
       {FilmLists::sourceList, FilmLists::makerList, FilmLists::lineList, FilmLists::filmList})
    enableDlgItem(*this, list, isFree);
  item<QWidget>(*this, pages)->findChild<QTabBar*>()->setEnabled(isFree);
  findItem(details)->findChild<QAbstractButton*>({}, Qt::FindDirectChildrenOnly)->setEnabled(isFree);
  edit().showAll();
}
