#include "interfaces/pipl.h"
#include "qtdialogs/pdf_export.h"

BL_EXPORT std::int32_t getVersion() {
  return marldVersion;
}

BL_EXPORT bool MARLSaveFileAsPSD(const PdfPageList* pages, const PdfPathHolder* pdfPath) {
  return exportPdf(*pages, pdfPath->path);
}
