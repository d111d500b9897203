#include "imagefiles/unread_content.h"

#include <cstdlib>

#include "imagefiles/image_files.h"
#include "imagefiles/read_bytes.h"
#include "imagefiles/tags/tag_numbers.h"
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

}  // namespace

UnreadContent findUnreadContent(const std::string& path) try {
  CblFileStream stream(path);
  const EblImageFileType type = imageTypeOfFile(path);
  if (!stream.openForReading()) return UnreadContent::none;
  if (type == EblImageFileType::tiff) return findInTiff(stream);
  return type == EblImageFileType::psd ? findInPhotoshopFile(stream) : UnreadContent::none;
} catch (const DataError&) {
  return UnreadContent::none;
}
