/*
 * Writes pictures band by band, either as bare samples or behind a header with 8-bit pixels. The
 * second way puts a provisional header first, because the size of the reduced picture is known
 * only after all rows have passed. The same bands go into the file and into the thumbnail
 * collector; if that yields a picture, it is appended and the header overwritten. Both ways commit
 * last, so an exception on the way leaves the file uncommitted.
 */
#include "imagefiles/raw/raw_writer.h"

#include "imagefiles/output/output_file.h"
#include "imaging/progress_thumbnail.h"

namespace {

constexpr std::int32_t rawHeaderBytes = 96;
// The header stores the sides as signed 16-bit numbers, and this is their largest value.
constexpr int longestRawSide = 32'767;

// Rounds up to a multiple of 4: a width of 5 needs 15 bytes and gets 16, a width of 4 keeps its
// 12.
int fileRowBytes(int width) {
  return (3 * width + 3) / 4 * 4;
}

std::vector<std::byte> buildHeader(const RowFormat& format, int reducedWidth, int reducedHeight,
                                   const RawFileDetails& details) {
  constexpr double factors[] = {10'000, 1, 10'000, 10'000, 10'000};
  ByteWriter header;
  header.i32(rawHeaderBytes);
  header.i16(std::int16_t(format.width));
  header.i16(std::int16_t(format.height));
  header.i32(fileRowBytes(format.width));
  header.i16(std::int16_t(reducedWidth));
  header.i16(std::int16_t(reducedHeight));
  for (const double inches : details.area) header.f64(inches);
  header.f32(details.scaleX);
  header.f32(details.scaleY);
  header.i16(details.screenRuling);
  header.i16(details.resolution);
  header.zeros(4);
  header.f64(details.qualityFactor);
  // Adding 0.5 before the cast rounds values from 0 up to the nearest whole number: 0.25 with the
  // factor 10,000 is stored as 2500.
  for (std::size_t i = 0; i < std::size(factors); ++i)
    header.i32(std::int32_t(details.developmentValues[i] * factors[i] + 0.5));
  header.zeros(rawHeaderBytes - header.size());
  return header.take();
}

template <class Sample>
void appendBlueFirst(OutputFile& file, ImageView<Sample> rows, SampleLayout layout) {
  // Samples of 16 bits keep their high byte, so 65535 becomes 255; those of 8 bits aren't shifted.
  constexpr int shift = 8 * (sizeof(Sample) - 1);
  const SamplePlaces place(rows, layout);
  Image<std::uint8_t> fileRows(rows.rows, fileRowBytes(rows.width), 1);
  for (int y = 0; y < rows.rows; ++y) {
    auto next = fileRows.view().row(y).begin();
    for (int x = 0; x < rows.width; ++x) {
      // With one channel `color % 1` is 0 each time, so grey goes into all three bytes.
      for (int color = 2; color >= 0; --color)
        *next++ = std::uint8_t(rows.row(y)[place(x, color % rows.channels)] >> shift);
    }
  }
  file.appendRows(fileRows.view());
}

template <class Sample>
void appendPictures(OutputFile& file, const WriteOrder& order) {
  const RowFormat& format = order.rows.format();
  const RawFileDetails& details = order.options.raw;
  ThumbnailCollector<Sample> collector(format.width, format.height, format.channels(), false,
                                       details.reducedThreshold, details.reducedBudget);
  consumeBands<Sample>(order.rows, format.bandRows(), order.progress,
                       [&](ImageView<Sample> band, int firstRow) {
                         collector.addRows(band, firstRow, {.layout = SampleLayout::linePlanar});
                         appendBlueFirst(file, band, SampleLayout::linePlanar);
                       });
  auto reduced = collector.finish({});
  // Without a reduced picture the first header stays, with 0 for both reduced sides.
  if (!reduced) return;
  appendBlueFirst(file,
                  ImageView(reduced->samples.data(), reduced->height, reduced->width, reduced->channels),
                  SampleLayout::interleaved);
  // The new header is as long as the old one, so it covers that exactly and leaves the pixels
  // behind it alone.
  file.replace(0, buildHeader(format, reduced->width, reduced->height, details));
}

}  // namespace

void writeRaw(const WriteOrder& order) {
  OutputFile& file = order.file;
  consumeBands(order.rows, order.progress, [&](auto band, int) { file.appendRows(band); });
  file.commit();
}

void writeRawWithHeader(const WriteOrder& order) {
  const RowFormat& format = order.rows.format();
  // Both checks come before the first append, so nothing of a refused picture gets into the file.
  if (format.channels() > 3) throw writeFailure(order.file.path(), "Sie nimmt nur Graustufen und RGB auf.");
  refuseLongerSides(order.file.path(), format, longestRawSide);
  OutputFile& file = order.file;
  file.append(buildHeader(format, 0, 0, order.options.raw));
  withSampleType(format, [&]<class Sample>(Sample) { appendPictures<Sample>(file, order); });
  file.commit();
}
