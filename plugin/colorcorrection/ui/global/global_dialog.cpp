/*
 * Edits the cast of a frame's tone ranges with sliders, arrows and a colour wheel, and shows the
 * resulting curve and levels. Slider edits, arrows and wheel go through sliders_ to applySliders,
 * which notes an undo step, keeps the values in values_ and writes them into the frame. Clicks on
 * ranges go through selectRanges, which changes the selection and then either reads the sliders
 * from the frame or applies the present ones. The watch on the frame calls showCorrection, which
 * draws everything from the frame and values_, so the two have to change together.
 */
#include "colorcorrection/ui/global/global_dialog.h"

#include <QAbstractButton>
#include <QEvent>
#include <QLabel>

#include "colorcorrection/ui/global/cast_wheel.h"
#include "colorcorrection/ui/wheel/color_painting.h"
#include "platform/string_table.h"
#include "tonal/level_numbers.h"
#include "tonal/ui/graphs/gradation_curves.h"
#include "widgets/controls/help_button.h"
#include "widgets/dialog_items.h"
#include "widgets/input/held_keys.h"
#include "widgets/windows/hints.h"

namespace {

constexpr int globalHelp = 576, globalTips = 226, globalPosition = 7;
constexpr int reach = CastSliders::reach;
/// The bits of red, green and blue.
constexpr std::uint8_t allColors = 14;

// The button ids are listed singly because they form no series: red has 1223 and 1112.
struct Channel {
  const char *ink, *light;
  int lessButton, moreButton;
};
constexpr std::array<Channel, 3> channels{
    {{"Cyan", "Rot", 1223, 1112}, {"Magenta", "Grün", 1224, 1225}, {"Gelb", "Blau", 1226, 1227}}};
constexpr std::array<const char*, 3> rangeNames{"¼-Töne", "½-Töne", "¾-Töne"};

/// Its own wish would make the dialog wider than the palette.
void takeWhatIsLeft(QWidget& control) {
  control.setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
}

void centreInCell(QWidget& text) {
  // The cast is unchecked, so only labels may be passed here.
  static_cast<QLabel&>(text).setAlignment(Qt::AlignCenter);
  takeWhatIsLeft(text);
}

/// A click leaves Enter to OK.
Node rangeButton(int id, const char* text) {
  return button(id, text).with(takeWhatIsLeft).with([](QWidget& control) {
    control.setFocusPolicy(Qt::TabFocus);
  });
}

Node arrow(int id, const char* art) {
  return toolButton(id, art).small().with([](QWidget& control) {
    auto& button = static_cast<QAbstractButton&>(control);
    button.setAutoRepeat(true);
    button.setAutoRepeatInterval(30);
    button.setFocusPolicy(Qt::NoFocus);  // The Tab key goes on to the next number.
  });
}

/// A double click on a range means all of them.
class DoubleClickWatcher : public QObject {
 public:
  explicit DoubleClickWatcher(CblDialog& dialog) : QObject(&dialog), dialog_(dialog) {}

  // The first click of the pair has already selected its range and read that range's cast into the
  // sliders, so the command spreads this cast over all ranges. With Shift the event goes on to the
  // button, because Shift clicks toggle single ranges.
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::MouseButtonDblClick || isShiftHeld()) return false;
    dialog_.sendCommand(GlobalCorrectionDialog::allRanges);
    return true;
  }

 private:
  CblDialog& dialog_;
};

}  // namespace

// The sliders start from what the frame holds, so opening the dialog shows its correction without
// writing to it.
GlobalCorrectionDialog::GlobalCorrectionDialog(Workbench& workbench, int& stepSize)
    : CorrectionDialog(workbench,
                       {.title = stringText(Text::globalCorrectionTitle), .position = globalPosition}),
      stepSize_(stepSize),
      values_(slidersOfFrame(frame(), stepSize)),
      sliders_(
          [this]() -> auto& { return values_; },
          [this](const CastSliders& sliders) { applySliders(sliders); }) {
  setContent(content());
  keepValue(values_);
  edit().watch(*this, [this](const FrameSettings&) { showCorrection(); });
  // The dialog is the watcher's parent and deletes it.
  auto* watcher = new DoubleClickWatcher(*this);
  for (int range = 0; range < std::ssize(toneRanges); ++range)
    findItem(firstRange + range)->installEventFilter(watcher);
  registerDialogToolTips(*this, globalTips, [](int id) {
    // The nine levels have the ids 1173 to 1181. Those from 1174 on share the hint of the first;
    // the first itself and all other ids get nothing from here.
    return id > firstLevel && id < curveView ? std::optional(getTableHint(globalTips, firstLevel))
                                             : std::nullopt;
  });
}

Node GlobalCorrectionDialog::content() {
  return column(
      {row({control<CastWheel>(wheel).stretched(),
            control<CurveGraph>(curveView, QSize(146, 146)).stretched()})
           .stretched(),
       sliderRow(0), sliderRow(1), sliderRow(2),
       row({label("Schritte:"),
            combo(stepSizeCombo, {"Groß", "Mittel", "Fein"}).bound(sliders_, &CastSliders::stepSize), space(),
            helpButton(help, globalHelp)}),
       separator(), levelTable(), separator(), correctionButtons()});
}

