/*
 * Ties each step of the assistant to its item ids, texts and symbol, and declares the dialogs that
 * the panel opens. The panel and the settings dialog both build their rows from stepLooks and
 * search it to turn an id back into a step.
 */
#pragma once

#include "mainwindow/assistant/assistant.h"
#include "platform/string_table.h"

class QWidget;
class MainWorkbench;

/// How a step is shown: its items, its texts, and its symbol.
struct StepLook {
  AssistantStep step;
  // In the panel the second id belongs to the step's name, in the settings to its check box.
  int button, checkBox;
  Text name, helpText;
  const char* art;
};

// The ids don't follow the order of the steps, so they are found by comparison. An id must stay
// unique here and differ from the dialogs' other items, or a click would reach the wrong step. The
// rows appear in this order.
inline constexpr std::array<StepLook, assistantStepCount> stepLooks{{
    {AssistantStep::open, 1290, 1298, Text::openStep, Text::openStepHelp, "open"},
    {AssistantStep::frame, 1311, 1299, Text::frameStep, Text::frameStepHelp, "mask-rectangle"},
    {AssistantStep::zoom, 1309, 1300, Text::zoomStep, Text::zoomStepHelp, "zoom-to-frame"},
    {AssistantStep::automatic, 1310, 1301, Text::automaticStep, Text::automaticStepHelp, "image-automatic"},
    {AssistantStep::histogram, 1312, 1303, Text::histogramStep, Text::histogramStepHelp, "levels"},
    {AssistantStep::gradation, 1313, 1304, Text::gradationStep, Text::gradationStepHelp, "gradation"},
    {AssistantStep::globalColor, 1314, 1305, Text::globalStep, Text::globalStepHelp, "global-colour"},
    {AssistantStep::selectiveColor, 1315, 1306, Text::selectiveStep, Text::selectiveStepHelp,
     "selective-colour"},
    {AssistantStep::outputSize, 1318, 1319, Text::outputSizeStep, Text::outputSizeStepHelp, "print-target"},
    {AssistantStep::sharpen, 1316, 1317, Text::sharpenStep, Text::sharpenStepHelp, "focus"},
    {AssistantStep::process, 1297, 1302, Text::processStep, Text::processStepHelp, "disk"},
}};

/// False after a cancel.
bool runAssistantSettings(QWidget* owner, CadrovelPreferences& preferences);
/// The screen ruling and the output size of the current frame.
void runOutputSizeDialog(MainWorkbench& workbench);
