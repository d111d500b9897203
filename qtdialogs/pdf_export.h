#pragma once

#include <string>

#include "interfaces/pdf_export.h"

/// See `PdfExport`.
bool exportPdf(const PdfPageList& pages, const std::string& path);
