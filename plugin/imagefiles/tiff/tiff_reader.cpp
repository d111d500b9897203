/*
 * Turns the tags of a TIFF into a layout of strips or tiles and delivers the rows from there.
 * `parseInfo` chooses a directory, collects what it says about the picture and fills `layout_` and
 * the fields for colour model, compression and alpha; forms that aren't supported end in a
 * `ReaderError` with the reason. `startDecoding` builds `rows_` from that layout, so it has to
 * come after `parseInfo` and before `decodeRows`. Requests for metadata go a separate way: they
 * open the full image's tags anew and leave the layout alone.
 */
#include "imagefiles/tiff/tiff_reader.h"

#include <algorithm>
#include <limits>

#include "imagefiles/tags/stored_iptc.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imaging/image.h"
#include "imaging/parallel_rows.h"
#include "platform/files/paths.h"
#include "platform/text.h"

namespace {

namespace Photometric {
enum { grey = 1, redGreenBlue = 2, cmyk = 5, yCbCr = 6 };
}
namespace Compression {
enum { none = 1, lzw = 5, kodak = 65000 };
}
namespace SampleFormat {
enum { unsignedInteger = 1, undefined = 4 };
}
namespace ExtraSample {
enum { premultipliedAlpha = 1 };
}
namespace FillOrder {
enum { highBitFirst = 1, lowBitFirst = 2 };
}
namespace Planes {
enum { interleaved = 1, separate = 2 };
}
namespace Predictor {
enum { none = 1, differences = 2 };
}

/// The directory that says it holds the full image, or its reduced copy.
std::optional<TiffDirectory> findImageDirectory(const TiffMetadata& file, bool reduced) {
  // A fitting directory in fourth place or later isn't found, and the callers then stay with the
  // one they have.
  constexpr std::size_t searched = 3;
  TiffMetadata candidate = file;
  for (const TiffDirectory& directory : file.readDirectoryChain(searched)) {
    candidate.setDirectory(directory);
    // The -1 for a missing tag fits neither question. In the new tag the lowest bit marks a
    // reduced copy, so 1 and 3 fit, while 2, a page, does not; in the old tag 1 is the full image
    // and 2 the reduced one.
    const std::int64_t newType = candidate.readNumber(Tag::newSubfileType, -1);
    const std::int64_t oldType = candidate.readNumber(Tag::subfileType, -1);
    const bool fits =
        reduced ? (newType > 0 && newType % 2 == 1) || oldType == 2 : newType == 0 || oldType == 1;
    if (fits) return directory;
  }
  return std::nullopt;
}

/// A choice among the format's numbered ways; 0 and a missing tag stand for the standard one.
int readChoice(const TiffMetadata& file, std::uint16_t tag, int standard) {
  // Clamped before it becomes an int, so that a huge number can't wrap round to a known choice.
  // Negative numbers end as 0 and so as the standard.
  const std::int64_t value = std::clamp<std::int64_t>(file.readNumber(tag, standard), 0, 0xFFFF);
  return value == 0 ? standard : int(value);
}

/// A length up to `whole`, which also stands for 0 and a missing tag.
int readLength(const TiffMetadata& file, std::uint16_t tag, int whole) {
  const std::int64_t value = file.readNumber(tag, 0);
  // Numbers above `whole` give `whole` too: 100 rows per strip in a picture of 45 rows become 45,
  // which makes one strip.
  return value >= 1 && value <= whole ? int(value) : whole;
}

std::string readText(const TiffMetadata& file, std::uint16_t tag) {
  const auto value = file.readTag(tag);
  return value ? textFromBytes(value->text()) : std::string();
}

std::vector<TiffLayout::Piece> readPieces(const TiffMetadata& file, std::size_t count,
                                          std::uint16_t offsetsTag, std::uint16_t lengthsTag) {
  const auto offsets = file.readTag(offsetsTag), lengths = file.readTag(lengthsTag);
  // A single piece can do without its length, but if the tag is there, it has to be readable and
  // have the right count.
  const bool lengthNeeded = count > 1 || file.directory().find(lengthsTag);
  if (!offsets || offsets->count() != count) throw ReaderError(ReaderResult::badDataOffsets);
  if (lengthNeeded && (!lengths || lengths->count() != count)) {
    throw ReaderError(lengths ? ReaderResult::badDataLengths : ReaderResult::missingTag);
  }
  std::vector<TiffLayout::Piece> pieces(count);
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    pieces[i].position = std::uint64_t(offsets->wholeAt(i));
    // Without a length the largest 32-bit number stands in as the bound.
    pieces[i].length =
        lengths ? std::uint64_t(lengths->wholeAt(i)) : std::numeric_limits<std::uint32_t>::max();
  }
  return pieces;
}

