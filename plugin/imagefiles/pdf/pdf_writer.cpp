#include "imagefiles/pdf/pdf_writer.h"

#include <cerrno>

#include "dialoglibrary/qt_library.h"
#include "imagefiles/output/output_file.h"
#include "imaging/sample_kernels.h"
#include "platform/string_table.h"

namespace {

void keepBlueFirst(ScratchPicture& page, ImageView<std::uint8_t> band, int firstRow) {
  Image<std::uint8_t> pixels(band.rows, band.width, band.channels);
  for (int y = 0; y < band.rows && band.channels == 3; ++y)
    std::ranges::swap_ranges(band.plane(y, 0), band.plane(y, 2));
  interleavePlanarRows<std::uint8_t>(band, pixels.view());
  page.write(firstRow, pixels.view());
}

}  // namespace

bool isPdfExportAvailable() {
  return qtLibrary().MARLSaveFileAsPSD != nullptr;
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
  if (!qtLibrary().MARLSaveFileAsPSD(&list, &pdfPath)) {
    const int error = errno;
    progress.throwIfCancelled();
    throw writeFailure(path, error);
  }
  pages_.clear();
}

void writePdf(const WriteOrder& order) {
  // A path that can't be written shall be known before the picture is made.
  const OutputFile file(order.path);
  file.requireSpace(1);
  CblPdfWriter writer;
  writer.addPage(order.rows, order.metadata.profile, order.options.scratchFolder, order.progress);
  file.requirePlace();
  writer.finishDocument(order.path, order.progress);
}
