#pragma once

class LayoutEditor;
class QWidget;

/// Edits the grid, which shows each change at once.
void runGridSettingsDialog(QWidget* owner, LayoutEditor& editor);
