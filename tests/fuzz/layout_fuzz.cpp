#include <cstdint>
#include <cstdlib>

#include "print/layout/layout_document.h"
#include "print/layout/templates.h"

// Layouts and templates are read, used, and written again.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  XmlDocument document;
  document.parse({reinterpret_cast<const char*>(data), size});
  Layout layout = layoutOf(getPrintDialog(document, "/folder/").value_or(PrintLayout()));
  pagesOf(layout, {});
  if (layoutOf(storedLayoutOf(layout)).pageCount() != layout.pageCount()) std::abort();
  if (const auto record = getTemplate(document)) applyTemplateToPage(layout, 0, *record, {}, {});
  return 0;
}
