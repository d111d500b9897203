/*
 * Turns one JPEG picture in a stream into rows of samples, at full size or reduced. parseInfo has
 * to run first: it fills the metadata and the reduction on which the decoder and the tag methods
 * rely. startDecoding then makes a decoder that only goes forward, and nextRow_ keeps track of its
 * place. Unusable metadata end the reading with a ReaderError, while a damaged tag block counts as
 * missing.
 */
#include "imagefiles/jpeg/jpeg_reader.h"

#include <algorithm>

#include "imagefiles/split_pixels.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/tags/tiff_metadata.h"

CblJpegReader::CblJpegReader(std::shared_ptr<CblFileStream> stream, ImageReaderSettings settings,
                             std::int64_t start)
    : CblImageReader(std::move(stream), std::move(settings)), start_(start) {}

ImageInfoRecord CblJpegReader::parseInfo() {
  metadata_ = {};
  try {
    metadata_ = readJpegMetadata(stream(), start_);
  } catch (const DataError&) {
    throw ReaderError(ReaderResult::failed);
  }
  const JpegHeader& header = metadata_.header;
  if (header.width == 0 || header.height == 0) throw ReaderError(ReaderResult::failed);
  if (header.channels != 1 && header.channels != 3) throw ReaderError(ReaderResult::badColorModel);
  setProfileData(metadata_.profile);

  reduction_ = chooseJpegReduction(header.width, header.height, settings().minimumSize);
  ImageInfoRecord info;
  // Rounds up, so that pixels left over at the edge still get one of their own: 37 at a reduction
  // of 4 gives 10.
  info.width = (header.width + reduction_ - 1) / reduction_;
  info.height = (header.height + reduction_ - 1) / reduction_;
  info.samplesPerPixel = header.channels;
  info.bitsPerSample = header.depth > 8 ? 16 : 8;
  int resolution = metadata_.resolution.value_or(0);
  // The JFIF value goes first, then EXIF, and the default of ImageInfoRecord comes last.
  if (const auto tags = openMetadata(); tags && resolution == 0)
    resolution = tags->readResolution(Tag::xResolution);
  if (resolution == 0) resolution = info.xResolution;
  // Fewer pixels cover the same length: 300 per inch at a reduction of 4 become 75.
  info.xResolution = info.yResolution = std::max(1, resolution / reduction_);
  return info;
}

void CblJpegReader::startDecoding() {
  decoder_ = createJpegDecoder(stream(), start_, metadata_.header, reduction_, settings().acceptsDamage);
  nextRow_ = 0;
}

void CblJpegReader::stopDecoding() {
  decoder_.reset();
}

void CblJpegReader::decodeRows(int firstRow, ImageView<std::uint8_t> lines) {
  decodeRowsAs(firstRow, lines);
}
void CblJpegReader::decodeRows(int firstRow, ImageView<std::uint16_t> lines) {
  decodeRowsAs(firstRow, lines);
}

template <class Sample>
void CblJpegReader::decodeRowsAs(int firstRow, ImageView<Sample> lines) {
  // The decoder cannot go back. For row 16 after row 17 nextRow_ is 18, so decoding starts over
  // and 16 rows are read and dropped.
  if (firstRow < nextRow_) startDecoding();
  std::vector<Sample> pixels(lines.rowSamples());
  for (; nextRow_ < firstRow; ++nextRow_) decoder_->readRow(pixels);
  for (int y = 0; y < lines.rows; ++y, ++nextRow_) {
    if (lines.channels == 1) {
      decoder_->readRow(lines.row(y));
    } else {
      decoder_->readRow(pixels);
      splitPixels<3>(pixels.data(), lines, y);
    }
  }
}

std::unique_ptr<TiffMetadata> CblJpegReader::openMetadata() {
  const auto [position, length] = metadata_.exif;
  if (position == 0) return nullptr;
  try {
    return std::make_unique<TiffMetadata>(stream(), position, length);
  } catch (const DataError&) {
    return nullptr;
  }
}

void CblJpegReader::readExifFields(std::span<ExifField> fields) {
  if (const auto [position, length] = metadata_.printIm; position > 0) {
    try {
      TiffMetadata(stream(), position, length).readExifFields(fields);
    } catch (const DataError&) {
      // The EXIF block has most of it too.
    }
  }
  CblImageReader::readExifFields(fields);
}

std::vector<std::byte> CblJpegReader::readImageResources() {
  return metadata_.imageResources;
}

bool CblJpegReader::drawEmbeddedThumbnail(Bitmap& target) {
  const auto tags = openMetadata();
  // The thumbnail is a JPEG picture of its own within the same stream. Without tags or a position
  // the result is false.
  const auto position = tags ? tags->jpegThumbnailPosition() : std::nullopt;
  return position && drawStoredThumbnail(readJpegBitmap(stream(), *position), target);
}