// The ramp leads from the ink over grey to the opposite light: channel 1 gives 300, magenta, and
// 120, green. The slider ids 1169 to 1171 end right before that of the wheel, so there is no room
// for a fourth channel.
Node GlobalCorrectionDialog::sliderRow(int channel) {
  const auto& [ink, light, less, more] = channels[channel];
  return row({label(ink), arrow(less, "back"),
              slider(firstSlider + channel, -reach, reach)
                  .with(takeWhatIsLeft)
                  .stretched()
                  .ramp({hueSwatch(120 * channel + 180), Qt::gray, hueSwatch(120 * channel)})
                  .bound(
                      sliders_, [channel](auto& sliders) -> auto& { return sliders.positions[channel]; }),
              arrow(more, "forward"), label(light).atLeast(30), number(firstNumber + channel)});
}

// The ids run row by row: firstLevel + 4 is channel 1 and range 1, green in the half tones. The
// colours begin at index 1 of toneBlocks, hence channel + 1.
Node GlobalCorrectionDialog::levelTable() {
  Nodes buttons{rangeButton(allRanges, "Alle")};
  for (int range = 0; range < std::ssize(toneRanges); ++range) {
    buttons.push_back(rangeButton(firstRange + range, rangeNames[range]));
  }
  Nodes rows{row(buttons)};
  for (int channel = 0; channel < 3; ++channel) {
    const auto name = [=, this](const FrameSettings&) {
      return isRgbModel() ? std::string(channels[channel].light) : std::string(channels[channel].ink) + " %";
    };
    Nodes cells{label("").with(centreInCell).showing(edit(), name)};
    for (int range = 0; range < std::ssize(toneRanges); ++range) {
      const auto level = [=, this](const FrameSettings& frame) {
        return std::to_string(
            shownLevel(frame.toneBlocks[channel + 1].outputLevels[toneRanges[range].point], isRgbModel()));
      };
      cells.push_back(label(firstLevel + 3 * channel + range).with(centreInCell).showing(edit(), level));
    }
    rows.push_back(row(cells));
  }
  return table(rows);
}

void GlobalCorrectionDialog::showCorrection() {
  // One bit for each range: 5, binary 101, checks the first and the third button.
  const std::uint8_t selected = selectedToneRanges(frame());
  for (int range = 0; range < std::ssize(toneRanges); ++range)
    setItemCheck(*this, firstRange + range, selected >> range & 1);
  setItemCheck(*this, allRanges, selected == allToneRanges);
  item<CastWheel>(*this, wheel)->setPositions(values_.positions);
  drawGradationCurve(*item<CurveGraph>(*this, curveView), frame(), allColors, isRgbModel());
  sliders_.showAll();
}

void GlobalCorrectionDialog::applySliders(const CastSliders& sliders) {
  // This comes before values_ changes, because Undo has to bring back the old sliders along with
  // the old frame.
  noteUndo();
  values_ = sliders;
  edit().change([this](FrameSettings& changed) { applyCastSliders(changed, values_); });
}

void GlobalCorrectionDialog::clickRange(int range) {
  // With ranges 0 and 1 selected, a Shift click on range 1 gives 3 ^ 2 = 1 and leaves range 0. If
  // range 1 is the only one, the result would be 0; then the clicked range is taken instead, so a
  // click never leaves the selection empty.
  const auto clicked = std::uint8_t(1 << range),
             toggled = std::uint8_t(selectedToneRanges(frame()) ^ clicked);
  selectRanges(isShiftHeld() && toggled != 0 ? toggled : clicked, true);
}

/// All selected ranges get the same correction: that of the first, or what the sliders say.
void GlobalCorrectionDialog::selectRanges(std::uint8_t ranges, bool readsSliders) {
  noteUndo();
  edit().change([&](FrameSettings& changed) {
    // The selection has to be in the frame first: the sliders are read for the new ranges and then
    // applied to them.
    changed.globalCorrectionSetting = ranges;
    if (readsSliders) values_ = slidersOfFrame(changed, stepSize_);
    applyCastSliders(changed, values_);
  });
}

void GlobalCorrectionDialog::reset() {
  edit().change(resetGlobalCorrection);
  // The positions are cleared only after the frame has changed, so everything has to be shown once
  // more.
  values_.positions = {};
  showCorrection();
}

/// All repeats of a held arrow are one change, which its click has begun.
void GlobalCorrectionDialog::onChangeStart(int id) {
  // The cast gives null for an item that isn't a button; such items begin a change in the usual
  // way.
  const auto* pressed = qobject_cast<QAbstractButton*>(findItem(id));
  if (!pressed || !pressed->autoRepeat()) CorrectionDialog::onChangeStart(id);
}

void GlobalCorrectionDialog::onCommand(int id) {
  for (int channel = 0; channel < 3; ++channel) {
    // The two comparisons give 1 for the button towards the light, -1 for the one towards the ink
    // and 0 for any other id. At either end of the reach the clamp lets further clicks add
    // nothing.
    const int step = (id == channels[channel].moreButton) - (id == channels[channel].lessButton);
    if (step == 0) continue;
    sliders_.change([&](CastSliders& sliders) {
      sliders.positions[channel] = std::clamp(sliders.positions[channel] + step, -reach, reach);
    });
  }
  // The wheel knows positions only, so the step size is carried over from values_.
  if (id == wheel) sliders_.set({item<CastWheel>(*this, wheel)->positions(), values_.stepSize});
  // The caller's variable is written at once, not at OK, so Cancel doesn't take the choice back.
  if (id == stepSizeCombo) stepSize_ = values_.stepSize;
  if (id == allRanges) selectRanges(allToneRanges, false);
  if (id >= firstRange && id < firstRange + std::ssize(toneRanges)) clickRange(id - firstRange);
  CorrectionDialog::onCommand(id);
}
