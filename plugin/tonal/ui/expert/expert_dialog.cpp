#include "tonal/ui/expert/expert_dialog.h"

#include <QScreen>

#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/string_table.h"
#include "settings/preferences.h"
#include "settings/ui/channel_buttons.h"
#include "tonal/ui/graphs/gradation_curves.h"
#include "tonal/ui/graphs/graph_look.h"
#include "widgets/controls/help_button.h"
#include "widgets/controls/number_field.h"
#include "widgets/dialog_items.h"
#include "widgets/standard/alerts.h"
#include "widgets/standard/choosers.h"
#include "widgets/windows/hints.h"

namespace {

constexpr int expertTips = 175, expertPosition = 1, fixpointPosition = 31;
constexpr int typeZeroCommand = 40009;  // Alt with 0; the other digits follow
constexpr int lowestScreenForGraph = 600;

constexpr std::array columnChannels = {1, 2, 3, 0};

constexpr const char* toneLabels[ExpertRows::firstFixpoint] = {
    "000 %:",     "012 %:",     "025 %:",       "050 %:",       "075 %:",  "087 %:",  "100 %:",
    "Range-Max:", "Range-Min:", "Tiefe auf %:", "Licht auf %:", "Tiefen:", "Mitten:", "Lichter:"};

/// Red, green, blue, master.
constexpr int fieldIds[ExpertRows::count][4] = {
    {1056, 1049, 1042, 1035}, {1057, 1050, 1043, 1036}, {1058, 1051, 1044, 1037}, {1059, 1052, 1045, 1038},
    {1060, 1053, 1046, 1039}, {1061, 1054, 1047, 1040}, {1062, 1055, 1048, 1041}, {1069, 1067, 1065, 1063},
    {1070, 1068, 1066, 1064}, {1080, 1078, 1076, 1071}, {1081, 1079, 1077, 1072}, {1091, 1088, 1085, 1082},
    {1092, 1089, 1086, 1083}, {1093, 1090, 1087, 1084}, {1102, 1103, 1104, 1105}, {1106, 1107, 1108, 1109},
    {1111, 1112, 1113, 1114}, {1115, 1116, 1117, 1118}, {1119, 1120, 1121, 1122}, {1123, 1124, 1125, 1126},
    {1127, 1128, 1129, 1130}, {1131, 1132, 1133, 1134}};

std::string labelOf(int row) {
  if (row < ExpertRows::firstFixpoint) return toneLabels[row];
  const int index = row - ExpertRows::firstFixpoint;
  return "Mitten-Pipette " + std::to_string(index / 2 + 1) + (index % 2 == 0 ? " von:" : " zu:");
}

Text tipTextOf(int row) {
  if (row < ExpertRows::outputMin) return Text::expertPointTip;
  if (row < ExpertRows::firstFixpoint)
    return textAfter(Text::expertShadowMaximumTip, row - ExpertRows::outputMin);
  return (row - ExpertRows::firstFixpoint) % 2 == 0 ? Text::fixpointSourceTip : Text::fixpointTargetTip;
}

bool usesFixpoint(const FrameSettings& frame, std::size_t fixpoint) {
  const auto hasLevels = [=](const ChannelCurveBlock& block) {
    return block.fixpointLevels[fixpoint] != CurveFixpoint();
  };
  return frame.fixpointPositions[fixpoint] != DoublePoint() &&
         std::ranges::any_of(frame.toneBlocks, hasLevels);
}

}  // namespace

ExpertDialog::ExpertDialog(ToneTools& tools, Mode mode)
    : CorrectionDialog(
          tools.workbench(),
          {.title = stringText(mode == Mode::tones ? Text::expertTitle : Text::middlePipetteTitle),
           .position = mode == Mode::tones ? expertPosition : fixpointPosition,
           .resetItem = resetButton,
           .cancelItem = cancel}),
      tools_(tools),
      mode_(mode),
      rows_(tools.links().toneConditions()) {
  setContent(content());
  registerDialogToolTips(*this, expertTips, [this](int id) -> std::optional<Hint> {
    const std::optional<std::string> tip = tipOf(id);
    return tip ? std::optional(Hint{*tip}) : std::nullopt;
  });
  edit().watch(*this, [this](const FrameSettings&) {
    setChannelButtonImages(*this, {.isRgb = isRgbModel()},
                           {.model = colorModel, .master = 0, .colors = {}, .histogramMode = 0});
    if (mode_ == Mode::tones) showGraph();
  });
  focusAndSelectEditText(*this, expertFieldId(shownRows().front(), isInEffect(0) ? 0 : 1));
}

int ExpertDialog::expertFieldId(int row, int channel) {
  return fieldIds[row][(channel + 3) % 4];
}

/// A colour frame knows nothing of the master, and any other nothing of the colours.
bool ExpertDialog::isInEffect(int channel) const {
  return (frame().colorMode == FrameColorMode::color) == (channel != 0);
}

std::vector<int> ExpertDialog::shownRows() const {
  std::vector<int> rows;
  for (int row = 0; row < ExpertRows::count; ++row) {
    const int fixpoint = (row - ExpertRows::firstFixpoint) / 2;
    if (row < ExpertRows::firstFixpoint
            ? mode_ == Mode::tones
            : mode_ == Mode::fixpoints && (fixpoint == 0 || usesFixpoint(frame(), fixpoint)))
      rows.push_back(row);
  }
  return rows;
}

std::optional<ExpertDialog::Cell> ExpertDialog::cellOf(int id) const {
  for (int row = 0; row < ExpertRows::count; ++row) {
    for (const int channel : columnChannels) {
      if (expertFieldId(row, channel) == id) return Cell{row, channel};
    }
  }
  return {};
}

