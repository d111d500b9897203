#pragma once

#include <string>
#include <vector>

#include "imagefiles/output/write_order.h"
#include "platform/files/temporary_file.h"

/// Whether the library that makes PDF files stands in the plug-in's folder.
bool isPdfExportAvailable();

/// Collects pages in temporary files and has the library make one document of them. Both steps throw
/// `WorkFailed` or `WorkCancelled`.
class CblPdfWriter {
 public:
  /// Grey or RGB rows of 8 bits; `profile` may be empty.
  void addPage(RowSource& rows, std::vector<std::byte> profile, Progress& progress);
  void finishDocument(const std::string& path, Progress& progress);

 private:
  struct Page {
    TemporaryFile raw;
    int width, height;
    std::vector<std::byte> profile;
  };
  std::vector<Page> pages_;
};

/// A document of one page.
void writePdf(const WriteOrder& order);