/// Early programs packed the codes of LZW with the lowest bit first. The first code is always the one that
/// clears the table, so the first two bytes tell.
bool hasOldStyleCodes(CblFileStream& stream, const TiffLayout::Piece& strip) {
  // The clear code is 256 in nine bits. With the highest bit first the data begins with 0x80; with
  // the lowest bit first the eight zeros fill the first byte and the one becomes the lowest bit of
  // the second. This moves the stream.
  stream.seek(std::int64_t(strip.position), SeekFrom::start);
  const std::uint8_t first = stream.readByte(), second = stream.readByte();
  return first == 0 && (second & 1) == 1;
}

std::size_t countPieces(int length, int pieceLength) {
  // Rounds up without a sum that could overflow: 45 rows in strips of 7 give 44 / 7 = 6, and 7
  // with the one added below. The length has to be at least 1, which `checkSize` sees to
  // beforehand.
  const int more = (length - 1) / pieceLength;
  return 1 + std::size_t(more);
}

/// Other programs hand it on, even when they have changed the samples, so it counts only while the file is
/// the program's own. Unprocessed scans and older files have it in the tag of maker notes.
std::vector<std::byte> readOwnMakerNote(const TiffMetadata& file) {
  if (!readText(file, Tag::software).starts_with(ownSoftware)) return {};
  const auto block = file.readTag(Tag::imageResources);
  if (auto note = block ? findImageResource(block->bytes, ImageResourceId::ownMakerNote) : std::nullopt)
    return std::move(note->data);
  return file.readTagValue(Tag::exifPointer, Tag::makerNote).value_or(TagEntry()).bytes;
}

