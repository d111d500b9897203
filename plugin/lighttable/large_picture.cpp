#include "lighttable/large_picture.h"

#include <oneapi/tbb/task_arena.h>

#include <algorithm>
#include <cmath>

#include "cameraraw/camera_raw_reader.h"
#include "cameraraw/quick_development.h"
#include "cameraraw/raw_decoder.h"
#include "imaging/bitmap_rows.h"
#include "pipeline/source/file_thumbnail.h"
#include "pipeline/source/read_ahead.h"
#include "pipeline/source/read_area.h"
#include "pipeline/source/source_failure.h"
#include "thumbnails/folder_listing.h"

namespace {

PixelSize sizeWithin(PixelSize size, std::optional<PixelSize> room) {
  if (!room) return size;
  const double scale = std::min({1.0, double(room->width) / size.width, double(room->height) / size.height});
  const auto scaled = [&](int length) { return std::max(1, int(std::lround(length * scale))); };
  return {scaled(size.width), scaled(size.height)};
}

Rows resampleCentred(Rows rows, PixelSize size) {
  return resampleRows(std::move(rows), size, true, true);
}

/// Reads in small steps, so that the next picture needn't wait for a cancelled one.
Rows rowsOfReader(CblImageReader& reader, int sampleBits, Progress& progress) {
  static constexpr int rowsAtOnce = 32;
  checkReaderResult(reader.beginReading(), reader);
  const RowFormat format{reader.info().width, reader.info().height, PixelColor::rgb, sampleBits};
  return makeRows(format, [&reader, &progress](auto band, int firstRow) {
    for (int y = 0; y < band.rows; y += rowsAtOnce) {
      progress.report(firstRow + y, reader.info().height);
      checkReaderResult(reader.readRows(firstRow + y, 0, band.band(y, std::min(rowsAtOnce, band.rows - y))),
                        reader);
    }
  });
}

Rows rowsOfPixels(const Bitmap& bitmap) {
  return makeRows({bitmap.width(), bitmap.height()}, [&bitmap](auto band, int firstRow) {
    for (int y = 0; y < band.rows; ++y) {
      const std::uint8_t* pixels = bitmap.pixel(0, firstRow + y);
      for (int channel = 0; channel < 3; ++channel) {
        const auto plane = band.plane(y, channel);
        for (int x = 0; x < band.width; ++x)
          plane[std::size_t(x)] = pixels[x * bitmap.bytesPerPixel() + channel];
      }
    }
  });
}

std::unique_ptr<CblImageReader> openForView(const std::string& path, int minimumSize,
                                            const RunSettings& settings) {
  auto reader = openSrgbReader(path, minimumSize, settings);
  if (!reader || !reader->isOpen()) failToOpen(path);
  checkReaderResult(reader->readInfo(), *reader);
  return reader;
}

Bitmap developCameraFile(CblCameraRawReader& reader, PixelSize size, Progress& progress) {
  checkReaderResult(reader.convert(progress), reader);
  const Image samples =
      readAllRows<std::uint16_t>(*resampleCentred(rowsOfReader(reader, 16, progress), size));
  return developRawPreview(reader.cameraRecord(), samples.view());
}

/// Small bands stay in the cache, need little fresh memory, and leave little to do when the decoder has
/// ended.
Bitmap bitmapOfSmallBands(RowSource& rows) {
  constexpr int bandRows = 32;
  const RowFormat& format = rows.format();
  Bitmap bitmap(format.width, format.height, 32);
  if (bitmap.isEmpty()) throw std::bad_alloc();
  Image<std::uint8_t> buffer(bandRows, format.width, format.channels());
  for (int first = 0; first < format.height; first += bandRows) {
    const auto band = buffer.view().band(0, std::min(bandRows, format.height - first));
    rows.read(band);
    for (int y = 0; y < band.rows; ++y) packBitmapRow<std::uint8_t>(band.band(y, 1), bitmap.row(first + y));
  }
  return bitmap;
}

/// One thread keeps up with the decoder of a picture of this size. More would wait for each other at every
/// band, and for long while thumbnails keep all processors busy.
bool isScaledByOneThread(const ImageInfoRecord& info) {
  constexpr std::int64_t mostPixels = 8'000'000;
  return std::int64_t(info.width) * info.height <= mostPixels;
}

Bitmap embeddedPictureWithin(const std::string& path, PixelSize size) {
  const Bitmap embedded = readEmbeddedPicture(path, std::max(size.width, size.height));
  return embedded.isEmpty() ? Bitmap() : fitPreviewInto(rowsOfPixels(embedded), size);
}

}  // namespace

