#include "tonal/ui/gradation/gradation_dialog.h"

#include "platform/string_table.h"
#include "tonal/level_numbers.h"
#include "tonal/ui/gradation/curve_preset_list.h"
#include "tonal/ui/graphs/gradation_curves.h"
#include "tonal/ui/graphs/graph_look.h"
#include "widgets/controls/help_button.h"
#include "widgets/windows/hints.h"

namespace {

using Block = ChannelCurveBlock;

constexpr int gradationTips = 181, gradationPosition = 2;
constexpr int pointNumberWidth = 36;

/// Tells where the three levels of a measured colour meet their curves.
std::vector<CurveGraph::Mark> marksOf(RgbColor color, const FrameSettings& frame, bool rgbModel,
                                      const QPalette& palette) {
  const auto mark = [&](int channel, int level) {
    return CurveGraph::Mark{{double(level), curveOfBlock(frame.toneBlocks[channel]).at(level)},
                            graphChannelColor(channel, rgbModel, palette)};
  };
  if (frame.colorMode != FrameColorMode::color) return {mark(0, color.red)};
  return {mark(1, color.red), mark(2, color.green), mark(3, color.blue)};
}

}  // namespace

GradationDialog::GradationDialog(ToneTools& tools, Mode mode)
    : ToneDialog(tools, {.title = stringText(Text::gradationTitle),
                         .position = gradationPosition,
                         .resetItem = resetButton,
                         .cancelItem = cancel}),
      mode_(mode) {
  setContent(content());
  offerResetAll();
  attachCurvePresets(*this, presets, tools, edit());
  // The tips of the points name percentages of ink, which fall where levels rise.
  registerDialogToolTips(*this, gradationTips, [this](int id) -> std::optional<Hint> {
    const int point = id - firstPointNumber;
    if (point < 0 || point >= curvePointCount || !isRgbModel()) return {};
    return getTableHint(gradationTips, firstPointNumber + curvePointCount - 1 - point);
  });

  graph_ = item<CurveGraph>(*this, graph);
  working().watch(*graph_, [this](const Block& block) { showGraph(block); });
  connect(graph_, &CurveGraph::handlePressed, this, &GradationDialog::beginCurvePointDrag);
  connect(graph_, &CurveGraph::handleDragged, this, &GradationDialog::movePoint);
  connect(graph_, &CurveGraph::handleReleased, this, [this] { endCurvePointDrag(false); });
  connect(graph_, &CurveGraph::dragCancelled, this, [this] { endCurvePointDrag(true); });
}

Node GradationDialog::content() {
  const auto hasTones = [this](const Block&) { return !isLineArt(frame()); };
  Nodes top = channelButtons();
  top.insert(top.end(), {space(), helpButton(help, gradationTips)});
  Node midtoneRow =
      sliderRow("Mitten:", midtones, midtonesNumber, &Block::midtones, mostMidtones, !isLineArt(frame()));
  midtoneRow.children.push_back(midtoneModeButton().enabledWhen(working(), hasTones));
  return column({
      combo(presets).enabledWhen(working(), hasTones),
      row(top),
      control<CurveGraph>(graph, QSize(296, 280)),
      pointNumbers(),
      separator(),
      midtoneRow,
      sliderRow("Kontrast:", contrast, contrastNumber, &Block::contrast, mostContrast, offersPoints()),
      sliderRow("Lichter:", highlights, highlightsNumber, &Block::highlights, mostContrast, offersPoints()),
      sliderRow("Tiefen:", shadows, shadowsNumber, &Block::shadows, mostContrast, offersPoints()),
      sliderRow("Helligkeit:", brightness, brightnessNumber, &Block::brightness, mostBrightness,
                mode_ == Mode::full || isLineArt(frame())),
      correctionButtons(resetButton, cancel),
  });
}

