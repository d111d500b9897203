#pragma once

class CblDialog;
class QWidget;

/// While it lives, the windows that are open already take no input; windows that open later do. Windows keep
/// their look, and `dialog` sees their input in `onOutsideInput`. Scopes nest. `CblDialog::runModal` opens
/// one by itself.
class ModalScope {
 public:
  explicit ModalScope(CblDialog* dialog = nullptr);
  ~ModalScope();
  ModalScope(const ModalScope&) = delete;
  ModalScope& operator=(const ModalScope&) = delete;
};

/// While `open` is true, the mouse reaches this control and what it holds also under a modal dialog: the
/// preview while a dialog's pipette or brush is in use. Alerts, choosers and the progress window still keep
/// it from input.
void keepOpenUnderDialogs(QWidget& control, bool open);

/// The windows that wait for this dialog take the drops of drags that begin in it.
void letOwnDragsOut(CblDialog& dialog);

/// Tells whether no modal dialog keeps it from input.
bool takesInput(const QWidget& control);

/// Tells whether the user has typed texts into open modal dialogs. The end of the program cancels these.
bool holdOpenDialogsTypedText();
