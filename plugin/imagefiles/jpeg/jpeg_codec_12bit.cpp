/*
 * Reads and writes JPEG pictures with 12-bit samples through DCMTK, behind the same row interface
 * as the 8-bit codec. The library handles whole pictures, so both classes keep one in `samples_`:
 * the decoder fills it in its constructor and averages blocks of it as rows are asked for, while
 * the encoder gathers rows and compresses them in `finish`. Callers see 16-bit samples, and the
 * shift by `shiftTo16Bits` converts them on the way in and out. Markers are held back too, because
 * they have to go between the library's file header and the rest of its data.
 */
#include "imagefiles/jpeg/jpeg_codec_12bit.h"

#include <algorithm>
#include <limits>
#include <vector>

#include <dcmtk/config/osconfig.h>

#include <dcmtk/dcmjpeg/djcparam.h>
#include <dcmtk/dcmjpeg/djdijg12.h>
#include <dcmtk/dcmjpeg/djeijg12.h>

#include "imagefiles/read_bytes.h"
#include "platform/byte_reader.h"

// libjpeg-turbo is built for 8-bit samples; the 12-bit build that DCMTK brings works on whole pictures in
// memory.

namespace {

// The largest sample, 4095, becomes 65520, not 65535.
constexpr int shiftTo16Bits = 4;

const DJCodecParameter& codecParameters() {
  // Made at the first call and kept until the program ends, so it outlives each codec that is
  // given it.
  static const DJCodecParameter parameters(ECC_lossyYCbCr, EDC_guess, EUC_never, EPC_colorByPixel, OFFalse,
                                           OFFalse, OFFalse, OFTrue, 0, 0, 0, OFFalse, ESS_411);
  return parameters;
}

/// The base class prints every warning about a damaged picture.
class QuietDecompressor final : public DJDecompressIJG12Bit {
 public:
  QuietDecompressor() : DJDecompressIJG12Bit(codecParameters(), OFFalse) {}
  // Warnings have a negative level in libjpeg; other messages are dropped. The method is const in
  // the base class, hence the mutable flag.
  void emitMessage(int level) const override { hasWarned |= level < 0; }

  mutable bool hasWarned = false;
};

class JpegDecoder12Bit final : public JpegDecoder {
 public:
  JpegDecoder12Bit(CblFileStream& stream, std::int64_t start, const JpegHeader& header, int reduction)
      : reduction_(reduction), fullWidth_(header.width), fullHeight_(header.height) {
    // Rounds up, so that a last column of partial blocks counts: 1001 pixels at a reduction of 8
    // give 126.
    width_ = (header.width + reduction - 1) / reduction;
    height_ = (header.height + reduction - 1) / reduction;
    channels_ = header.channels;

    // Looks for the end marker first, so a picture that is cut off is turned down before the large
    // buffers are made.
    if (!findJpegEnd(stream, start)) throw DataError("JPEG picture is cut off");
    std::vector<std::byte> jpeg = readBytesAt(stream, start, std::uint64_t(stream.size() - start));
    const std::size_t samples = std::size_t(fullWidth_) * std::size_t(fullHeight_) * std::size_t(channels_);
    const std::size_t sampleBytes = samples * sizeof(std::uint16_t);
    // The library takes both lengths as 32-bit numbers, and the casts below would silently cut off
    // larger ones.
    if (std::max(jpeg.size(), sampleBytes) > std::numeric_limits<Uint32>::max()) {
      throw DataError("JPEG picture is too large");
    }
    samples_.resize(samples);
    QuietDecompressor decompressor;
    // The order of the conditions matters: decoding needs a successful `init`, and `hasWarned`
    // means something only after decoding. Every warning counts as a failure here.
    if (decompressor.init().bad() ||
        decompressor
            .decode(reinterpret_cast<Uint8*>(jpeg.data()), Uint32(jpeg.size()),
                    reinterpret_cast<Uint8*>(samples_.data()), Uint32(sampleBytes), OFFalse)
            .bad() ||
        decompressor.hasWarned) {
      throw DataError("JPEG picture of 12 bits cannot be decoded");
    }
  }

  void readRow(std::span<std::uint16_t> row) override {
    // Guards the end of the picture too, as `averageOfBlock` would read behind `samples_` for a
    // row below the last.
    if (nextRow_ >= height_ || row.size() < std::size_t(width_) * std::size_t(channels_)) {
      throw DataError("row lies outside the picture");
    }
    for (int x = 0; x < width_; ++x) {
      for (int channel = 0; channel < channels_; ++channel) {
        row[std::size_t(x) * std::size_t(channels_) + std::size_t(channel)] =
            averageOfBlock(x, nextRow_, channel);
      }
    }
    ++nextRow_;
  }

 private:
  std::uint16_t averageOfBlock(int x, int y, int channel) const {
    // Blocks at the right and bottom edge are smaller. With a width of 5 and a reduction of 2, the
    // third block has only column 4. As the reduced size is rounded up, each block keeps at least
    // one sample and `count` can't be 0.
    const int right = std::min((x + 1) * reduction_, fullWidth_);
    const int bottom = std::min((y + 1) * reduction_, fullHeight_);
    unsigned sum = 0, count = 0;
    for (int row = y * reduction_; row < bottom; ++row) {
      for (int column = x * reduction_; column < right; ++column, ++count) {
        sum += samples_[(std::size_t(row) * std::size_t(fullWidth_) + std::size_t(column)) *
                            std::size_t(channels_) +
                        std::size_t(channel)];
      }
    }
    // Shifting before the division keeps part of the fraction: samples 2 and 3 give 80 / 2 = 40,
    // where dividing first would give 32. Even 64 samples of 4095 stay far below the limit of the
    // sum.
    return std::uint16_t((sum << shiftTo16Bits) / count);
  }