/// They stand in the order of the graph above them.
Node GradationDialog::pointNumbers() {
  Nodes numbers;
  for (int place = 0; place < curvePointCount; ++place) {
    const auto point = [=, this] { return isRgbModel() ? place : curvePointCount - 1 - place; };
    const auto get = [=, this](const Block& block) {
      return shownLevel(adjustedCurvePoint(point(), block).output, isRgbModel());
    };
    const auto set = [=, this](Block& block, int shown) {
      setCurvePointOutput(block, point(), levelOfShown(shown, isRgbModel()));
      settlePoints(block);
    };
    const auto isFree = [=, this](const Block&) {
      return offersPoints() && isPointActive(tools().activePoints(), point());
    };
    if (place > 0) numbers.push_back(space());
    numbers.push_back(number(firstPointNumber + place, 0, 255)
                          .bound(working(), get, set)
                          .enabledWhen(working(), isFree)
                          .with([](QWidget& field) { field.setFixedWidth(pointNumberWidth); }));
  }
  return row(numbers);
}

Node GradationDialog::sliderRow(const std::string& name, Item id, Item numberId, std::int16_t Block::*field,
                                int most, bool isEnabled) {
  const auto set = [=, this](Block& block, std::int16_t value) {
    block = blockAtStart();
    block.*field = value;
    settlePoints(block);
  };
  const auto enable = [=](QWidget& control) { control.setEnabled(isEnabled); };
  return row({label(name).with(enable),
              slider(id, -most, most).neutral(0).bound(working(), field, set).with(enable),
              number(numberId).with(enable)});
}

void GradationDialog::showGraph(const Block& block) {
  drawGradationCurve(*graph_, frame(), tools().selection(), isRgbModel());
  std::vector<CurveGraph::Handle> handles;
  for (int index = 0; index < curvePointCount && offersPoints(); ++index) {
    const CurvePoint point = adjustedCurvePoint(index, block);
    handles.push_back({QPointF(point.input, point.output),
                       isPointActive(drag_ ? drag_->active : tools().activePoints(), index)});
  }
  graph_->setHandles(std::move(handles));
  const std::optional<ColorReading>& measured = tools().measuredColor();
  graph_->setMarks(measured ? marksOf(measured->before, frame(), isRgbModel(), palette())
                            : std::vector<CurveGraph::Mark>());
}

void GradationDialog::beginCurvePointDrag(int point, Qt::KeyboardModifiers modifiers) {
  sendCommand(graph);  // ends what was being typed
  onChangeStart(graph);
  const bool isAlone = isInnerPoint(point) && modifiers.testFlag(Qt::ControlModifier);
  if (isInnerPoint(point) && !isAlone && modifiers.testFlag(Qt::AltModifier)) toggleCurvePointEnabled(point);

  ActivePoints active = isAlone ? ActivePoints{} : tools().activePoints();
  if (isAlone) active[point] = 1;
  if (!isPointActive(active, point)) return;
  drag_ = {point, active, adjustedCurvePoint(point, working().value()).input};
  if (isAlone) working().change([&](Block& block) { recomputeInactiveCurvePoints(block, active); });
}

void GradationDialog::toggleCurvePointEnabled(int point) {
  noteUndo();
  ActivePoints& active = tools().activePoints();
  active[point] = active[point] == 0;
  working().change([this](Block& block) { settlePoints(block); });
  startChange();
}

void GradationDialog::movePoint(QPointF place, Qt::KeyboardModifiers modifiers) {
  if (!drag_) return;
  CurvePoint wanted{qRound(place.x()), qRound(place.y())};
  if (modifiers.testFlag(Qt::ShiftModifier)) wanted.input = drag_->input;
  if (modifiers.testFlag(Qt::AltModifier))
    wanted.input = adjustedCurvePoint(drag_->point, blockAtStart()).input;
  const Block moved = dragCurvePoint(blockAtStart(), drag_->point, wanted, drag_->active);
  drag_->input = adjustedCurvePoint(drag_->point, moved).input;
  if (moved != working().value()) working().set(moved);
}

void GradationDialog::endCurvePointDrag(bool isCancelled) {
  if (!std::exchange(drag_, {})) return;
  working().change([&](Block& block) { isCancelled ? void(block = blockAtStart()) : settlePoints(block); });
}

void GradationDialog::reset() {
  edit().change([this](FrameSettings& changed) { resetCurves(changed, tools().selection()); });
}

void GradationDialog::resetAll() {
  edit().change(
      [](FrameSettings& changed) { resetCurves(changed, CurveEdit::master | CurveEdit::allColors); });
}
