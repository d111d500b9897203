#include "imagefiles/jpeg/jpeg_writer.h"

#include <cmath>
#include <exception>

#include "imagefiles/bytes_of.h"
#include "imagefiles/jpeg/jpeg_codec.h"
#include "imagefiles/output/output_file.h"
#include "imagefiles/output/output_tags.h"
#include "imagefiles/tags/image_resources.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/tags/thumbnail_resource.h"
#include "imaging/sample_kernels.h"

namespace {

constexpr int longestJpegSide = 65'500;
constexpr std::uint16_t profileMarker = 0xFFE2, resourcesMarker = 0xFFED;
/// One segment holds so many bytes of a profile or of image resources.
constexpr std::size_t longestChunk = 65'519;

/// Takes what the encoder writes. Its first segment goes to the file; the rest waits in a spool, because the
/// thumbnail that stands before it is known only at the end.
class SplitDestination : public CblFileStream {
 public:
  SplitDestination(OutputFile& file, PixelColor color)
      : file_(file), spool_(file.path()), headLeft_(color == PixelColor::cmyk ? adobeHead : jfifHead) {}

  /// Nothing may be thrown through the codec.
  std::size_t write(const void* source, std::size_t count) override try {
    const std::span bytes(static_cast<const std::byte*>(source), count);
    const std::size_t head = std::min(count, headLeft_);
    file_.append(bytes.first(head));
    spool_.append(bytes.subspan(head));
    headLeft_ -= head;
    return count;
  } catch (const WorkFailed&) {
    failure_ = std::current_exception();
    return 0;
  }

  void throwFailure() const {
    if (failure_) std::rethrow_exception(failure_);
  }
  void appendRest() { file_.appendFile(spool_); }

 private:
  static constexpr std::size_t jfifHead = 20, adobeHead = 18;
  OutputFile& file_;
  OutputFile spool_;
  std::size_t headLeft_;
  std::exception_ptr failure_;
};

JpegEncoderSettings encoderSettings(const RowFormat& format, const JPEGOptions& options) {
  const auto density = [](double resolution) {
    return int(std::lround(std::clamp(resolution, 1.0, 65535.0)));
  };
  return {.width = format.width,
          .height = format.height,
          .channels = format.channels(),
          .depth = format.sampleBits == 16 ? 12 : 8,
          .quality = std::clamp<int>(options.quality, 1, 100),
          .forceBaseline = options.baseline != 0,
          .optimized = options.optimised != 0,
          .progressive = options.progressive != 0,
          .xDensity = density(format.xResolution),
          .yDensity = density(format.yResolution)};
}

template <class Sample>
void encodeBand(JpegEncoder& encoder, ImageView<Sample> band) {
  std::vector<Sample> pixels(band.rowSamples());
  for (int y = 0; y < band.rows; ++y) {
    interleavePlanarRow<Sample>(band.row(y), band.channels, pixels);
    // In these files no ink is the highest value.
    if (band.channels == 4) std::ranges::transform(pixels, pixels.begin(), std::bit_not<Sample>());
    encoder.writeRow(std::span<const Sample>(pixels));
  }
}

/// Spreads the bytes over as many segments as they need. Each begins with the name and, where they are
/// `numbered`, with its number and their count.
void appendSegments(OutputFile& file, std::uint16_t marker, std::string_view name, bool numbered,
                    std::span<const std::byte> bytes) {
  const std::size_t count = (bytes.size() + longestChunk - 1) / longestChunk;
  for (std::size_t number = 1; number <= count; ++number) {
    const auto chunk = bytes.first(std::min(bytes.size(), longestChunk));
    bytes = bytes.subspan(chunk.size());
    ByteWriter segment(ByteOrder::big);
    segment.u16(marker);
    segment.u16(0);
    segment.characters(name);
    segment.u8(0);
    if (numbered) {
      segment.u8(std::uint8_t(number));
      segment.u8(std::uint8_t(count));
    }
    segment.bytes(chunk);
    segment.replace(2, std::uint16_t(segment.size() - 2));
    file.append(segment.written());
  }
}

void writePhotoshopSegment(OutputFile& file, const ReducedCopy& thumbnail, const OutputMetadata& metadata) {
  ByteWriter resources(ByteOrder::big);
  resources.bytes(makeThumbnailResource(thumbnail.toRgb(metadata.profile).view()));
  if (!metadata.iptc.empty()) writeImageResource(resources, ImageResourceId::iptc, metadata.iptc);
  appendSegments(file, resourcesMarker, "Photoshop 3.0", false, resources.written());
}

/// Most makers' notes hold positions that count from the start of the source's tags, and are nonsense at any
/// other place. These count from their own start.
bool isMovable(const TagEntry& makerNote) {
  using namespace std::string_view_literals;
  constexpr std::string_view signatures[] = {"Apple iOS", "FUJIFILM",  "Nikon\0\2"sv,
                                             "OLYMPUS",   "OM SYSTEM", "PENTAX "};
  const std::string_view note(reinterpret_cast<const char*>(makerNote.bytes.data()), makerNote.bytes.size());
  return std::ranges::any_of(signatures,
                             [&](std::string_view signature) { return note.starts_with(signature); });
}

/// Luminance and the two differences, or luminance alone; EXIF has no numbers for inks.
void describeComponents(CblTagDirectory& tags, PixelColor color) {
  constexpr std::uint16_t centered = 1;
  std::vector<std::byte> components(4);
  if (color != PixelColor::cmyk) components[0] = std::byte(1);
  if (color == PixelColor::rgb) components[1] = std::byte(2), components[2] = std::byte(3);
  tags.addTag(Tag::componentsConfiguration, TagType::undefined, std::move(components));
  tags.addTag(Tag::chromaPositioning, TagType::u16, bytesOf(centered));
  tags.selectTag(Tag::chromaPositioning);
}

void writeExifSegment(OutputFile& file, const RowFormat& format, const OutputMetadata& metadata) {
  CblTagDirectory tags = buildOutputTags(format, metadata);
  if (const TagEntry* note = tags.findTag(Tag::makerNote); note && !isMovable(*note))
    tags.removeTag(Tag::makerNote);
  describeComponents(tags, format.color);
  file.append(tags.buildExifSegment());
}

}  // namespace

void writeJpeg(const WriteOrder& order) {
  const RowFormat& format = order.rows.format();
  refuseLongerSides(order.file.path(), format, longestJpegSide);
  OutputFile& file = order.file;
  SplitDestination destination(file, format.color);
  ReducedCopy thumbnail = ReducedCopy::forThumbnail(format);
  try {
    const auto encoder = createJpegEncoder(destination, encoderSettings(format, order.options.jpeg));
    consumeBands(order.rows, order.progress, [&](auto band, int firstRow) {
      thumbnail.addRows(band, firstRow);
      encodeBand(*encoder, band);
    });
    encoder->finish();
  } catch (const DataError&) {
    destination.throwFailure();
    throw writeFailure(file.path(), "Die Kompression ist fehlgeschlagen.");
  }
  order.progress.throwIfCancelled();
  writePhotoshopSegment(file, thumbnail, order.metadata);
  appendSegments(file, profileMarker, "ICC_PROFILE", true, order.metadata.profile);
  writeExifSegment(file, format, order.metadata);
  destination.appendRest();
  file.commit();
}
