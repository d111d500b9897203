#pragma once

#include <memory>
#include <string>
#include <vector>

#include "imagefiles/output/write_order.h"
#include "imaging/scratch_picture.h"

/// Tells whether the library that makes PDF files stands in the plug-in's folder.
bool isPdfExportAvailable();

/// Collects pages in scratch files and has the library make one document of them. Both steps throw
/// `WorkFailed` or `WorkCancelled`.
class CblPdfWriter {
 public:
  /// Grey or RGB rows of 8 bits; `profile` may be empty.
  void addPage(RowSource& rows, std::vector<std::byte> profile, const std::string& scratchFolder,
               Progress& progress);
  void finishDocument(const std::string& path, Progress& progress);

 private:
  struct Page {
    std::unique_ptr<ScratchPicture> pixels;  ///< interleaved, blue first
    std::string path;
    std::vector<std::byte> profile;
  };
  std::vector<Page> pages_;
};

/// A document of one page.
void writePdf(const WriteOrder& order);
