#pragma once

#include "mainwindow/assistant/assistant.h"

class QWidget;
class MainWorkbench;

/// How a step is shown: its items, the ids of its texts, and its symbol.
struct StepLook {
  AssistantStep step;
  int button, checkBox;
  int name, helpText;
  const char* art;
};

inline constexpr std::array<StepLook, assistantStepCount> stepLooks{{
    {AssistantStep::open, 1290, 1298, 79021, 1817, "open"},
    {AssistantStep::frame, 1311, 1299, 79022, 1807, "mask-rectangle"},
    {AssistantStep::zoom, 1309, 1300, 79023, 1808, "zoom-to-frame"},
    {AssistantStep::automatic, 1310, 1301, 79024, 1809, "image-automatic"},
    {AssistantStep::histogram, 1312, 1303, 79025, 1810, "levels"},
    {AssistantStep::gradation, 1313, 1304, 79026, 1811, "gradation"},
    {AssistantStep::globalColor, 1314, 1305, 79027, 1812, "global-colour"},
    {AssistantStep::selectiveColor, 1315, 1306, 79028, 1813, "selective-colour"},
    {AssistantStep::outputSize, 1318, 1319, 79029, 1819, "print-target"},
    {AssistantStep::sharpen, 1316, 1317, 79030, 1820, "focus"},
    {AssistantStep::process, 1297, 1302, 79031, 1818, "disk"},
}};

/// False after a cancel.
bool runAssistantSettings(QWidget* owner, CadrovelPreferences& preferences);
/// The screen ruling and the output size of the current frame.
void runOutputSizeDialog(MainWorkbench& workbench);
