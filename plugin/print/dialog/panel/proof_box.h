#pragma once

#include "print/dialog/panel/panel_part.h"

/// Tells whether proofing is on, and opens its settings.
class ProofBox : public PanelPart {
 public:
  enum Item { state = 1454, settings = 1456 };

  /// The set-up has its proofing.
  explicit ProofBox(PrintDesk* desk);

 protected:
  void onCommand(int id) override;

 private:
  void showState();
};

/// Reads the proof's files anew and asks the user, while proofing is on. False stops the print.
bool confirmPrint(QWidget* owner, const PrintDesk& desk);
