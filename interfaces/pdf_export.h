#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>

// What the library `marld` offers for PDF files.

/// A page as a file without a header: rows from the top, of blue, green, red bytes or of grey ones.
struct PdfPageNode {
  const char* rawPath = nullptr;
  std::int32_t width = 0, height = 0;
  std::span<const std::byte> profile = {};  ///< describes the pixels; may be empty
  const PdfPageNode* next = nullptr;
};

struct PdfPageList {
  const PdfPageNode* first = nullptr;
  /// Hears how many rows of all pages are done, and ends the export by answering true.
  std::function<bool(std::int64_t done, std::int64_t total)> isCancelled = {};
};

struct PdfPathHolder {
  const char* path = nullptr;
  bool mayReplace = false;  ///< Otherwise a file that stands there is an error.
};

/// `MARLSaveFileAsPSD`: every picture becomes an A4 page that it fits, and the raw files are deleted. After
/// false, `errno` says why, and the raw files and what stood at the path are as they were.
using PdfExport = bool(const PdfPageList* pages, const PdfPathHolder* pdfPath);