/// What the program wrote into the maker note when it made the file.
void readOwnValues(const TiffMetadata& file, ImageInfoRecord& info) {
  CblTagDirectory tags;
  if (!tags.addTag(Tag::makerNote, TagType::undefined, readOwnMakerNote(file))) return;
  const double gamma = tags.getMakerNoteValue(MakerNoteId::gamma);
  // A gamma outside these bounds leaves the value that the record started with.
  if (gamma > 0.5 && gamma < 5) info.gamma = gamma;
  const double resolution = tags.getMakerNoteValue(MakerNoteId::scanResolution);
  if (resolution < 50'000) info.scanResolution = resolution;

  // By way of 64 bits, because a double beyond the range of int, such as a large unsigned 32-bit
  // number, must not be converted to int directly.
  const auto wholeValue = [&](std::uint16_t id) { return int(std::int64_t(tags.getMakerNoteValue(id))); };
  info.scan.makerId = wholeValue(MakerNoteId::makerId);
  info.scan.modelNumber = wholeValue(MakerNoteId::modelNumber);
  info.scan.flag = wholeValue(MakerNoteId::flag) != 0;
  // Three independent bits: 5 means mirrored in x and with swapped axes, but not mirrored in y.
  const int orientation = wholeValue(MakerNoteId::orientation);
  info.scan.mirrorX = (orientation & 1) != 0;
  info.scan.mirrorY = (orientation & 2) != 0;
  info.scan.swapAxes = (orientation & 4) != 0;
  info.scan.area = {
      tags.getMakerNoteValue(MakerNoteId::areaLeft), tags.getMakerNoteValue(MakerNoteId::areaTop),
      tags.getMakerNoteValue(MakerNoteId::areaWidth), tags.getMakerNoteValue(MakerNoteId::areaHeight)};
  info.scan.bedWidth = tags.getMakerNoteValue(MakerNoteId::bedWidth);
  info.scan.bedHeight = tags.getMakerNoteValue(MakerNoteId::bedHeight);
}

/// The colours have been darkened by as much as they are clear, so white only needs to be added.
template <class Sample>
void layOnWhite(ImageView<Sample> stored, int colors, ImageView<Sample> lines) {
  // With 8 bits, a colour of 100 under an alpha of 200 becomes 100 + 255 - 200 = 155. The minimum
  // is for colours brighter than their alpha allows: 250 would give 305 and becomes 255. The plus
  // before `white` makes a temporary value, as `std::min` takes references and the inner lambda
  // captures nothing. `stored` and `lines` may be the same memory, since the alpha channel behind
  // the colours is read but not written.
  constexpr int white = std::numeric_limits<Sample>::max();
  parallelRows(lines.rows, [&](int y) {
    for (int channel = 0; channel < colors; ++channel) {
      std::ranges::transform(
          stored.plane(y, channel), stored.plane(y, colors), lines.plane(y, channel).begin(),
          [](int color, int alpha) { return Sample(std::min(color + white - alpha, +white)); });
    }
  });
}

}  // namespace

// When no directory declares itself the full image, the one that `TiffMetadata` starts with stays,
// as in simple files that have neither tag.
TiffMetadata openMainImage(CblFileStream& stream) {
  TiffMetadata file(stream);
  if (auto directory = findImageDirectory(file, false)) file.setDirectory(std::move(*directory));
  return file;
}

std::int64_t findInfraredChannel(const TiffMetadata& file, std::int64_t fileSize) {
  const auto value = file.readTag(Tag::infraredPosition);
  if (!value) return 0;
  ByteReader bytes(value->bytes);
  const std::int64_t noted = bytes.size() == 8   ? std::int64_t(bytes.u64())
                             : bytes.size() == 4 ? std::int64_t(bytes.u32())
                                                 : 0;
  if (noted == 0) return 0;
  // The last number counts because the last strip's offset and length together give the end of the
  // picture. A missing tag counts as 0.
  const auto lastNumber = [&](std::uint16_t tag) {
    const auto numbers = file.readTag(tag);
    return numbers && numbers->count() > 0 ? double(numbers->wholeAt(numbers->count() - 1)) : 0;
  };
  // The place of a channel that ends the file, with two bytes for each pixel: 1000 x 500 pixels in
  // a file of 4,000,000 bytes give 3,000,000. In doubles, absurd sizes can't overflow and may make
  // it negative, which the comparisons below sort out.
  const double last = double(fileSize) - 2 * lastNumber(Tag::imageWidth) * lastNumber(Tag::imageLength),
               endOfPicture = lastNumber(Tag::stripOffsets) + lastNumber(Tag::stripByteCounts);
  // A file that has become shorter was cut off, unless the channel now follows the picture.
  const bool isLast = last == endOfPicture || last >= std::max(double(noted), endOfPicture);
  // The end of the file tells the place unless directories reach behind it. Then the noted
  // position is taken, if it lies behind the picture and leaves room for the whole channel; if
  // not, the channel is lost.
  if (isLast && last >= double(file.endOfPages())) return std::int64_t(last);
  return double(noted) >= endOfPicture && double(noted) <= last ? noted : fileSize;
}

