#pragma once

class CblDialog;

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