  int reduction_, fullWidth_, fullHeight_;
  int nextRow_ = 0;
  std::vector<std::uint16_t> samples_;
};

/// Collects the picture, because the library takes it in one piece.
class JpegEncoder12Bit final : public JpegEncoder {
 public:
  JpegEncoder12Bit(CblFileStream& destination, const JpegEncoderSettings& settings)
      : destination_(destination), settings_(settings) {
    if (settings.channels != 1 && settings.channels != 3)
      throw DataError("12-bit JPEG pictures are grey or RGB");
    // Comes before the sizes are multiplied, where a negative one would turn huge, and keeps them
    // within the `Uint16` that `finish` casts them to.
    if (settings.width < 1 || settings.height < 1 || std::max(settings.width, settings.height) > 65500) {
      throw DataError("JPEG pictures have 1 to 65500 rows and columns");
    }
    samples_.reserve(std::size_t(settings.width) * std::size_t(settings.height) *
                     std::size_t(settings.channels));
  }

  void writeMarker(std::uint8_t marker, std::span<const std::byte> contents) override {
    constexpr std::size_t longest = 65533;
    if (contents.size() > longest) throw DataError("JPEG segment is too long");
    markers_.u8(0xFF);
    markers_.u8(marker);
    // The length field counts its own two bytes, so 65533 bytes of contents give 65535, the most
    // that it can hold.
    markers_.u16(std::uint16_t(contents.size() + 2));
    markers_.bytes(contents);
  }

  void writeRow(std::span<const std::uint16_t> row) override {
    const std::size_t rowSamples = std::size_t(settings_.width) * std::size_t(settings_.channels);
    if (row.size() < rowSamples) throw DataError("row is too short");
    // Brings 16 bits back to 12: 0xFFFF becomes 0x0FFF. Samples beyond the picture's width are
    // ignored.
    for (const std::uint16_t sample : row.first(rowSamples)) samples_.push_back(sample >> shiftTo16Bits);
  }

  void finish() override {
    // The library learns only the dimensions, so the buffer has to match them exactly, whatever
    // number of rows has come.
    samples_.resize(std::size_t(settings_.width) * std::size_t(settings_.height) *
                    std::size_t(settings_.channels));
    DJCompressIJG12Bit compressor(codecParameters(), settings_.progressive ? EJM_progressive : EJM_sequential,
                                  Uint8(settings_.quality));
    Uint8* encoded = nullptr;
    Uint32 length = 0;
    const bool failed = compressor
                            .encode(Uint16(settings_.width), Uint16(settings_.height),
                                    settings_.channels == 1 ? EPI_Monochrome2 : EPI_RGB,
                                    Uint16(settings_.channels), samples_.data(), encoded, length)
                            .bad();
    // The library allocates the result and leaves it to the caller. It gets its owner before the
    // check, so it is freed on failure as well.
    const std::unique_ptr<Uint8[]> owner(encoded);
    if (failed) throw DataError("JPEG picture of 12 bits cannot be encoded");
    writeWithMarkers(std::as_bytes(std::span(encoded, length)));
  }

 private:
  /// The library's data begin with a start marker and a JFIF segment, which has the density.
  void writeWithMarkers(std::span<const std::byte> jpeg) {
    // The start marker takes 2 bytes, then the segment's marker 2, its length 2, the identifier 5
    // and the version 2, which puts the unit at 13. The densities follow at 14 and 16, and two
    // bytes of thumbnail size at 18 end the head at 20.
    constexpr std::size_t densityUnit = 13, headBytes = 20;
    ByteWriter head(ByteOrder::big);
    head.bytes(jpeg.first(headBytes));
    // Unit 1 stands for pixels per inch, as in the settings.
    head.replace(densityUnit, std::uint8_t(1));
    head.replace(densityUnit + 1, std::uint16_t(settings_.xDensity));
    head.replace(densityUnit + 3, std::uint16_t(settings_.yDensity));
    // The JFIF segment has to follow the start marker directly, so the caller's segments come
    // after it and before the tables and pixels.
    head.bytes(markers_.written());
    write(head.written());
    write(jpeg.subspan(headBytes));
  }

  void write(std::span<const std::byte> bytes) {
    if (destination_.write(bytes.data(), bytes.size()) != bytes.size())
      throw DataError("JPEG file cannot be written");
  }

  CblFileStream& destination_;
  JpegEncoderSettings settings_;
  // JPEG stores numbers of two bytes with the high one first.
  ByteWriter markers_{ByteOrder::big};
  std::vector<std::uint16_t> samples_;
};

}  // namespace

std::unique_ptr<JpegDecoder> createJpegDecoder12Bit(CblFileStream& stream, std::int64_t start,
                                                    const JpegHeader& header, int reduction) {
  return std::make_unique<JpegDecoder12Bit>(stream, start, header, reduction);
}

std::unique_ptr<JpegEncoder> createJpegEncoder12Bit(CblFileStream& destination,
                                                    const JpegEncoderSettings& settings) {
  return std::make_unique<JpegEncoder12Bit>(destination, settings);
}
