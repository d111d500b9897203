#pragma once

#include <functional>
#include <string>

#include "platform/progress.h"
#include "print/job/printer_setup.h"

class PageWriter;

/// Anything that can be printed: a layout, a frame, a contact sheet.
struct PrintDocument {
  std::string title;
  /// Adds the pages, on a worker. It throws `WorkFailed` or `WorkCancelled`.
  std::function<void(PageWriter& writer, Progress& progress)> writePages;
  /// A printer gets its own colours, which CUPS must leave alone.
  bool hasPrinterColors = false;
  std::string scratchFolder = {};  ///< The pages wait here for the printer; they may be large.
};

// Both throw as `writePages` does; then nothing is sent, and an older file stays.

void printDocument(const PrintDocument& document, const PrinterSetup& printer, Progress& progress);
/// The pages keep their orientation, and their colours are sRGB.
void writeDocumentAsPdf(const PrintDocument& document, const std::string& path, Progress& progress);
