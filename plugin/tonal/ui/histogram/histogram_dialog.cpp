/*
 * Builds the levels dialog from controls tied to the tone block being edited, so fields, strips
 * and histogram show one state and write back to it. Typed levels and strip moves pass through
 * moveMarker, while a drag in a histogram lane edits the frame's own block for that channel. A
 * changed block, a new preview picture or a held key leads to showHistogram, which hands counts,
 * style, markers and measured colour to the view. The cast removal is asked for once, in the
 * constructor, and its row exists only where there was an answer.
 */
#include "tonal/ui/histogram/histogram_dialog.h"

#include "platform/string_table.h"
#include "settings/preferences.h"
#include "settings/ui/channel_buttons.h"
#include "tonal/frame_histogram.h"
#include "tonal/frame_place.h"
#include "tonal/level_numbers.h"
#include "widgets/controls/help_button.h"
#include "widgets/controls/marker_strip.h"
#include "widgets/controls/number_field.h"
#include "widgets/dialog_items.h"
#include "widgets/input/held_keys.h"
#include "widgets/windows/hints.h"

namespace {

using Block = ChannelCurveBlock;

constexpr int histogramTips = 1566, histogramPosition = 4;
// onCommand wraps at this number, so the modes it reaches are 0, 1 and 2.
constexpr int histogramModes = 3;

// The lower end of a range is black and the upper end white, whichever side it is drawn on.
QColor colorOf(LevelMarker marker) {
  using enum LevelMarker;
  if (marker == midtones) return Qt::gray;
  return marker == shadow || marker == outputMin || marker == compressionMin ? Qt::black : Qt::white;
}

/// The tips name the light end first, as the CMY model has it.
int itemWithOppositeTip(int id) {
  using enum HistogramDialog::Item;
  // In the RGB model the two ends trade tips, so leftLevel gets the tip of rightLevel. Other ids,
  // the compression fields among them, keep their own.
  for (const auto& [left, right] : {std::pair(leftLevel, rightLevel), std::pair(leftOutput, rightOutput)}) {
    if (id == left || id == right) return id == left ? right : left;
  }
  return id;
}

}  // namespace

HistogramDialog::HistogramDialog(ToneTools& tools)
    : ToneDialog(tools, {.title = stringText(Text::histogramTitle), .position = histogramPosition}),
      display_(
          [&tools]() -> auto& { return tools.histogramDisplay(); },
          [&tools](const HistogramDisplay& display) { tools.setHistogramDisplay(display); }) {
  // This has to be settled before content() runs, which leaves out the cast row when cast_ is
  // empty. The link may be unset, or may answer with nothing.
  if (isColorFrame(frame()) && !workbench().preview().isEmpty() && tools.links().withCastRemoved) {
    if (const std::optional<FrameSettings> removed = tools.links().withCastRemoved()) cast_.emplace(*removed);
  }
  setContent(content());
  registerDialogToolTips(*this, histogramTips, [this](int id) -> std::optional<Hint> {
    return getTableHint(histogramTips, isRgbModel() ? itemWithOppositeTip(id) : id);
  });

  // The view can be looked up only after setContent, and showHistogram needs the pointer.
  view_ = item<HistogramView>(*this, histogram);
  working().watch(*view_, [this](const Block&) { showHistogram(); });
  // The degree depends on the points of several channels, so it follows the whole frame and not
  // just the working block. Without cast_ there is no field to fill.
  if (cast_) edit().watch(*this, [this](const FrameSettings&) { showCastDegree(); });
  connect(&workbench(), &Workbench::previewChanged, this, &HistogramDialog::showHistogram);
  watchHeldKeys(*this, [this](Qt::Key, bool) { showHistogram(); });
  connect(view_, &HistogramView::markerDragged, this, &HistogramDialog::dragHistogramLane);
}

Node HistogramDialog::content() {
  using enum LevelMarker;
  const Node zoomSlider = verticalSlider(zoom, HistogramDisplay::leastZoom, HistogramDisplay::mostZoom)
                              .neutral(HistogramDisplay::mostZoom)
                              .bound(display_, &HistogramDisplay::zoom);
  Nodes rows{
      topRow(),
      label(zoomNote, stringText(Text::onlyVisiblePartCounted)),
      table({row({zoomSlider, control<HistogramView>(histogram, QSize(274, 190))}),
             row({space(), strip(levelStrip, {shadow, midtones, highlight})})}),
      levelNumbers(),
      group("Ausgabebereich",
            {row({levelNumber(leftOutput, outputMin, outputMax), strip(outputStrip, {outputMin, outputMax}),
                  levelNumber(rightOutput, outputMax, outputMin)})}),
      group("Farbraumkompression", {row({levelNumber(leftCompression, compressionMin, compressionMax),
                                         strip(compressionStrip, {compressionMin, compressionMax}),
                                         levelNumber(rightCompression, compressionMax, compressionMin)})}),
  };
  if (cast_) rows.push_back(group("Farbstichentfernung", {castRow()}));
  rows.push_back(correctionButtons());
  return column(rows);
}