LargePicture::LargePicture(RowSource& rows, const std::string& scratchFolder, Progress& progress,
                           std::int64_t mostMemory)
    : format_(rows.format()) {
  if (format_.rowBytes() * format_.height > mostMemory) {
    scratch_ = keepWholePicture(rows, scratchFolder, progress);
    return;
  }
  pixels_ = Image<std::uint8_t>(format_.height, format_.width, format_.channels());
  while (rows.rowsLeft() > 0) {
    progress.report(rows.nextRow(), format_.height);
    rows.read(pixels_.view().band(rows.nextRow(), std::min(format_.bandRows(), rows.rowsLeft())));
  }
}

Bitmap LargePicture::readPreviewPiece(const Rect& piece) const {
  Bitmap bitmap(rectWidth(piece), rectHeight(piece), 32);
  Image<std::uint8_t> line(scratch_ ? 1 : 0, format_.width, format_.channels());
  for (int y = 0; y < bitmap.height(); ++y) {
    if (scratch_) scratch_->read(piece.top + y, line.view());
    packBitmapRow<std::uint8_t>(scratch_ ? std::as_const(line).view() : pixels_.view().band(piece.top + y, 1),
                                bitmap.row(y), piece.left);
  }
  return bitmap;
}

Rows LargePicture::rows() const {
  return scratch_ ? rowsOfScratchPicture(scratch_) : rowsOfImage(pixels_.view(), format_.color);
}

Bitmap fitPreviewInto(Rows rows, PixelSize room) {
  const PixelSize size = sizeWithin({rows->format().width, rows->format().height}, room);
  return bitmapOfRows(*resampleCentred(std::move(rows), size));
}

ZoomPreview buildZoomPreview(const ZoomPreviewRequest& request, const RunSettings& settings,
                             Progress& progress) {
  const std::string path = resolveShortcut(request.path);
  auto reader = openForView(path, 0, settings);
  ZoomPreview preview{{}, {}, orientationFromExifCode(exifOrientationOf(*reader))};
  std::optional<PixelSize> room = request.room;
  if (room && orientationEntry(request.orientation.value_or(preview.fileOrientation)).turn)
    std::swap(room->width, room->height);
  const PixelSize size = sizeWithin(squarePixelSize(reader->info()), room);

  Bitmap developed;
  Rows rows;
  if (!reader->isCameraRaw()) {
    if (room) reader = openForView(path, std::max(size.width, size.height), settings);
    // Decoding goes on while the rows before are scaled.
    constexpr int bandRows = 128;
    rows = resampleCentred(readAhead(rowsOfReader(*reader, 8, progress), bandRows), size);
  } else if (auto& camera = static_cast<CblCameraRawReader&>(*reader);
             request.mayConvert || !camera.needsRawConversion()) {
    developed = developCameraFile(camera, size, progress);
    rows = rowsOfPixels(developed);
  } else {
    if (room) preview.fitted = embeddedPictureWithin(path, size);
    preview.isDraft = true;
    return preview;
  }
  if (room) {
    tbb::task_arena threads(isScaledByOneThread(reader->info()) ? 1 : tbb::task_arena::automatic);
    preview.fitted = threads.execute([&] { return bitmapOfSmallBands(*rows); });
  } else {
    preview.whole = std::make_shared<LargePicture>(*rows, settings.scratchFolder, progress);
  }
  return preview;
}
