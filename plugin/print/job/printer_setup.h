#pragma once

#include <string>

#include "print/page/page.h"
#include "print/spooler/spooler.h"
#include "settings/stores/record_store.h"

/// The user's margins in millimetres, on the sheet as the user looks at it.
struct PageMargins {
  double left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const PageMargins&) const = default;
};

/// A printer and how it is set up. Without a printer the paper is A4 with 5 mm.
struct PrinterSetup {
  PrintQueue queue = {};  ///< Its name is empty when there is no printer.
  QueuePaper sheet = usualPaper();
  bool isLandscape = false;
  PageMargins margins = {};
  JobOptions options = {};

  bool hasPrinter() const { return !queue.name.empty(); }
  Paper paper() const;
  /// "Normalpapier, A4, Hochformat"
  std::string describeMedia() const;
  /// The same set-up on another queue, or on the same one read again. A paper that the queue lacks gives way
  /// to its default, and options that it lacks are dropped.
  PrinterSetup on(const PrintQueue& other) const;

  bool operator==(const PrinterSetup&) const = default;
};

/// A sheet of a size that the user has typed, in millimetres.
QueuePaper customPaperOf(const PrintQueue& queue, double width, double height);

/// The queue of a stored set-up has only its name. A damaged record gives the set-up without a printer.
PrinterSetup loadPrinterSetup(const TaggedRecordFile& appStore);
bool savePrinterSetup(TaggedRecordFile& appStore, const PrinterSetup& setup);