Node ExpertDialog::content() {
  Nodes lines{headings()};
  for (const int index : shownRows()) lines.push_back(numbers(index));
  Nodes parts{table(lines), row({button(resetButton, stringText(Text::reset)), space(),
                                 button(cancel, stringText(Text::dialogCancel)), defaultButton(ok, "OK")})};
  if (mode_ == Mode::tones) {
    const bool hasRoom = screen()->size().height() >= lowestScreenForGraph;
    parts.insert(parts.begin(), section(curvePanel, "Gradationskurven",
                                        {control<CurveGraph>(graph, QSize(280, 170))}, hasRoom));
  }
  return column(parts);
}

Node ExpertDialog::headings() {
  Nodes buttons{toolButton(colorModel, "colours-rgb")};
  if (mode_ == Mode::tones && tools_.links().statisticsReport)
    buttons.push_back(toolButton(statistics, "report"));
  if (mode_ == Mode::tones) buttons.push_back(helpButton(help, expertTips));
  buttons.push_back(space());
  Nodes cells{row(buttons)};
  for (int id = firstHeading; const int channel : columnChannels) {
    const auto letters = [=, this](const FrameSettings&) {
      return stringText(channel == 0
                            ? Text::greyLetters
                            : textAfter(isRgbModel() ? Text::redLetter : Text::cyanLetter, channel - 1)) +
             ":";
    };
    cells.push_back(label(id++)
                        .showing(edit(), letters)
                        .enabledWhen(edit(), [=, this](const FrameSettings&) { return isInEffect(channel); })
                        .aligned(Qt::AlignHCenter | Qt::AlignBottom));
  }
  return row(cells);
}

Node ExpertDialog::numbers(int index) {
  constexpr int mostLevel = 255;
  const bool isSlider = ExpertRows::isSlider(index);
  Nodes cells{label(labelOf(index))};
  for (const int channel : columnChannels) {
    const auto get = [=, this](const FrameSettings& frame) {
      return rows_.read(frame, channel, index, isRgbModel());
    };
    const auto set = [=, this](FrameSettings& frame, int shown) {
      rows_.write(frame, channel, index, isRgbModel(), shown);
    };
    cells.push_back(
        number(expertFieldId(index, channel), isSlider ? -mostContrast : 0,
               isSlider ? mostContrast : mostLevel)
            .bound(edit(), get, set)
            .enabledWhen(edit(), [=, this](const FrameSettings&) { return isInEffect(channel); }));
  }
  return row(cells);
}

std::optional<std::string> ExpertDialog::tipOf(int id) const {
  const std::optional<Cell> cell = cellOf(id);
  if (!cell) return {};
  const Text name =
      textAfter(Text::expertGrey, cell->channel + (cell->channel != 0 && !isRgbModel() ? 3 : 0));
  return fillText(tipTextOf(cell->row), {stringText(name)});
}

void ExpertDialog::showGraph() {
  std::vector<CurveGraph::Curve> curves;
  for (int channel = 3; channel >= 0; --channel) {
    if (isInEffect(channel))
      curves.push_back(
          {curveWithFixpoints(frame(), channel), graphChannelColor(channel, isRgbModel(), palette())});
  }
  const auto isLikeFirst = [&](const CurveGraph::Curve& curve) {
    return curve.outputs == curves.front().outputs;
  };
  if (std::ranges::all_of(curves, isLikeFirst)) {
    curves.resize(1);
    curves.front().color = graphChannelColor(0, isRgbModel(), palette());
  }
  auto* shown = item<CurveGraph>(*this, graph);
  shown->setCurves(std::move(curves));
  shown->setReversed(!isRgbModel());
}

/// Points and sliders take the number in all columns.
void ExpertDialog::typeIntoRow(int digit) {
  const std::optional<Cell> cell = cellOf(findItemId(focusWidget()));
  if (!cell) return;
  auto* field = item<CblNumberField>(*this, expertFieldId(cell->row, cell->channel));
  field->insert(QString::number(digit));
  const std::optional<double> typed = readNumber(field->text());
  if (!typed || (cell->row >= ExpertRows::outputMin && !ExpertRows::isSlider(cell->row))) return;
  const int number = int(std::clamp(*typed, -255.0, 255.0));
  edit().change([&](FrameSettings& changed) {
    for (const int channel : columnChannels) rows_.write(changed, channel, cell->row, isRgbModel(), number);
  });
}

void ExpertDialog::saveStatisticsReport() {
  const auto path =
      showSaveFileDialog(this, {.title = stringText(Text::chooseReportFile),
                                .filters = {{stringText(Text::reportFiles), stringText(Text::reportPattern)}},
                                .folder = getMakerDataFolder(),
                                .name = stringText(Text::reportFileName)});
  if (path && !writeTextFile(*path, tools_.links().statisticsReport()))
    showError(fillText(Text::reportNotSaved, {*path}), this);
}

void ExpertDialog::reset() {
  edit().set(frameBefore());
}

void ExpertDialog::onCommand(int id) {
  if (id == colorModel) {
    workbench().editPreferences([this](PreferencesRecord& p) { p.General_Colour_Model_RGB = !isRgbModel(); });
  } else if (id == statistics) {
    saveStatisticsReport();
  } else if (id >= typeZeroCommand && id <= typeZeroCommand + 9) {
    typeIntoRow(id - typeZeroCommand);
  } else {
    CorrectionDialog::onCommand(id == ok ? okCommand : id);
  }
}