Node HistogramDialog::topRow() {
  Nodes buttons = channelButtons();
  // The display mode button has no binding; its click arrives in onCommand. The scale button
  // writes straight to display_.
  buttons.insert(buttons.end(), {space(),
                                 toolButton(displayMode, "histogram")
                                     .shownWhen(working(), [this](auto&) { return isColorFrame(frame()); }),
                                 stateButton(countScale, {"scale-linear", "scale-logarithmic"})
                                     .bound(display_, &HistogramDisplay::isLogarithmic),
                                 helpButton(help, histogramTips)});
  return row(buttons);
}

Node HistogramDialog::levelNumbers() {
  const auto name = [this](Item id, bool isLeft) {
    return label(id).showing(working(), [=, this](const Block&) {
      return std::string(isLeft == isRgbModel() ? "Tiefen" : "Lichter");
    });
  };
  const auto setMidtones = [this](Block& block, std::int16_t value) {
    // Starting over from blockAtStart() makes the result depend on the typed value alone. Values
    // entered one after another don't add up.
    block = blockAtStart();
    block.midtones = value;
    settlePoints(block);
  };
  const auto hasTones = [this](const Block&) { return !isLineArt(frame()); };
  return row(
      {levelNumber(leftLevel, LevelMarker::shadow, LevelMarker::highlight), name(leftName, true), space(),
       number(midtonesNumber, -mostMidtones, mostMidtones).bound(working(), &Block::midtones, setMidtones),
       midtoneModeButton().enabledWhen(working(), hasTones), space(), name(rightName, false),
       levelNumber(rightLevel, LevelMarker::highlight, LevelMarker::shadow)});
}

Node HistogramDialog::castRow() {
  // The slider changes the points through cast_, not just the stored degree. Dereferencing is
  // allowed because content() calls castRow only when cast_ is set.
  const auto apply = [this](FrameSettings& frame, std::uint8_t degree) { cast_->apply(frame, degree); };
  return row({slider(castSlider, 0, 100)
                  .byDefault(workbench().preferences().Auto_ColourCase_Remove)
                  .bound(edit(), &FrameSettings::histogramSetting, apply),
              number(castNumber), label("%")});
}

Node HistogramDialog::levelNumber(Item id, LevelMarker inRgb, LevelMarker inCmy) {
  // The marker is chosen at the time of the call, so the same field changes its meaning when the
  // model is switched. In CMY the left field reads the highlight, and a level of 230 is shown as
  // 10 percent, from 25 / 255.
  const auto get = [=, this](const Block& block) {
    return shownLevel(markerLevel(block, isRgbModel() ? inRgb : inCmy), isRgbModel());
  };
  const auto set = [=, this](Block& block, int shown) {
    // Digits typed on the way to a number may push the channels against a limit. Going back to the
    // start block first keeps such an intermediate value from altering their distances for good.
    block = blockAtStart();
    moveMarker(block, isRgbModel() ? inRgb : inCmy, limitOfShown(shown, isRgbModel()));
  };
  return number(id, 0, 255).bound(working(), get, set);
}

Node HistogramDialog::strip(Item id, const std::vector<LevelMarker>& markers) {
  std::vector<QColor> colors;
  std::ranges::transform(markers, std::back_inserter(colors), colorOf);
  Node node = control<CblMarkerStrip>(id, 0, 255, colors).with([=, this](QWidget& control) {
    auto& shown = static_cast<CblMarkerStrip&>(control);
    shown.setGap(leastOutputRange);
    // Index 1 is the mid-tones marker, so this depends on the order of the list that content()
    // passes for the level strip.
    if (id == levelStrip) shown.setCarried(1);
    // Values stay levels from 0 to 255 in both models; only the direction of the strip turns.
    // Colours, values and the lookup in `take` share the order of `markers`.
    working().watch(shown, [=, this, &shown](const Block& block) {
      shown.setReversed(!isRgbModel());
      for (int index = 0; const LevelMarker marker : markers)
        shown.setValue(index++, markerLevel(block, marker));
    });
  });
  node.take = [=, this](const QWidget& control) {
    const auto& moved = static_cast<const CblMarkerStrip&>(control);
    const LevelMarker marker = markers.at(moved.currentMarker());
    int level = moved.value(moved.currentMarker());
    working().change([&](Block& block) {
      // A key moves the mid-tones by one of their own steps, which span several levels.
      if (marker == LevelMarker::midtones && !moved.isDragged()) {
        // The strip reports a key press as a small change of level, of which just the direction is
        // used. With the shadow at 40 and the highlight at 255, mid-tones of 10 stand at level
        // 197; a lower level gives 9, which is turned back into a level for moveMarker. Taking the
        // reported level itself could round back to the old step.
        Block stepped = block;
        stepped.midtones = toShort(block.midtones + (level > midtonesToMarkerLevel(block) ? 1 : -1));
        level = midtonesToMarkerLevel(stepped);
      }
      moveMarker(block, marker, level);
    });
  };
  return node;
}

