#pragma once

class LayoutEditor;
class QWidget;

/// Offers to save, export and load the layout, below `button`, and does what the user chooses.
void showDocumentMenu(QWidget& button, LayoutEditor& editor);

/// Tells the user which files have got other pictures since the layout was last open.
void tellOfExchangedPictures(QWidget* owner, LayoutEditor& editor);