ImageInfoRecord CblTiffReader::parseInfo() {
  // Names, profile, own values and the infrared channel are read while `file` still stands at the
  // full image. From `selectReducedImage` on it may be the reduced one, which then supplies the
  // transfer function, size and resolution.
  TiffMetadata file = openMainImage(stream());
  readProfile(file);
  ImageInfoRecord info;
  info.documentName = readText(file, Tag::documentName);
  info.artist = readText(file, Tag::artist);
  readOwnValues(file, info);
  info.scan.infraredPosition = findInfraredChannel(file, stream().size());

  reducedImage_ = settings().preferReducedImage && selectReducedImage(file);
  // `selectReducedImage` has already parsed the layout when it succeeds.
  if (!reducedImage_) parseLayout(file);
  readTransferFunction(file);

  info.width = layout_.width;
  info.height = layout_.height;
  // Grey pictures count as one sample even with an alpha channel, as that is laid on white while
  // decoding.
  info.samplesPerPixel =
      photometric_ != Photometric::grey && layout_.samplesPerPixel > 2 ? layout_.samplesPerPixel : 1;
  info.bitsPerSample = layout_.bitsPerSample;
  const int xResolution = file.readResolution(Tag::xResolution),
            yResolution = file.readResolution(Tag::yResolution);
  if (xResolution > 0) info.xResolution = xResolution;
  info.yResolution = yResolution > 0 ? yResolution : info.xResolution;
  return info;
}

void CblTiffReader::readProfile(const TiffMetadata& file) {
  constexpr std::uint32_t largestProfile = 10'485'759;
  const TiffEntry* entry = file.directory().find(Tag::colorProfile);
  // Checked on the entry, before the value itself is read into memory.
  if (!entry || entry->count > largestProfile) return;
  if (auto profile = file.readTag(Tag::colorProfile)) setProfileData(std::move(profile->bytes));
  // The profile of such a DT file is that of the display it was made for.
  const bool isDtFile = hasExtension(path(), "dt") || hasExtension(path(), "_dt");
  // The description comes from the profile that was set just above, so this has to follow it.
  if (isDtFile && getProfileDescription().starts_with("DEvava")) setProfileData({});
}

void CblTiffReader::readTransferFunction(const TiffMetadata& file) {
  const auto table = file.readTag(Tag::transferFunction);
  if (!table || table->type != TagType::u16) return;
  std::vector<std::uint16_t> values(table->count());
  for (std::size_t i = 0; i < values.size(); ++i) values[i] = std::uint16_t(table->valueAt(i));
  setTransferFunction(std::move(values));
}

/// Turns `file` to the reduced image, if there is one that can be read.
bool CblTiffReader::selectReducedImage(TiffMetadata& file) {
  auto reduced = findImageDirectory(file, true);
  if (!reduced) return false;
  // Kept for the way back: a reduced image with a compression that isn't supported, for example,
  // makes `parseLayout` throw. What it has filled in by then doesn't matter, because the caller
  // parses the full image from the start.
  const TiffDirectory full = file.directory();
  file.setDirectory(std::move(*reduced));
  try {
    parseLayout(file);
    return true;
  } catch (const ReaderError&) {
    file.setDirectory(full);
    return false;
  }
}

void CblTiffReader::parseLayout(const TiffMetadata& file) {
  // Clears what a failed attempt at the reduced image may have left.
  layout_ = {};
  layout_.byteOrder = file.byteOrder();
  const auto width = file.readTag(Tag::imageWidth), height = file.readTag(Tag::imageLength);
  if (!width || !height) throw ReaderError(ReaderResult::missingTag);
  // Looks at the 64-bit values, before the conversion to int could cut them.
  checkSize(width->wholeAt(), height->wholeAt());
  layout_.width = int(width->wholeAt());
  layout_.height = int(height->wholeAt());
  // The order matters: the compression is judged by the samples and their depth, and strips and
  // tiles by size, compression and arrangement of planes.
  parseSamples(file);
  parseCompression(file);
  file.directory().find(Tag::stripOffsets) ? parseStrips(file) : parseTiles(file);
}

