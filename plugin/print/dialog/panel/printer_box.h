#pragma once

#include "print/dialog/panel/panel_part.h"

/// The printer, its settings, and the profile and intent that colours are converted with.
class PrinterBox : public PanelPart {
 public:
  explicit PrinterBox(PrintDesk* desk);

 protected:
  bool event(QEvent* event) override;
  void onCommand(int id) override;
  void showEvent(QShowEvent* event) override;

 private:
  enum Item {
    box = 1439,
    properties = 1440,
    description = 1441,
    printers = 1442,
    profile = 1446,
    intent = 1450
  };

  void showPrinterSelection();
  void warnMissingWorkingProfile();

  bool hasWarned_ = false;
};
