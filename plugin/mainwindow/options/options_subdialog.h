/*
 * Gives a small dialog two ways back: Cancel or closing the window restores the state copied at
 * construction, and Undo exchanges the present state with the one from the last start of a change.
 * A derived class calls `build` once its content is ready.
 */
#pragma once

#include <optional>

#include "mainwindow/options/options_edit.h"
#include "widgets/dialog.h"
#include "widgets/windows/hints.h"
#include "widgets/windows/place_dialog.h"

/// A small dialog for a few of the options, with a Cancel and an Undo of its own.
class OptionsSubdialog : public CblDialog {
 protected:
  OptionsSubdialog(QWidget* owner, const std::string& title, OptionsEdit& options)
      : CblDialog(owner, title), options_(options), atOpening_(options.copyState()) {}

  void build(const Node& content, int tips, int position) {
    setContent(content);
    registerDialogToolTips(*this, tips);
    adjustSize();
    placeDialogAtSavedPosition(*this, position);
  }

  void onChangeStart(int) override { undo_ = options_.copyState(); }
  void onCommand(int id) override {
    // The exchange keeps the state that is left, so pressing Undo twice leads back to it.
    if (id == undoCommand && undo_) options_.restore(std::exchange(*undo_, options_.copyState()));
    if (id == cancelCommand || id == closeWindowCommand) options_.restore(atOpening_);
    // The base class comes last, after the options have been restored.
    CblDialog::onCommand(id);
  }

  OptionsEdit& options_;

 private:
  OptionsEdit::State atOpening_;
  std::optional<OptionsEdit::State> undo_;
};
