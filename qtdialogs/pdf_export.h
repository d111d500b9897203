#pragma once

#include "interfaces/pdf_export.h"

/// See `PdfExport`.
bool exportPdf(const PdfPageList& pages, const PdfPathHolder& target);
