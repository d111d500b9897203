#pragma once

class LayoutEditor;
class QWidget;

/// Offers to save, export and load the layout, below `button`, and does what the user chooses.
void showDocumentMenu(QWidget& button, LayoutEditor& editor);
