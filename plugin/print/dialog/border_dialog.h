#pragma once

class LayoutEditor;
class QWidget;

/// Edits the five borders of the selected elements, which show each change at once.
void runFrameSettingsDialog(QWidget* owner, LayoutEditor& editor);
