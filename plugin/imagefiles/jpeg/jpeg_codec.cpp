/*
 * Reads and writes JPEG pictures of 8 bits through libjpeg and hands those of 12 bits to the other
 * codec. Library errors jump out of C code into `trapped`, which throws them as `DataError`; every
 * library call of the decoder and encoder except the final destruction runs inside it. Compressed
 * data pass through a `FileSource` or `FileDestination`, whose buffer sits between the library and
 * a `CblFileStream`. A decoder reads the header and starts in its constructor, then gives one row
 * per call; an encoder takes markers, then rows, then `finish`. The bitmap functions at the end
 * run these steps for a whole picture.
 */
#include "imagefiles/jpeg/jpeg_codec.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <span>
#include <string>

#include <jpeglib.h>

#include <jerror.h>

#include "imagefiles/jpeg/jpeg_codec_12bit.h"
#include "imagefiles/read_bytes.h"

namespace {

/// Brings an error inside the library back to the call that ran into it.
struct JpegErrorTrap {
  jpeg_error_mgr manager;  ///< first, because the library knows only this part
  std::jmp_buf caller;
  // Once set it stays set, so each later `trapped` call throws the first message again without
  // touching the codec.
  bool failed = false;
  bool acceptsDamage = false;
  char message[JMSG_LENGTH_MAX];
};

// The library requires that this handler doesn't return. The message is formatted before the jump,
// while the codec still holds its parameters, and kept in the trap for `trapped` to throw.
[[noreturn]] void jpegErrorExit(j_common_ptr codec) {
  auto* trap = reinterpret_cast<JpegErrorTrap*>(codec->err);
  trap->manager.format_message(codec, trap->message);
  trap->failed = true;
  std::longjmp(trap->caller, 1);
}

/// The library only warns of pixels that are missing or wrong, and makes some up. Its other warnings are of
/// no interest.
bool warnsOfDamage(const jpeg_error_mgr& manager) {
  switch (manager.msg_code) {
    case JWRN_HIT_MARKER:
    case JWRN_HUFF_BAD_CODE:
    case JWRN_ARITH_BAD_CODE:
    case JWRN_MUST_RESYNC:
      return true;
    // The second parameter is the marker that was found after the surplus bytes. Restart markers
    // 0xD0 to 0xD7 stand within the pixel data, so bytes before them count as damage; before the
    // end marker 0xD9 they don't.
    case JWRN_EXTRANEOUS_DATA:
      // Bytes that nobody needs may stand behind the picture, but not between its parts.
      return manager.msg_parm.i[1] >= JPEG_RST0 && manager.msg_parm.i[1] <= JPEG_RST0 + 7;
    default:
      return false;
  }
}

bool acceptsDamage(j_common_ptr codec) {
  return reinterpret_cast<JpegErrorTrap*>(codec->err)->acceptsDamage;
}

jpeg_error_mgr* setErrorTrap(JpegErrorTrap& trap) {
  // Fills in all handlers, so it has to come before the two that are replaced below.
  jpeg_std_error(&trap.manager);
  trap.manager.error_exit = jpegErrorExit;
  // Takes the place of the library's handler, which would print warnings. The library stores the
  // message code before this call, so `warnsOfDamage` can look at it and the error exit can format
  // it.
  trap.manager.emit_message = [](j_common_ptr codec, int) {
    if (!acceptsDamage(codec) && warnsOfDamage(*codec->err)) jpegErrorExit(codec);
  };
  return &trap.manager;
}

/// Runs calls of the library and throws its error as `DataError`; a codec can't go on after one. The error
/// leaves `calls` by a jump, so they must not own anything.
template <class Calls>
void trapped(JpegErrorTrap& trap, Calls calls) {
  if (trap.failed) throw DataError(trap.message);
  // Has to be set anew for each call, since a jump target is only valid while the function that
  // called `setjmp` is running. The first return is 0; a jump from `jpegErrorExit` comes back here
  // with 1.
  if (setjmp(trap.caller) != 0) throw DataError(trap.message);
  calls();
}

/// A codec object of the library that is freed with its owner, also when the owner's constructor throws.
template <class Codec>
struct OwnedCodec : Codec {
  // Zeroing the codec lets `jpeg_destroy` cope with one that was never created, as it then finds
  // no memory manager. The error handler has to be there before creation, which may already report
  // an error.
  explicit OwnedCodec(JpegErrorTrap& trap) : Codec{} { this->err = setErrorTrap(trap); }
  ~OwnedCodec() { jpeg_destroy(reinterpret_cast<j_common_ptr>(static_cast<Codec*>(this))); }
  OwnedCodec(const OwnedCodec&) = delete;
  OwnedCodec& operator=(const OwnedCodec&) = delete;
};

constexpr std::size_t bufferBytes = 65536;

struct FileSource {
  jpeg_source_mgr manager{};  ///< first, because the library knows only this part
  CblFileStream* stream = nullptr;
  // Advances by the bytes really read, and by skips that go beyond the buffer.
  std::int64_t position = 0;     ///< behind the buffer; others may read the stream in between
  std::span<const JOCTET> rest;  ///< of the buffer, which the library hasn't seen yet
  JOCTET buffer[bufferBytes];
};

void readIntoBuffer(j_decompress_ptr codec, FileSource& source) {
  source.stream->seek(source.position, SeekFrom::start);
  std::size_t count = source.stream->read(source.buffer, sizeof source.buffer);
  source.position += std::int64_t(count);
  // At the end of the data the library gets an end marker made up here. If pixels of a plain
  // picture are still missing, it runs into that marker and warns with `JWRN_HIT_MARKER`, which
  // becomes an error unless damage is accepted. So only a lost end marker passes unnoticed.
  if (count == 0) {
    // A plain picture may lack just its end marker. With the other kinds, missing data would go unnoticed.
    const bool hidesLoss =
        codec->progressive_mode || codec->arith_code || codec->comps_in_scan < codec->num_components;
    if (hidesLoss && !acceptsDamage(reinterpret_cast<j_common_ptr>(codec))) ERREXIT(codec, JERR_INPUT_EOF);
    source.buffer[0] = 0xFF;
    source.buffer[1] = JPEG_EOI;
    count = 2;
  }
  source.rest = {source.buffer, count};
}

boolean fillInputBuffer(j_decompress_ptr codec) {
  // While it has more than this, the library passes over wrong codes without a warning.
  constexpr std::size_t watchedBytes = 511;
  auto& source = *reinterpret_cast<FileSource*>(codec->src);
  // The library gets the buffer in small pieces: 65536 bytes make 128 pieces of 511 and a last one
  // of 128, and only then is the stream read again. A refill leaves at least the two bytes of the
  // made-up marker, so a piece is never empty and `TRUE` is always right.
  if (source.rest.empty()) readIntoBuffer(codec, source);
  const auto next = source.rest.first(std::min(source.rest.size(), watchedBytes));
  source.rest = source.rest.subspan(next.size());
  source.manager.next_input_byte = next.data();
  source.manager.bytes_in_buffer = next.size();
  return TRUE;
}

// Takes the bytes from three places in order: the piece the library has, the rest of the buffer,
// and the stream. With 200 and 500 bytes left in the first two, a skip of 1000 empties both and
// moves `position` on by 300.
void skipInputData(j_decompress_ptr codec, long count) {
  auto& source = *reinterpret_cast<FileSource*>(codec->src);
  // A negative count would turn into a huge one in the unsigned type below.
  if (count <= 0) return;
  std::size_t left = std::size_t(count);
  const std::size_t seen = std::min(left, source.manager.bytes_in_buffer);
  source.manager.next_input_byte += seen;
  source.manager.bytes_in_buffer -= seen;
  left -= seen;
  const std::size_t unseen = std::min(left, source.rest.size());
  source.rest = source.rest.subspan(unseen);
  source.position += std::int64_t(left - unseen);
}

void setFileSource(jpeg_decompress_struct& codec, FileSource& source, CblFileStream& stream,
                   std::int64_t start) {
  source.stream = &stream;
  source.position = start;
  // Nothing to prepare: the zeroed manager reports an empty buffer, so the library's first read
  // calls `fillInputBuffer`.
  source.manager.init_source = [](j_decompress_ptr) {};
  source.manager.fill_input_buffer = fillInputBuffer;
  source.manager.skip_input_data = skipInputData;
  source.manager.resync_to_restart = jpeg_resync_to_restart;
  source.manager.term_source = [](j_decompress_ptr) {};
  codec.src = &source.manager;
}

struct FileDestination {
  jpeg_destination_mgr manager{};  ///< first, because the library knows only this part
  CblFileStream* stream = nullptr;
  JOCTET buffer[bufferBytes];
};

void writeBuffer(j_compress_ptr codec, std::size_t count) {
  auto* destination = reinterpret_cast<FileDestination*>(codec->dest);
  // A short write, as on a full disk, ends in `DataError` by way of the error trap.
  if (destination->stream->write(destination->buffer, count) != count) ERREXIT(codec, JERR_FILE_WRITE);
  destination->manager.next_output_byte = destination->buffer;
  destination->manager.free_in_buffer = sizeof destination->buffer;
}

void setFileDestination(jpeg_compress_struct& codec, FileDestination& destination, CblFileStream& stream) {
  destination.stream = &stream;
  destination.manager.next_output_byte = destination.buffer;
  destination.manager.free_in_buffer = sizeof destination.buffer;
  destination.manager.init_destination = [](j_compress_ptr) {};
  destination.manager.empty_output_buffer = [](j_compress_ptr c) -> boolean {
    // The library calls this when the buffer is full and expects all of it to be written, whatever
    // `free_in_buffer` says.
    writeBuffer(c, bufferBytes);
    return TRUE;
  };
  destination.manager.term_destination = [](j_compress_ptr c) {
    // At the end only the used part goes out: with 65000 bytes free, that is 536.
    writeBuffer(c, bufferBytes - c->dest->free_in_buffer);
  };
  codec.dest = &destination.manager;
}

/// A few bytes can announce one scan after the other, each of which goes over the whole picture.
void limitScans(j_common_ptr codec) {
  constexpr int mostScans = 200;
  // The cast holds only for a decompressor; this runs as its progress monitor and in
  // `readMeansOnly`.
  if (reinterpret_cast<j_decompress_ptr>(codec)->input_scan_number > mostScans)
    ERREXIT(codec, JERR_EOI_EXPECTED);
}

/// Progressive pictures begin with the mean of every block, which is all that an eighth of the size shows.
void readMeansOnly(jpeg_decompress_struct& codec) {
  const auto hasAllMeans = [&] {
    // The first entry for a component tells how well its means are known: -1 not at all, 0
    // exactly, and a larger number with that many low bits still missing, which is good enough
    // here.
    return std::all_of(codec.coef_bits, codec.coef_bits + codec.num_components,
                       [](const int* knownBits) { return knownBits[0] >= 0; });
  };
  int status = JPEG_ROW_COMPLETED;
  // Stops only at the end of a scan, because within one the means of the lower blocks may still be
  // missing.
  while (status != JPEG_REACHED_EOI && (status != JPEG_SCAN_COMPLETED || !hasAllMeans())) {
    status = jpeg_consume_input(&codec);
    limitScans(reinterpret_cast<j_common_ptr>(&codec));
  }
  // Smoothing would guess finer detail from neighbouring blocks, which this size doesn't show. It
  // has to be switched off before the output starts.
  codec.do_block_smoothing = FALSE;
  jpeg_start_output(&codec, codec.input_scan_number);
}

class JpegDecoder8Bit final : public JpegDecoder {
 public:
  JpegDecoder8Bit(CblFileStream& stream, std::int64_t start, const JpegHeader& header, int reduction,
                  bool acceptsDamage) {
    // Comes before the first library call, since reading the header can already give warnings.
    trap_.acceptsDamage = acceptsDamage;
    trapped(trap_, [&] {
      // Clears the codec except for its error handler and makes the memory manager used next, so
      // no other setting may come before it.
      jpeg_create_decompress(&codec_);
      // Progressive pictures are held in memory; a header may claim one that no memory can hold.
      codec_.mem->max_memory_to_use = 2L << 30;
      progress_.progress_monitor = limitScans;
      codec_.progress = &progress_;
      setFileSource(codec_, source_, stream, start);
      jpeg_read_header(&codec_, TRUE);
      // `jpeg_read_header` sets defaults for these fields, so they are changed after it and before
      // the start, which fixes the output size.
      codec_.scale_denom = unsigned(reduction);
      codec_.out_color_space = header.channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
      // Lets `readMeansOnly` decide how many scans to read; otherwise the start takes in all scans
      // of a progressive picture.
      codec_.buffered_image = codec_.progressive_mode && reduction == 8;
      jpeg_start_decompress(&codec_);
      if (codec_.buffered_image) readMeansOnly(codec_);
    });
    width_ = int(codec_.output_width);
    height_ = int(codec_.output_height);
    channels_ = codec_.output_components;
  }

