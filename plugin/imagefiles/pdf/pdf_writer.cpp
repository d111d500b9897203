/*
 * Makes a one-page document in two steps. The rows of the order go band by band through
 * `keepBlueFirst` into a scratch picture; then the Qt library gets that picture's path, size and
 * profile and writes the file. The scratch picture stays in scope until the library call returns,
 * since the page refers to it by its path.
 */
#include "imagefiles/pdf/pdf_writer.h"

#include <cerrno>

#include "dialoglibrary/qt_library.h"
#include "imagefiles/output/output_file.h"
#include "imaging/sample_kernels.h"
#include "imaging/scratch_picture.h"
#include "platform/string_table.h"

namespace {

void keepBlueFirst(ScratchPicture& page, ImageView<std::uint8_t> band, int firstRow) {
  Image<std::uint8_t> pixels(band.rows, band.width, band.channels);
  // Grey bands skip the loop. For RGB the swap changes the caller's band itself, before its planes
  // are interleaved.
  for (int y = 0; y < band.rows && band.channels == 3; ++y)
    std::ranges::swap_ranges(band.plane(y, 0), band.plane(y, 2));
  interleavePlanarRows<std::uint8_t>(band, pixels.view());
  page.write(firstRow, pixels.view());
}

}  // namespace

bool isPdfExportAvailable() {
  return qtLibrary().MARLSaveFileAsPSD != nullptr;
}

void writePdf(const WriteOrder& order) {
  order.file.requireSpace(1);
  const std::string& path = order.file.path();
  if (!isPdfExportAvailable()) throw writeFailure(path, stringText(Text::noPdfLibrary));
  const RowFormat format = order.rows.format();
  ScratchPicture pixels(format, order.options.scratchFolder);
  consumeBands<std::uint8_t>(
      order.rows, format.bandRows(), order.progress,
      [&](ImageView<std::uint8_t> band, int firstRow) { keepBlueFirst(pixels, band, firstRow); });

  const ProgressLevel level(order.progress, {.message = stringText(Text::compressingPicture)});
  const std::string pixelPath = pixels.path();
  const PdfPageNode page{pixelPath.c_str(), format.width, format.height, order.metadata.profile};
  const PdfPageList list{
      &page, [&](std::int64_t done, std::int64_t total) { return order.progress.update(done, total); }};
  const PdfPathHolder pdfPath{path.c_str(), order.file.replaces()};
  order.file.requirePlace();
  if (qtLibrary().MARLSaveFileAsPSD(&list, &pdfPath)) return;
  // Saved first, because the cancel check may change `errno`. A cancelled export throws there and
  // not as a write failure.
  const int error = errno;
  order.progress.throwIfCancelled();
  throw writeFailure(path, error);
}
