#include "imagefiles/unread_content.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "imagefiles/image_files.h"
#include "imagefiles/jpeg/jpeg_codec.h"
#include "imagefiles/jpeg/jpeg_segments.h"
#include "imagefiles/jpeg2000/jp2_boxes.h"
#include "imagefiles/jpeg2000/jpeg2000_decoder.h"
#include "imagefiles/read_bytes.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/tags/xmp_notes.h"
#include "imagefiles/tiff/tiff_reader.h"

namespace {

/// Reduced copies and masks belong to the picture beside them.
bool isPage(TiffMetadata file, const TiffDirectory& directory) {
  constexpr std::int64_t reducedCopy = 1, mask = 4, oldReducedCopy = 2;
  file.setDirectory(directory);
  return (directory.find(Tag::stripOffsets) || directory.find(Tag::tileOffsets)) &&
         (file.readNumber(Tag::newSubfileType, 0) & (reducedCopy | mask)) == 0 &&
         file.readNumber(Tag::subfileType, 0) != oldReducedCopy;
}

UnreadContent findInTiff(CblFileStream& stream) {
  constexpr std::uint16_t layersTag = 37724;
  constexpr std::size_t searched = 8;
  constexpr int grey = 1;
  const TiffMetadata file = openMainImage(stream);
  for (const TiffDirectory& directory : file.readDirectoryChain(searched)) {
    if (directory.position != file.directory().position && isPage(file, directory))
      return UnreadContent::pages;
  }
  if (file.directory().find(layersTag)) return UnreadContent::layers;
  const std::int64_t samples = file.readNumber(Tag::samplesPerPixel, 1);
  const bool isGrey = file.readNumber(Tag::photometric, samples) <= grey;
  return samples > (isGrey ? 1 : 3) ? UnreadContent::channels : UnreadContent::none;
}

/// Three sections with their lengths follow the header: a colour table, resources, and the layers. That one
/// begins with the list of the layers, which is empty when they have 16 bits and stand behind it. A single
/// layer is the picture itself.
UnreadContent findInPhotoshopFile(CblFileStream& stream) {
  constexpr std::int64_t channelsPosition = 12, depthPosition = 22, headerSize = 26, emptySection = 8;
  constexpr int grey = 1;
  const auto number = [&](std::int64_t position, std::size_t size) {
    const std::vector<std::byte> bytes = readBytesAt(stream, position, size);
    ByteReader in(bytes, ByteOrder::big);
    return size == 2 ? std::int64_t(in.u16()) : std::int64_t(in.u32());
  };
  const std::int64_t resources = headerSize + 4 + number(headerSize, 4);
  const std::int64_t layers = resources + 4 + number(resources, 4);
  if (number(layers, 4) > emptySection) {
    const bool hasList = number(layers + 4, 4) > 0;
    // It is negative when the picture has an alpha channel.
    const int count = hasList ? std::abs(std::int16_t(number(layers + 8, 2))) : 0;
    if (count > 1 || (!hasList && number(depthPosition, 2) > 8)) return UnreadContent::layers;
  }
  const std::int64_t colors = number(depthPosition + 2, 2) == grey ? 1 : 3;
  return number(channelsPosition, 2) > colors ? UnreadContent::channels : UnreadContent::none;
}

/// Cameras leave smaller copies behind the picture. Some list them in an index, which says what they are.
bool hasFurtherPicture(CblFileStream& stream, std::int64_t end) {
  constexpr std::uint32_t smallerCopy = 1;
  constexpr double likeness = 0.03;  // sides are rounded to whole blocks
  try {
    const std::vector<std::uint32_t> types = JpegSegments(stream).furtherPictureTypes();
    if (!types.empty())
      return std::ranges::any_of(types, [](std::uint32_t type) { return type >> 16 != smallerCopy; });
  } catch (const DataError&) {
    // The pictures can still be looked for.
  }
  constexpr std::string_view jpegStart = "\xFF\xD8\xFF";
  const JpegHeader first = readJpegMetadata(stream).header;
  for (auto found = findBytes(stream, end, jpegStart); found; found = findBytes(stream, end, jpegStart)) {
    end = *found;
    try {
      const std::int64_t start = *found - std::int64_t(jpegStart.size());
      const JpegHeader next = readJpegMetadata(stream, start).header;
      const double shape = double(next.width) * first.height / next.height / first.width;
      if (next.width >= first.width || std::abs(shape - 1) > likeness) return true;
      end = findJpegEnd(stream, start).value_or(end);
    } catch (const DataError&) {
      // These bytes only look like a picture.
    }
  }
  return false;
}

UnreadContent findInJpeg(CblFileStream& stream) {
  const auto end = findJpegEnd(stream);
  if (!end) return UnreadContent::none;
  if (findBytes(stream, *end, "ftyp")) return UnreadContent::film;
  return hasFurtherPicture(stream, *end) ? UnreadContent::pictures : UnreadContent::none;
}

UnreadContent findInJpeg2000(CblFileStream& stream) {
  const Jp2Boxes boxes = readJp2Boxes(stream);
  if (findBytes(stream, boxes.codestreamPosition + boxes.codestreamLength, "jp2c"))
    return UnreadContent::pictures;
  const Jpeg2000Decoder decoder(stream, boxes.codestreamPosition, boxes.codestreamLength);
  return decoder.components() == 2 ? UnreadContent::channels : UnreadContent::none;
}

UnreadContent findInFile(CblFileStream& stream, EblImageFileType type) {
  switch (type) {
    case EblImageFileType::tiff:
      return findInTiff(stream);
    case EblImageFileType::psd:
      return findInPhotoshopFile(stream);
    case EblImageFileType::jpeg:
      return findInJpeg(stream);
    case EblImageFileType::jpeg2000:
      return findInJpeg2000(stream);
    default:
      return UnreadContent::none;
  }
}

}  // namespace

UnreadContent findUnreadContent(const std::string& path) try {
  CblFileStream stream(path);
  if (!stream.openForReading()) return UnreadContent::unknown;
  const EblImageFileType type = imageTypeOfFile(path);
  const UnreadContent found = findInFile(stream, type);
  const bool mayHaveNotes = found == UnreadContent::none && type != EblImageFileType::cameraRaw;
  return mayHaveNotes && hasXmpNotes(stream) ? UnreadContent::notes : found;
} catch (const DataError&) {
  return UnreadContent::unknown;
}
