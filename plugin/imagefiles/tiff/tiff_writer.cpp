/*
 * Writes a TIFF from front to back: a header built in memory, the pixels band by band, and behind
 * them what becomes known last. The header goes out with placeholders; later steps find the
 * entries through tags_ and overwrite them in the file. TiffFile keeps this order in write, while
 * the functions before it build the tags and convert the rows. buildPreviewTiff uses the same tag
 * functions but makes its file in memory.
 */
#include "imagefiles/tiff/tiff_writer.h"

#include <cmath>
#include <limits>

#include "imagefiles/bytes_of.h"
#include "imagefiles/output/output_file.h"
#include "imagefiles/output/output_tags.h"
#include "imagefiles/tags/image_resources.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imaging/progress_thumbnail.h"
#include "imaging/sample_kernels.h"
#include "platform/string_table.h"

namespace {

constexpr std::int64_t tiffHeaderBytes = 8;
/// Pictures with more pixels get a reduced one of about the budget.
constexpr std::int64_t reducedThreshold = 10'000'000, reducedBudget = 1'500'000;
/// Where count and value stand in the entry of a tag.
constexpr std::int64_t countInEntry = 4, valueInEntry = 8;

// Line art takes one bit per pixel and whole bytes per row: 17 pixels need (17 + 7) / 8 = 3 bytes.
std::int64_t fileRowBytes(const RowFormat& format) {
  return format.color == PixelColor::lineArt ? (format.width + 7) / 8 : format.rowBytes();
}

int photometricInterpretation(PixelColor color) {
  constexpr int whiteIsZero = 0, blackIsZero = 1, rgb = 2, separated = 5, lab = 8;
  switch (color) {
    case PixelColor::lineArt:
      return whiteIsZero;
    case PixelColor::grey:
      return blackIsZero;
    case PixelColor::cmyk:
      return separated;
    case PixelColor::lab:
      return lab;
    default:
      return rgb;
  }
}

// Describes the picture as a single strip of all rows. Callers append that strip right behind the
// block made from the tags.
void setTiffImageTags(CblTagDirectory& tags, const RowFormat& format, const std::vector<std::byte>& profile) {
  constexpr int notCompressed = 1, pixelAfterPixel = 1;
  const bool isLineArt = format.color == PixelColor::lineArt;
  ByteWriter bits;
  for (int channel = 0; channel < format.channels(); ++channel)
    bits.u16(std::uint16_t(isLineArt ? 1 : format.sampleBits));
  setPixelSizeTags(tags, format);
  tags.putTagBytes(Tag::newSubfileType, 0);
  tags.addTag(Tag::bitsPerSample, TagType::u16, bits.take());
  tags.putTagBytes(Tag::compression, notCompressed);
  tags.putTagBytes(Tag::photometric, photometricInterpretation(format.color));
  tags.putTagBytes(Tag::stripOffsets, 0);
  tags.putTagBytes(Tag::samplesPerPixel, format.channels());
  tags.addTag(Tag::rowsPerStrip, TagType::u32, bytesOf(format.height));
  tags.putTagBytes(Tag::stripByteCounts, std::int32_t(fileRowBytes(format) * format.height));
  tags.putTagBytes(Tag::planarConfiguration, pixelAfterPixel);
  if (!isLineArt) tags.addTag(Tag::colorProfile, TagType::undefined, profile);
  tags.selectTiffTags();
}

std::vector<std::byte> buildOwnMakerNote(const OutputMetadata& metadata) {
  constexpr std::uint32_t ownMakerId = 74;
  // Fixed point with four decimals: a gamma of 2.2 becomes 22000.
  const auto scaled = [](double value) { return std::uint32_t(std::llround(value * 10'000)); };
  CblTagDirectory tags;
  tags.resetMakerNote();
  tags.setMakerNoteRecord(MakerNoteId::gamma, true, scaled(metadata.gamma));
  tags.setMakerNoteRecord(MakerNoteId::makerId, false, ownMakerId);
  tags.setMakerNoteRecord(MakerNoteId::modelNumber, false, std::uint32_t(metadata.modelNumber));
  tags.setMakerNoteRecord(MakerNoteId::rawOutput, false, metadata.isRawOutput);
  tags.setMakerNoteRecord(MakerNoteId::scanResolution, true, scaled(metadata.scanResolution));
  return tags.findTag(Tag::makerNote)->bytes;
}

CblTagDirectory buildTiffTags(const RowFormat& format, const OutputMetadata& metadata) {
  CblTagDirectory tags = buildOutputTags(format, metadata);
  tags.removeTag(Tag::makerNote);
  tags.removeTag(Tag::gainControl);  // libtiff, which most programs read with, complains of its right type
  return tags;
}

CblTagDirectory buildMainTags(const RowFormat& format, const OutputMetadata& metadata) {
  CblTagDirectory tags = buildTiffTags(format, metadata);
  // An unprocessed scan is made to be opened again, by any version, and is wrong without the note's gamma.
  if (metadata.isRawOutput) tags.addTag(Tag::makerNote, TagType::undefined, buildOwnMakerNote(metadata));
  setTiffImageTags(tags, format, metadata.profile);
  tags.setTagText(Tag::imageDescription, getIptcCaption(metadata.iptc));
  if (std::vector<std::byte> iptc = metadata.iptc; !iptc.empty()) {
    // The tag counts units of four bytes, so the data is filled up with zeros: 10 bytes become 12.
    iptc.resize((iptc.size() + 3) / 4 * 4);
    tags.addTag(Tag::iptc, TagType::u32, std::move(iptc));
  }
  // These two get their values when the picture is written.
  tags.addTag(Tag::imageResources, TagType::u8, bytesOf(std::uint8_t(0)));
  // Eight bytes don't fit in the entry, which holds their position in the file instead;
  // appendInfrared writes there. If no infrared rows come, the value stays 0.
  if (metadata.infrared) tags.addTag(Tag::infraredPosition, TagType::undefined, bytesOf(std::int64_t(0)));
  return tags;
}

/// In the file a* and b* have a sign.
template <class Sample>
void signChroma(std::span<Sample> pixels) {
  // Flipping the top bit subtracts half the range: in 8 bits 128 becomes 0, 138 becomes 10 and 0
  // becomes -128. The lightness at i is left alone.
  constexpr Sample middle = Sample(1) << (8 * sizeof(Sample) - 1);
  for (std::size_t i = 0; i < pixels.size(); i += 3) {
    pixels[i + 1] ^= middle;
    pixels[i + 2] ^= middle;
  }
}

template <class Sample>
void convertRow(std::span<const Sample> planes, const RowFormat& format, std::span<Sample> pixels) {
  if (format.color == PixelColor::lineArt) {
    packLineArt(planes, std::span(reinterpret_cast<std::uint8_t*>(pixels.data()), pixels.size()));
    return;
  }
  interleavePlanarRow(planes, format.channels(), pixels);
  if (format.color == PixelColor::lab) signChroma(pixels);
}

/// Writes in pieces that are still in the processor's cache when the system copies them.
template <class Sample>
void appendRows(OutputFile& file, ImageView<Sample> band, const RowFormat& format) {
  constexpr std::int64_t pieceBytes = 256 << 10;
  // At least one row, however long. Rows of 30000 bytes give 262144 / 30000 = 8 rows a piece.
  const int pieceRows = int(std::max<std::int64_t>(1, pieceBytes / fileRowBytes(format)));
  Image<Sample> piece(std::min(pieceRows, band.rows),
                      int(fileRowBytes(format) / std::int64_t(sizeof(Sample))), 1);
  for (int first = 0; first < band.rows; first += pieceRows) {
    const auto rows = piece.view().band(0, std::min(pieceRows, band.rows - first));
    for (int y = 0; y < rows.rows; ++y) convertRow<Sample>(band.row(first + y), format, rows.row(y));
    file.appendRows(rows);
  }
}

class TiffFile {
 public:
  // Members are initialised in the order of their declaration, which must stay: the tags need
  // format_, and the header needs the tags.
  explicit TiffFile(const WriteOrder& order)
      : order_(order),
        format_(order.rows.format()),
        file_(order.file),
        tags_(buildMainTags(format_, order.metadata)),
        header_(tags_.writeTiffBlock(ByteOrder::little)),
        thumbnail_(ReducedCopy::forThumbnail(format_)) {}

  // The order matters: the header comes first, the image resources need the thumbnail gathered
  // from the bands, and the infrared channel, which has a 64-bit position, goes last. An exception
  // on the way skips commit.
  void write() {
    requireRoom();
    file_.append(header_);
    withSampleType(format_, [this]<class Sample>(Sample) { appendPictures<Sample>(); });
    appendImageResources();
    if (order_.metadata.infrared) appendInfrared();
    file_.commit();
  }

 private:
  bool wantsReducedImage() const {
    // Widened before multiplying, since width times height can exceed an int.
    return order_.options.reducedImage && format_.color != PixelColor::lineArt &&
           std::int64_t(format_.width) * format_.height > reducedThreshold;
  }

  /// Positions in the file have 32 bits, but for that of the infrared channel.
  void requireRoom() const {
    // An allowance, as the resources aren't built yet. The infrared channel is left out of the sum
    // because it may lie beyond 4 GiB.
    constexpr std::int64_t roomForResources = 2 << 20;
    std::int64_t bytes = std::ssize(header_) + fileRowBytes(format_) * format_.height + roomForResources +
                         std::ssize(order_.metadata.sourceResources) + std::ssize(order_.metadata.iptc);
    // The reduced picture meets its budget just roughly, so twice as much is counted: with 6 bytes
    // per pixel, 2 * 1500000 * 6 = 18000000 bytes.
    if (wantsReducedImage())
      bytes += std::ssize(header_) + 2 * reducedBudget * (format_.rowBytes() / format_.width);
    if (bytes > std::numeric_limits<std::uint32_t>::max())
      throw writeFailure(file_.path(), stringText(Text::pictureTooLarge));
    file_.requireSpace(bytes);
  }

  template <class Sample>
  void appendPictures() {
    ThumbnailCollector<Sample> reduced(format_.width, format_.height, format_.channels(), false,
                                       wantsReducedImage() ? 0 : std::numeric_limits<std::int64_t>::max(),
                                       reducedBudget);
    // One pass over the rows serves the thumbnail, the reduced picture and the file. The reduced
    // picture is written after it, since its directory goes behind the main strip.
    consumeBands<Sample>(order_.rows, format_.bandRows(), order_.progress,
                         [&](ImageView<Sample> band, int firstRow) {
                           thumbnail_.addRows(band, firstRow);
                           reduced.addRows(band, firstRow, {.layout = SampleLayout::linePlanar});
                           appendRows(file_, band, format_);
                         });
    if (auto picture = reduced.finish({})) writeReducedImage(*picture);
  }

  template <class Sample>
  void writeReducedImage(SampledThumbnail<Sample>& picture) {
    constexpr int reducedResolution = 1;
    CblTagDirectory tags;
    setTiffImageTags(tags, {picture.width, picture.height, format_.color, format_.sampleBits},
                     order_.metadata.profile);
    // Replaces the 0 from setTiffImageTags, so it must come after that call.
    tags.putTagBytes(Tag::newSubfileType, reducedResolution);
    const std::uint32_t position = nextEvenPosition();
    file_.replace(*tags_.getTagFileOffset(CblTagDirectory::nextDirectoryLink), bytesOf(position));
    // The block begins with a file header, which a second directory doesn't have. A base 8 bytes
    // lower makes up for cutting it off: for a directory at 1000 the block counts from 992.
    const std::vector<std::byte> block = tags.writeTiffBlock(ByteOrder::little, position - tiffHeaderBytes);
    file_.append(std::span(block).subspan(tiffHeaderBytes));
    if (format_.color == PixelColor::lab) signChroma(std::span(picture.samples));
    file_.append(std::as_bytes(std::span(picture.samples)));
  }

  void appendImageResources() {
    ByteWriter block = buildImageResources(thumbnail_, order_.metadata);
    writeImageResource(block, ImageResourceId::ownMakerNote, buildOwnMakerNote(order_.metadata));
    // Count and value stand side by side, so one write of two 32-bit numbers sets both.
    // nextEvenPosition may add a byte and must run before the block is appended.
    file_.replace(*tags_.getTagFileOffset(Tag::imageResources) + countInEntry,
                  bytesOf(std::uint32_t(block.size()), nextEvenPosition()));
    file_.append(block.written());
  }

  void appendInfrared() {
    const Rows rows = order_.metadata.infrared();
    if (!rows) return;
    const std::int64_t position = file_.size();
    consumeBands(*rows, order_.progress, [&](auto band, int) { appendRows(file_, band, rows->format()); });
    // The header stands at the start of the file, so an entry's position in the file is also its
    // place in header_. What is read there is the position of the eight bytes to overwrite.
    ByteReader entry(header_);
    entry.seek(std::size_t(*tags_.getTagFileOffset(Tag::infraredPosition) + valueInEntry));
    file_.replace(entry.u32(), bytesOf(position));
  }

  // Directories and values begin at even positions in a TIFF. This can change the file: at a size
  // of 1001 it appends a zero and returns 1002. The cast relies on requireRoom.
  std::uint32_t nextEvenPosition() {
    if (file_.size() % 2 != 0) file_.append(bytesOf(std::uint8_t(0)));
    return std::uint32_t(file_.size());
  }

  const WriteOrder& order_;
  RowFormat format_;
  OutputFile& file_;
  CblTagDirectory tags_;
  std::vector<std::byte> header_;
  ReducedCopy thumbnail_;
};

}  // namespace

void writeTiff(const WriteOrder& order) {
  TiffFile(order).write();
}

std::vector<std::byte> buildPreviewTiff(ImageView<const std::uint8_t> pixels, RowFormat format,
                                        const OutputMetadata& metadata) {
  // The size becomes that of the preview, while colour and sample bits stay as given and must
  // match the 8-bit pixels.
  format.width = pixels.width;
  format.height = pixels.rows;
  CblTagDirectory tags = buildTiffTags(format, metadata);
  setTiffImageTags(tags, format, {});
  ByteWriter file;
  file.bytes(tags.writeTiffBlock(ByteOrder::little));
  for (int y = 0; y < pixels.rows; ++y) {
    // A copy, because signChroma works in place and the caller's pixels are const.
    std::vector<std::uint8_t> row(pixels.row(y).begin(), pixels.row(y).end());
    if (format.color == PixelColor::lab) signChroma(std::span(row));
    file.bytes(std::as_bytes(std::span(row)));
  }
  return file.take();
}