  void readRow(std::span<std::uint8_t> row) override {
    // The library gets only a pointer and would write past a shorter row.
    if (row.size() < std::size_t(width_) * std::size_t(channels_)) throw DataError("row is too short");
    JSAMPROW pixels = row.data();
    trapped(trap_, [&] {
      // The source never makes the library wait, so a result of 0 means that all rows have been
      // read; one call too many throws.
      if (jpeg_read_scanlines(&codec_, &pixels, 1) != 1) ERREXIT(&codec_, JERR_TOO_LITTLE_DATA);
    });
  }

 private:
  // Stands before the codec, which takes it on construction and still refers to it while being
  // destroyed.
  JpegErrorTrap trap_;
  OwnedCodec<jpeg_decompress_struct> codec_{trap_};
  jpeg_progress_mgr progress_{};
  FileSource source_;
};

J_COLOR_SPACE colorSpaceOf(int channels) {
  switch (channels) {
    case 1:
      return JCS_GRAYSCALE;
    case 3:
      return JCS_RGB;
    case 4:
      return JCS_CMYK;
    default:
      throw DataError("JPEG pictures have 1, 3 or 4 channels");
  }
}

class JpegEncoder8Bit final : public JpegEncoder {
 public:
  JpegEncoder8Bit(CblFileStream& stream, const JpegEncoderSettings& settings) {
    const J_COLOR_SPACE colorSpace = colorSpaceOf(settings.channels);
    trapped(trap_, [&] {
      jpeg_create_compress(&codec_);
      setFileDestination(codec_, destination_, stream);
      codec_.image_width = JDIMENSION(settings.width);
      codec_.image_height = JDIMENSION(settings.height);
      codec_.input_components = settings.channels;
      codec_.in_color_space = colorSpace;
      // Needs the colour space and component count from above, and would overwrite the density,
      // quality and table settings that follow.
      jpeg_set_defaults(&codec_);
      codec_.density_unit = 1;
      codec_.X_density = UINT16(settings.xDensity);
      codec_.Y_density = UINT16(settings.yDensity);
      jpeg_set_quality(&codec_, settings.quality, settings.forceBaseline);
      codec_.optimize_coding = settings.optimized;
      if (settings.progressive) jpeg_simple_progression(&codec_);
      // Opens the stretch in which the library accepts markers; it ends with the first row.
      jpeg_start_compress(&codec_, TRUE);
    });
  }