void CblTiffReader::parseSamples(const TiffMetadata& file) {
  const std::int64_t samples = file.readNumber(Tag::samplesPerPixel, 1);
  if (samples < 1) throw ReaderError(ReaderResult::noSamples);
  if (samples > 4) throw ReaderError(ReaderResult::tooManySamples);
  layout_.samplesPerPixel = int(samples);

  const auto depths = file.readTag(Tag::bitsPerSample);
  if (!depths || depths->count() != std::size_t(samples)) throw ReaderError(ReaderResult::badDepth);
  const std::int64_t depth = depths->wholeAt();
  // The depths are listed per sample, but the layout has room for just one.
  for (std::size_t i = 1; i < depths->count(); ++i) {
    if (depths->wholeAt(i) != depth) throw ReaderError(ReaderResult::mixedDepths);
  }
  if (depth != 2 && depth != 4 && depth != 8 && depth != 16) throw ReaderError(ReaderResult::badDepth);
  layout_.bitsPerSample = int(depth);
  const int format = readChoice(file, Tag::sampleFormat, SampleFormat::unsignedInteger);
  if (format != SampleFormat::unsignedInteger && format != SampleFormat::undefined)
    throw ReaderError(ReaderResult::badDepth);

  const int standard = samples == 1 ? Photometric::grey : Photometric::redGreenBlue;
  const std::int64_t photometric = file.readNumber(Tag::photometric, standard);
  if (photometric != Photometric::grey && photometric != Photometric::redGreenBlue &&
      photometric != Photometric::yCbCr && !(photometric == Photometric::cmyk && settings().allowCmyk)) {
    throw ReaderError(ReaderResult::badColorModel);
  }
  photometric_ = int(photometric);
  // The channel behind the colours is the second in grey pictures and the fourth in red, green and
  // blue. It is laid on white only if the tag calls it premultiplied; otherwise the rows pass
  // unchanged.
  const bool hasExtraSample = photometric == Photometric::grey
                                  ? samples > 1
                                  : photometric == Photometric::redGreenBlue && samples > 3;
  hasPremultipliedAlpha_ =
      hasExtraSample && file.readNumber(Tag::extraSamples, 0) == ExtraSample::premultipliedAlpha;
}

void CblTiffReader::parseCompression(const TiffMetadata& file) {
  const int planes = readChoice(file, Tag::planarConfiguration, Planes::interleaved);
  const int predictor = readChoice(file, Tag::predictor, Predictor::none);
  compression_ = readChoice(file, Tag::compression, Compression::none);
  // With one sample per pixel both arrangements are the same, so a grey file may name either for
  // strips or tiles.
  separatePlanes_ = planes == Planes::separate && layout_.samplesPerPixel > 1;
  layout_.lzw = compression_ == Compression::lzw;
  layout_.differences = predictor == Predictor::differences;
  if (planes > Planes::separate || (layout_.lzw && separatePlanes_))
    throw ReaderError(ReaderResult::badPlanes);

  const bool isKnown = compression_ == Compression::none || layout_.lzw || compression_ == Compression::kodak;
  // Differences are taken between whole samples, and those of 2 or 4 bits share a byte.
  const bool differencesOfBits = layout_.lzw && layout_.differences && layout_.bitsPerSample < 8;
  const bool reversedBits =
      readChoice(file, Tag::fillOrder, FillOrder::highBitFirst) == FillOrder::lowBitFirst;
  if (!isKnown || predictor > Predictor::differences || differencesOfBits || reversedBits) {
    throw ReaderError(ReaderResult::badCompression);
  }
}

void CblTiffReader::parseStrips(const TiffMetadata& file) {
  if (separatePlanes_) throw ReaderError(ReaderResult::badPlanes);
  layout_.pieceRows = readLength(file, Tag::rowsPerStrip, layout_.height);
  const std::size_t count = countPieces(layout_.height, layout_.pieceRows);
  layout_.pieces = readPieces(file, count, Tag::stripOffsets, Tag::stripByteCounts);
  // Needs the position of the first strip, so the pieces have to be read before.
  if (layout_.lzw && hasOldStyleCodes(stream(), layout_.pieces.front()))
    throw ReaderError(ReaderResult::badCompression);
}

