/*
 * Shows a panel for each measuring point, with its colour before and after the corrections in a
 * colour space of the user's choice. Nothing read is kept except the reference colours of a
 * comparison: refreshFixedPipetteDialog fetches the points and colours anew after a signal from
 * the workbench, a click on a number or a call from outside. It also passes the active point's
 * colour to the tone tools. A chosen space goes into the preferences and comes back through their
 * change signal.
 */
#include "tonal/ui/pipette/fixed_pipette.h"

#include <algorithm>

#include "settings/preferences.h"
#include "widgets/dialog_items.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/popup.h"

namespace {

constexpr int fixedPipetteTips = 1556, numberTip = 1;

}  // namespace

FixedPipette::FixedPipette(ToneTools& tools, PipetteLinks links)
    : CblDialog(nullptr, "Fixierte Pipette"), tools_(tools), links_(std::move(links)) {
  // Panel ids run on from firstPanel without a gap; lookups and the context menu turn an id into a
  // point by subtraction.
  const auto panelOf = [](int point) { return control<PipettePanel>(firstPanel + point); };
  setContent(table({row({panelOf(0), panelOf(1)}), row({panelOf(2), panelOf(3)})}));
  registerDialogToolTips(*this, fixedPipetteTips,
                         [](int) { return getTableHint(fixedPipetteTips, firstPanel); });
  for (int point = 0; point < mostPoints; ++point) {
    auto* shown = item<PipettePanel>(*this, firstPanel + point);
    setPartHints(*shown, [shown](QPoint place) {
      return shown->numberRect().contains(place) ? std::optional(getTableHint(fixedPipetteTips, numberTip))
                                                 : std::nullopt;
    });
    connect(shown, &PipettePanel::numberClicked, this, [=, this] {
      active_ = point;
      refreshFixedPipetteDialog();
    });
    // A click moves on to the next space and wraps after the last. `links_.spaces` must hold at
    // least one entry, or the remainder has no meaning.
    connect(shown, &PipettePanel::valuesClicked, this,
            [=, this] { chooseSpace(point, (spaceOf(point) + 1) % int(links_.spaces.size())); });
  }
  for (const auto signal :
       {&Workbench::previewChanged, &Workbench::frameChanged, &Workbench::preferencesChanged})
    connect(&tools.workbench(), signal, this, &FixedPipette::refreshFixedPipetteDialog);
  refreshFixedPipetteDialog();
}

void FixedPipette::refreshFixedPipetteDialog() {
  const std::vector<Point> points = links_.points();
  const int count = int(points.size());
  // When points were removed, the last one left becomes active: 3 turns into 1 if two remain. With
  // no points the upper bound is kept at 0, since clamp needs a valid range.
  active_ = std::clamp(active_, 0, std::max(count - 1, 0));
  // The loop reports a colour only for an existing point, so an empty list has to clear the old
  // one here.
  if (count == 0) tools_.setMeasuredColor({});
  for (int point = 0; point < mostPoints; ++point) {
    showDlgItem(*this, firstPanel + point, point < count);
    if (point >= count) continue;
    const std::optional<ColorReading> colors = tools_.workbench().readColor(points[point]);
    item<PipettePanel>(*this, firstPanel + point)->setReadout(readoutOf(point, colors));
    if (point == active_) tools_.setMeasuredColor(colors);
  }
}

void FixedPipette::updateFixedPipetteValues() {
  references_.clear();
  for (const Point point : links_.points()) {
    const std::optional<ColorReading> colors = tools_.workbench().readColor(point);
    // A point without a colour still gets an entry, because readoutOf finds references by the
    // point's index.
    references_.push_back(colors ? std::optional(colors->after) : std::nullopt);
  }
  refreshFixedPipetteDialog();
}

void FixedPipette::endComparison() {
  references_.clear();
  refreshFixedPipetteDialog();
}

int FixedPipette::spaceOf(int point) const {
  // A stored number may lie outside the list of spaces, so it is brought to the nearest valid
  // index.
  return std::clamp(tools_.workbench().preferences().Internal_fixPipColMod.at(point), 0,
                    int(links_.spaces.size()) - 1);
}

void FixedPipette::chooseSpace(int point, int space) {
  // No refresh is called here; the panels follow through preferencesChanged.
  tools_.workbench().editPreferences(
      [=](PreferencesRecord& p) { p.Internal_fixPipColMod.at(point) = space; });
}

PipetteReadout FixedPipette::readoutOf(int point, const std::optional<ColorReading>& colors) const {
  const PipetteLinks::Space& space = links_.spaces.at(spaceOf(point));
  PipetteReadout readout{point + 1, point == active_, space.name, space.labels};
  // Without a colour the panel still gets its number, space name and labels, but no columns.
  if (!colors) return readout;
  const auto onScreen = [&](RgbColor color) {
    // The colour travels through the same conversion as a picture, as a bitmap of one pixel, so
    // the patch matches the preview.
    Bitmap pixel(1, 1, 24);
    fillDib(pixel, color);
    const QRgb shown = tools_.workbench().toScreen(pixel).pixel(0, 0);
    return RgbColor{std::uint8_t(qRed(shown)), std::uint8_t(qGreen(shown)), std::uint8_t(qBlue(shown))};
  };
  const auto addColumn = [&](RgbColor color) {
    PipetteLinks::Numbers numbers = links_.read(color, spaceOf(point));
    readout.columns.push_back({onScreen(color), std::move(numbers.values)});
    // Each column overwrites this, so the last one, the colour after the corrections, decides.
    readout.printedInstead = numbers.printedInstead;
  };
  const ColorReading delivered = links_.asDelivered(*colors, spaceOf(point));
  addColumn(delivered.before);
  // References are missing outside a comparison and for points added during one. Otherwise the
  // remembered colour stands between before and after, making three columns.
  if (point < std::ssize(references_) && references_[point])
    addColumn(links_.asDelivered({colors->before, *references_[point]}, spaceOf(point)).after);
  addColumn(delivered.after);
  if (readout.printedInstead) readout.printedInstead = onScreen(*readout.printedInstead);
  return readout;
}

bool FixedPipette::onContextMenu(int id, QPoint place) {
  const int point = id - firstPanel;
  MenuEntries entries;
  // Entries count from 1 because 0 means that nothing was chosen; the index is taken back by one
  // below.
  for (int index = 0; index < std::ssize(links_.spaces); ++index)
    entries.push_back({index + 1, links_.spaces[index].name, index == spaceOf(point)});
  if (const int chosen = choosePopupEntry(*this, place, entries)) chooseSpace(point, chosen - 1);
  return true;
}