  void writeMarker(std::uint8_t marker, std::span<const std::byte> contents) override {
    trapped(trap_, [&] {
      jpeg_write_marker(&codec_, marker, reinterpret_cast<const JOCTET*>(contents.data()),
                        unsigned(contents.size()));
    });
  }

  void writeRow(std::span<const std::uint8_t> row) override {
    if (row.size() < std::size_t(codec_.image_width) * std::size_t(codec_.input_components)) {
      throw DataError("row is too short");
    }
    // The library's type isn't const, but a compressor only reads its input rows.
    JSAMPROW pixels = const_cast<JSAMPROW>(row.data());
    trapped(trap_, [&] { jpeg_write_scanlines(&codec_, &pixels, 1); });
  }

  void finish() override {
    // Writes the last part of the buffer through `term_destination`. The library reports an error
    // if rows are missing.
    trapped(trap_, [&] { jpeg_finish_compress(&codec_); });
  }

 private:
  JpegErrorTrap trap_;
  OwnedCodec<jpeg_compress_struct> codec_{trap_};
  FileDestination destination_;
};

}  // namespace

std::optional<std::int64_t> findJpegEnd(CblFileStream& stream, std::int64_t start) {
  readJpegMetadata(stream, start);  // passes the thumbnails, which have end markers of their own
  // Within the compressed pixels a 0xFF byte is followed by a zero or a restart marker, so this
  // pair can't be part of them.
  return findBytes(stream, stream.tell(), "\xFF\xD9");
}