void HistogramDialog::moveMarker(Block& block, LevelMarker marker, int level) const {
  // Mid-tones are worked out afresh from the start block and settled afterwards. The other markers
  // change the block as it stands and get the start block as their reference.
  if (marker == LevelMarker::midtones) block = blockAtStart();
  moveLevelMarker(block, marker, level, blockAtStart());
  if (marker == LevelMarker::midtones) settlePoints(block);
}

/// Alt shows what the corrections make of the picture.
void HistogramDialog::showHistogram() {
  const bool fromInput = !isAltHeld();
  const PreviewPictures& pictures = workbench().preview();
  const Counted wanted{fromInput ? pictures.uncorrected : pictures.corrected, frame().frameRect,
                       frame().rotationAngle, frame().invert != 0};
  // The exchange stores the new source and compares the old one, so moving a marker over an
  // unchanged picture doesn't count again. Pictures are compared by pointer; since counted_ shares
  // ownership of the old one, a new picture can't turn up at the same address.
  if (std::exchange(counted_, wanted) != wanted) {
    const GreyValue16 lightness = isColorFrame(frame()) ? GreyValue16() : tools().links().greyValue();
    view_->setCounts(FrameHistogram(pictures, frame(),
                                    {.fromInput = fromInput, .lightness = lightness, .isQuick = !fromInput}));
    showDlgItem(*this, zoomNote, !showsWholeFrame(pictures.geometry, frame()));
  }

  view_->setHistogramStyle({display_.value(), tools().selection(), isRgbModel()});
  // The position in toneBlocks is the channel number of the view, with 0 for the lightness. The
  // mid-tones are passed twice: as a level for the marker's place and as the number beside it.
  for (int channel = 0; const Block& block : frame().toneBlocks) {
    view_->setLaneMarkers(channel++,
                          {{block.shadow, block.highlight, midtonesToMarkerLevel(block), block.midtones}});
  }
  // The lines have to match the counted picture: the colour before the corrections normally, the
  // one after them while Alt is held.
  const std::optional<ColorReading>& measured = tools().measuredColor();
  view_->setMeasuredColor(measured ? std::optional(fromInput ? measured->before : measured->after)
                                   : std::nullopt);
  setChannelButtonImages(*this, {.isRgb = isRgbModel(), .histogramMode = int(display_->mode)},
                         {.model = 0, .master = 0, .colors = {}});
}

/// The degree says nothing about points that were set in another way.
void HistogramDialog::showCastDegree() {
  auto* field = item<CblNumberField>(*this, castNumber);
  // Once a level is changed by hand, the stored degree may no longer fit the points. The field
  // then shows dashes and is disabled.
  const bool isKnown = cast_->explains(frame());
  field->setEnabled(isKnown);
  isKnown ? field->setValue(frame().histogramSetting) : field->setText("------");
}

void HistogramDialog::dragHistogramLane(int channel, HistogramView::Marker marker, int level) {
  // Indexed by HistogramView::Marker, whose order is shadow, highlight, mid-tone. It differs from
  // the order on the level strip.
  constexpr std::array markers = {LevelMarker::shadow, LevelMarker::highlight, LevelMarker::midtones};
  // The lane names its channel, so this goes past the working block and the selection. The block
  // serves as its own reference, and the other channels stay as they are.
  edit().change([&](FrameSettings& changed) {
    Block& block = changed.toneBlocks.at(channel);
    moveLevelMarker(block, markers.at(marker), level, block);
  });
}

void HistogramDialog::reset() {
  // Levels and degree are set in one edit, as showCastDegree judges them together.
  edit().change([this](FrameSettings& changed) {
    resetHistogramLevels(changed, tools().selection(), working().value());
    changed.histogramSetting = workbench().preferences().Auto_ColourCase_Remove;
  });
}

void HistogramDialog::onCommand(int id) {
  if (id != displayMode) return ToneDialog::onCommand(id);
  // Changing the display also selects all colours. The mode then moves on by one, and 2 is
  // followed by 0.
  tools().select(CurveEdit::allColors);
  display_.change([](HistogramDisplay& display) {
    display.mode = HistogramMode((int(display.mode) + 1) % histogramModes);
  });
}
