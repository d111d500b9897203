#include "imagefiles/pdf/pdf_writer.h"

#include <dlfcn.h>

#include <cerrno>

#include "imagefiles/output/output_file.h"
#include "imaging/sample_kernels.h"
#include "interfaces/pdf_export.h"
#include "platform/files/folders.h"
#include "platform/files/paths.h"
#include "platform/string_table.h"

namespace {

/// Null without the library. It stays loaded.
PdfExport* bindQtLibrary() {
  const std::string path = joinPath(getModuleFolder(), "marld.so");
  void* library = path.empty() ? nullptr : dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!library) return nullptr;
  auto* getVersion = reinterpret_cast<GetVersionExport*>(dlsym(library, "getVersion"));
  if (!getVersion || getVersion() != marldVersion) return nullptr;
  return reinterpret_cast<PdfExport*>(dlsym(library, "MARLSaveFileAsPSD"));
}

PdfExport* pdfExport() {
  static PdfExport* const bound = bindQtLibrary();
  return bound;
}

void keepBlueFirst(ScratchPicture& page, ImageView<std::uint8_t> band, int firstRow) {
  Image<std::uint8_t> pixels(band.rows, band.width, band.channels);
  for (int y = 0; y < band.rows && band.channels == 3; ++y)
    std::ranges::swap_ranges(band.plane(y, 0), band.plane(y, 2));
  interleavePlanarRows<std::uint8_t>(band, pixels.view());
  page.write(firstRow, pixels.view());
}

}  // namespace

bool isPdfExportAvailable() {
  return pdfExport() != nullptr;
}

void CblPdfWriter::addPage(RowSource& rows, std::vector<std::byte> profile, const std::string& scratchFolder,
                           Progress& progress) {
  auto pixels = std::make_unique<ScratchPicture>(rows.format(), scratchFolder);
  consumeBands<std::uint8_t>(
      rows, rows.format().bandRows(), progress,
      [&](ImageView<std::uint8_t> band, int firstRow) { keepBlueFirst(*pixels, band, firstRow); });
  std::string path = pixels->path();
  pages_.push_back({std::move(pixels), std::move(path), std::move(profile)});
}

void CblPdfWriter::finishDocument(const std::string& path, Progress& progress) {
  if (!isPdfExportAvailable()) throw writeFailure(path, stringText(Text::noPdfLibrary));
  std::vector<PdfPageNode> nodes;
  for (const Page& page : pages_)
    nodes.push_back(
        {page.path.c_str(), page.pixels->format().width, page.pixels->format().height, page.profile});
  for (std::size_t i = 1; i < nodes.size(); ++i) nodes[i - 1].next = &nodes[i];

  const ProgressLevel level(progress, {.message = stringText(Text::compressingPicture)});
  const PdfPageList list{nodes.empty() ? nullptr : nodes.data(),
                         [&](std::int64_t done, std::int64_t total) { return progress.update(done, total); }};
  const PdfPathHolder pdfPath{path.c_str()};
  if (!pdfExport()(&list, &pdfPath)) {
    const int error = errno;
    progress.throwIfCancelled();
    throw writeFailure(path, error);
  }
  pages_.clear();
}

void writePdf(const WriteOrder& order) {
  // A path that can't be written shall be known before the picture is made.
  OutputFile(order.path).requireSpace(1);
  CblPdfWriter writer;
  writer.addPage(order.rows, order.metadata.profile, order.options.scratchFolder, order.progress);
  writer.finishDocument(order.path, order.progress);
}