int chooseJpegReduction(int width, int height, int minimumSize) {
  int reduction = 1;
  for (int next = 2; next <= 8 && minimumSize > 0; next *= 2) {
    // Compares the longer side, rounded up as the decoder does. For 4000 x 3000 and a minimum of
    // 1000, the sides 2000 and 1000 pass and 500 doesn't, so the result is 4. A picture that is
    // too small already stays at 1.
    if (std::max((width + next - 1) / next, (height + next - 1) / next) >= minimumSize) reduction = next;
  }
  return reduction;
}

// These defaults answer for the sample type that a codec doesn't override.
void JpegDecoder::readRow(std::span<std::uint8_t>) {
  throw DataError("the picture has 16-bit samples");
}
void JpegDecoder::readRow(std::span<std::uint16_t>) {
  throw DataError("the picture has 8-bit samples");
}
void JpegEncoder::writeRow(std::span<const std::uint8_t>) {
  throw DataError("the picture has 16-bit samples");
}
void JpegEncoder::writeRow(std::span<const std::uint16_t>) {
  throw DataError("the picture has 8-bit samples");
}

std::unique_ptr<JpegDecoder> createJpegDecoder(CblFileStream& stream, std::int64_t start,
                                               const JpegHeader& header, int reduction, bool acceptsDamage) {
  if (header.channels != 1 && header.channels != 3) throw DataError("JPEG picture is neither grey nor RGB");
  // `acceptsDamage` isn't passed on, as that decoder has no such mode.
  if (header.depth == 12) return createJpegDecoder12Bit(stream, start, header, reduction);
  return std::make_unique<JpegDecoder8Bit>(stream, start, header, reduction, acceptsDamage);
}

