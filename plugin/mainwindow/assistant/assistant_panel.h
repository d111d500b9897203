#pragma once

#include <QTimer>

#include "mainwindow/assistant/assistant.h"
#include "widgets/dialog.h"

class MainWorkbench;

/// The assistant's steps as a column of buttons, with the help text of the current one.
class AssistantPanel : public CblDialog {
 public:
  /// `editMidtones` runs the gradation dialog in its reduced form.
  AssistantPanel(MainWorkbench& workbench, std::function<void()> editMidtones);
  ~AssistantPanel() override;

  const CblCadrovel& assistant() const { return assistant_; }
  /// It doesn't open at the next start either.
  void dismiss();

 private:
  void onCommand(int id) override;
  void keyPressEvent(QKeyEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

  bool applies(AssistantStep step) const;
  void perform(AssistantStep step);
  void openPicture();
  void onTimer();
  void showState();

  MainWorkbench& workbench_;
  std::function<void()> editMidtones_;
  QTimer clock_;
  CblCadrovel assistant_;
  bool isAskingForFrame_ = false;
};

/// Gives the main window the panel, at its left side, and the commands that show and hide it.
AssistantPanel& addAssistant(MainWorkbench& workbench, std::function<void()> editMidtones);
