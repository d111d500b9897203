#pragma once

#include <functional>
#include <string>
#include <vector>

#include "print/ui/printer.h"
#include "qtdialogs/profiling/ui/sheet.h"

/// Sends sheets the way that pictures with a printer profile go, since a profile is only true for that way.
/// What the user sets up lasts as long as this object.
class SheetPrinter {
 public:
  explicit SheetPrinter(QWidget* owner);

  void pageSetup() { printer_.pageSetup(); }
  /// Runs the print dialog, and is true when the sheets were handed over; a failure is told to the user.
  /// `makeSheets` gets the size of the paper in millimetres. The sheets are painted on a worker.
  bool print(const std::string& title, const std::function<std::vector<Sheet>(QSizeF paperSize)>& makeSheets);

 private:
  TaggedRecordFile setupStore_;
  CblPrinter printer_;
};