Bitmap readJpegBitmap(CblFileStream& stream, std::int64_t start, int minimumSize) {
  JpegHeader header = readJpegMetadata(stream, start).header;
  // Makes the decoder put out grey as three equal samples, which fit the bitmap of 24 bits.
  if (header.channels == 1) header.channels = 3;
  const int reduction = chooseJpegReduction(header.width, header.height, minimumSize);
  const auto decoder = createJpegDecoder(stream, start, header, reduction);
  // Uses the decoder's size, which is the one after the reduction.
  Bitmap bitmap(decoder->width(), decoder->height(), 24);
  if (bitmap.isEmpty()) throw DataError("no memory for the picture");
  for (int y = 0; y < bitmap.height(); ++y) decoder->readRow(bitmap.row(y));
  return bitmap;
}

Bitmap readJpegBitmap(std::span<const std::byte> jpeg, int minimumSize) {
  CblMemoryStream stream(std::vector<std::byte>(jpeg.begin(), jpeg.end()));
  return readJpegBitmap(stream, 0, minimumSize);
}

std::vector<std::byte> writeJpegBitmap(const Bitmap& bitmap, int quality) {
  // Without the extra parentheses this would declare a function.
  CblMemoryStream stream((std::vector<std::byte>()));
  const auto encoder =
      createJpegEncoder(stream, {.width = bitmap.width(), .height = bitmap.height(), .quality = quality});
  for (int y = 0; y < bitmap.height(); ++y) encoder->writeRow(bitmap.row(y));
  // Up to 64 KiB still wait in the encoder's buffer, so the stream may be read only after this.
  encoder->finish();
  return {stream.contents().begin(), stream.contents().end()};
}

std::unique_ptr<JpegEncoder> createJpegEncoder(CblFileStream& destination,
                                               const JpegEncoderSettings& settings) {
  if (settings.depth == 12) return createJpegEncoder12Bit(destination, settings);
  return std::make_unique<JpegEncoder8Bit>(destination, settings);
}