void CblTiffReader::parseTiles(const TiffMetadata& file) {
  // Asked first so that an absent tag is reported as missing and not as a bad offset or length.
  for (const std::uint16_t tag : {Tag::tileWidth, Tag::tileLength, Tag::tileOffsets, Tag::tileByteCounts}) {
    if (!file.directory().find(tag)) throw ReaderError(ReaderResult::missingTag);
  }
  if (layout_.samplesPerPixel > 1 && !separatePlanes_) throw ReaderError(ReaderResult::badPlanes);
  if (layout_.lzw || layout_.bitsPerSample < 8) throw ReaderError(ReaderResult::badCompression);
  const std::int64_t tileWidth = file.readNumber(Tag::tileWidth, 0),
                     tileLength = file.readNumber(Tag::tileLength, 0);
  checkSize(tileWidth, tileLength);
  layout_.tileWidth = int(tileWidth);
  layout_.pieceRows = int(tileLength);
  const std::size_t tiles =
      countPieces(layout_.width, layout_.tileWidth) * countPieces(layout_.height, layout_.pieceRows);
  // Each channel has its own set of tiles: 61 x 45 pixels in tiles of 16 need 4 x 3 = 12, and 36
  // for three channels.
  layout_.pieces =
      readPieces(file, tiles * std::size_t(layout_.samplesPerPixel), Tag::tileOffsets, Tag::tileByteCounts);
}

void CblTiffReader::startDecoding() {
  // These two are known to the camera's thumbnail alone.
  if (photometric_ == Photometric::yCbCr) throw ReaderError(ReaderResult::badColorModel);
  if (compression_ == Compression::kodak) throw ReaderError(ReaderResult::badCompression);
  rows_.emplace(stream(), layout_);
}

void CblTiffReader::decodeRows(int firstRow, ImageView<std::uint8_t> lines) {
  decodeRowsAs(firstRow, lines);
}
void CblTiffReader::decodeRows(int firstRow, ImageView<std::uint16_t> lines) {
  decodeRowsAs(firstRow, lines);
}

template <class Sample>
void CblTiffReader::decodeRowsAs(int firstRow, ImageView<Sample> lines) {
  // Without such an alpha channel the rows go straight into the caller's memory.
  if (!hasPremultipliedAlpha_) return rows_->read(firstRow, lines);
  // The rows of a grey picture have no room for the alpha channel.
  const bool isGrey = lines.channels == 1;
  // Grey rows are read into a picture of two channels, grey and alpha, and only the result goes to
  // `lines`. For colours this image has no rows, and the work is done in place with the last
  // channel of `lines` as alpha.
  Image<Sample> greyWithAlpha(isGrey ? lines.rows : 0, lines.width, 2);
  const ImageView<Sample> stored = isGrey ? greyWithAlpha.view() : lines;
  rows_->read(firstRow, stored);
  layOnWhite(stored, stored.channels - 1, lines);
}

std::unique_ptr<TiffMetadata> CblTiffReader::openMetadata() {
  return std::make_unique<TiffMetadata>(openMainImage(stream()));
}

std::vector<std::byte> CblTiffReader::readImageResources() {
  // Taken from the full image, even while the reader delivers the reduced one.
  auto block = openMainImage(stream()).readTag(Tag::imageResources);
  return block ? std::move(block->bytes) : std::vector<std::byte>();
}

MetadataBlocks CblTiffReader::readMetadataBlocks() {
  MetadataBlocks blocks;
  const auto file = openMetadata();
  blocks.description = readText(*file, Tag::imageDescription);
  blocks.iptc = readStoredIptc(*file).bytes;
  blocks.imageResources = readImageResources();
  return blocks;
}
