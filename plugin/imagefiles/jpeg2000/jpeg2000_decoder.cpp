/*
 * Decodes a JPEG 2000 codestream with OpenJPEG and hands out rows stretched to the full range of 8
 * or 16 bits. The constructor reads the header and selects the whole picture; setRegion selects
 * another part or a smaller size. readRowsAs keeps one decoded band and calls decodeBand when a
 * row lies outside it, so rows are best read in rising order. Coordinates come in three kinds: the
 * library's reference grid, samples of the first component at full size, and reduced samples.
 */
#include "imagefiles/jpeg2000/jpeg2000_decoder.h"

#include <algorithm>
#include <limits>
#include <thread>

#include "platform/data_error.h"

namespace {

/// Decoding in one piece is fastest and is done as long as it takes a few hundred megabytes.
constexpr std::int64_t samplesAtOnce = 80'000'000, decodedBandSamples = 16'000'000;

/// Starting threads takes longer than decoding a small picture.
int threadsFor(const Rect& region) {
  constexpr std::int64_t smallPicture = 500'000;
  const bool small = std::int64_t(rectWidth(region)) * rectHeight(region) < smallPicture;
  // With 0 the library decodes in the calling thread.
  return small ? 0 : int(std::thread::hardware_concurrency());
}

// Divides by 2^times and rounds up, as the library does for reduced sizes: 5 halved once is 3,
// twice is 2.
int halved(int position, int times) {
  return int((std::int64_t(position) + (1LL << times) - 1) >> times);
}

Rect halved(const Rect& rect, int times) {
  return {halved(rect.left, times), halved(rect.top, times), halved(rect.right, times),
          halved(rect.bottom, times)};
}

template <class Sample>
void stretchSamples(const OPJ_INT32* samples, const opj_image_comp_t& component, std::span<Sample> out) {
  constexpr std::int64_t full = std::numeric_limits<Sample>::max();
  const std::int64_t largest = (1LL << component.prec) - 1;
  // Signed samples are moved up by half their range, so that the smallest becomes 0.
  const std::int64_t zero = component.sgnd ? 1LL << (component.prec - 1) : 0;
  if (largest == full && zero == 0) {
    std::copy_n(samples, out.size(), out.begin());
    return;
  }
  for (std::size_t x = 0; x < out.size(); ++x) {
    // Adding half the divisor rounds to the nearest value: 2048 of 12 bits becomes (2048 * 255 +
    // 2047) / 4095 = 128.
    out[x] = Sample((std::clamp<std::int64_t>(samples[x] + zero, 0, largest) * full + largest / 2) / largest);
  }
}

}  // namespace

Jpeg2000Decoder::Jpeg2000Decoder(CblFileStream& stream, std::int64_t position, std::int64_t length)
    : source_{stream, position, length, 0} {
  open(0);
  constexpr OPJ_UINT32 farthest = 1 << 30;
  // Below this limit, coordinates fit an int even after the rounding up in `steps`.
  if (std::max(image_->x1, image_->y1) > farthest) throw DataError("JPEG 2000 picture is too large");
  columnStep_ = int(image_->comps[0].dx);
  rowStep_ = int(image_->comps[0].dy);
  // Turns grid positions into sample positions, rounded up: an edge at 101 with a step of 2
  // becomes 51.
  const auto steps = [](OPJ_UINT32 place, int step) { return (int(place) + step - 1) / step; };
  picture_ = {steps(image_->x0, columnStep_), steps(image_->y0, rowStep_), steps(image_->x1, columnStep_),
              steps(image_->y1, rowStep_)};
  // The library takes memory for every block of 64 x 64 samples, whether the codestream has it or not.
  constexpr std::int64_t blockSamples = 4096, harmlessBlocks = 1'000'000;
  // A picture of 100,000 x 100,000 has 2,441,406 blocks and is refused if its codestream is
  // shorter than 1,441,406 bytes.
  if (std::int64_t(width()) * height() / blockSamples > length + harmlessBlocks) {
    throw DataError("JPEG 2000 codestream is too short for its picture");
  }

  opj_codestream_info_v2_t* info = opj_get_cstr_info(codec_.get());
  if (!info) throw DataError("JPEG 2000 codestream has no header");
  singleTile_ = info->tw == 1 && info->th == 1;
  tileTop_ = int(info->ty0) / rowStep_;
  tileHeight_ = std::max(int(std::min(info->tdy, farthest)) / rowStep_, 1);
  // The component with the fewest resolutions sets the limit, since all are reduced alike.
  reductions_ = 32;
  for (int i = 0; i < components(); ++i) {
    reductions_ = std::min(reductions_, int(info->m_default_tile_info.tccp_info[i].numresolutions) - 1);
  }
  opj_destroy_cstr_info(&info);
  setRegion({0, 0, width(), height()}, 0);
}

// Starts again from the first byte with a new stream and codec. The library keeps the address of
// source_, which belongs to the decoder, so it gets no function to free it.
void Jpeg2000Decoder::open(int threads) {
  stream_.reset(opj_stream_default_create(OPJ_STREAM_READ));
  source_.position = 0;
  opj_stream_set_user_data(stream_.get(), &source_, nullptr);
  opj_stream_set_user_data_length(stream_.get(), OPJ_UINT64(source_.length));
  opj_stream_set_read_function(stream_.get(), [](void* out, OPJ_SIZE_T count, void* user) {
    auto& source = *static_cast<Source*>(user);
    // Others may have read the stream in between.
    source.stream.seek(source.begin + source.position, SeekFrom::start);
    // A skip or seek may have led past the end; `wanted` is then negative, nothing is read, and
    // the library gets its sign for the end, -1.
    const auto wanted = std::min<std::int64_t>(std::int64_t(count), source.length - source.position);
    const std::size_t read = source.stream.read(out, std::size_t(std::max<std::int64_t>(wanted, 0)));
    source.position += std::int64_t(read);
    return read > 0 ? OPJ_SIZE_T(read) : OPJ_SIZE_T(-1);
  });
  opj_stream_set_skip_function(stream_.get(), [](OPJ_OFF_T count, void* user) {
    static_cast<Source*>(user)->position += count;
    return count;
  });
  opj_stream_set_seek_function(stream_.get(), [](OPJ_OFF_T position, void* user) -> OPJ_BOOL {
    static_cast<Source*>(user)->position = position;
    return OPJ_TRUE;
  });

  // The source begins at the bare codestream, without the boxes of a JP2 file.
  codec_.reset(opj_create_decompress(OPJ_CODEC_J2K));
  opj_dparameters_t parameters;
  opj_set_default_decoder_parameters(&parameters);
  opj_image_t* image = nullptr;
  const bool opened = opj_setup_decoder(codec_.get(), &parameters) &&
                      opj_codec_set_threads(codec_.get(), threads) &&
                      opj_read_header(stream_.get(), codec_.get(), &image);
  // Ownership is taken before the check, so that an image from a failed start is freed too.
  image_.reset(image);
  if (!opened) throw DataError("JPEG 2000 codestream cannot be read");
}

int Jpeg2000Decoder::depth() const {
  const opj_image_comp_t* components = image_->comps;
  const bool same =
      std::all_of(components, components + image_->numcomps,
                  [&](const opj_image_comp_t& other) { return other.prec == components[0].prec; });
  return same ? int(components[0].prec) : 0;
}

// Rounding has to happen at the picture's place on the grid. With a left edge of 1, columns 0 to 5
// are 1 to 6 there, halved 1 to 3, and so 0 to 2 in the reduced picture: two columns, not three.
Rect Jpeg2000Decoder::reducedRegion(const Rect& region, int reduction) const {
  const Rect onGrid = halved(offsetRect(region, picture_.left, picture_.top), reduction);
  return offsetRect(onGrid, -halved(picture_.left, reduction), -halved(picture_.top, reduction));
}

void Jpeg2000Decoder::setRegion(const Rect& region, int reduction) {
  region_ = offsetRect(region, picture_.left, picture_.top);
  reduced_ = halved(region_, reduction);
  reduction_ = reduction;
  // An empty band makes the next read open the codec again and decode.
  bandFirst_ = bandEnd_ = 0;
}

/// Bands of a tiled picture end between tiles where they can, so that no tile is decoded twice.
int Jpeg2000Decoder::endOfBand(int firstRow) const {
  const std::int64_t rowSamples = std::int64_t(rectWidth(reduced_)) * components();
  const int rows = rectHeight(reduced_);
  if (rowSamples * rows <= (singleTile_ ? samplesAtOnce : decodedBandSamples)) return rows;
  // At 30,000 samples a row a band gets 533 rows; a wider row still gets one.
  const int end = int(
      std::min<std::int64_t>(rows, firstRow + std::max<std::int64_t>(1, decodedBandSamples / rowSamples)));
  if (singleTile_ || end == rows) return end;
  const std::int64_t fullEnd = std::int64_t(reduced_.top + end) << reduction_;
  // Moves the end back to a tile's edge at full size: with tiles of 512 rows from 0 on, 533
  // becomes 512. If that isn't beyond firstRow, the tile is taller than the band and has to be
  // split.
  const std::int64_t tileEnd = fullEnd - (fullEnd - tileTop_) % tileHeight_;
  const int endBetweenTiles = halved(int(tileEnd), reduction_) - reduced_.top;
  return endBetweenTiles > firstRow ? endBetweenTiles : end;
}

void Jpeg2000Decoder::decodeBand(int row) {
  // Only a picture of a single tile can be decoded again by the same codec.
  if (bandEnd_ == 0 || !singleTile_) open(threadsFor(region_));
  // Cleared only after the test above, which needs the old value. If decoding then throws, no
  // stale rows count as present and the next call opens anew.
  bandFirst_ = bandEnd_ = 0;
  const int end = endOfBand(row);
  const auto gridRow = [&](int reducedRow) {
    const std::int64_t fullRow = std::int64_t(reduced_.top + reducedRow) << reduction_;
    // Rounding up can lead past the region: rows 0 to 5 halved are 0 to 3, and 3 doubled is 6, so
    // the end is held at 5.
    return int(std::clamp<std::int64_t>(fullRow, region_.top, region_.bottom)) * rowStep_;
  };
  const bool decoded = opj_set_decoded_resolution_factor(codec_.get(), OPJ_UINT32(reduction_)) &&
                       opj_set_decode_area(codec_.get(), image_.get(), region_.left * columnStep_,
                                           gridRow(row), region_.right * columnStep_, gridRow(end)) &&
                       opj_decode(codec_.get(), stream_.get(), image_.get());
  if (!decoded) throw DataError("JPEG 2000 codestream is damaged");
  for (int i = 0; i < components(); ++i) {
    const opj_image_comp_t& component = image_->comps[i];
    // readRowsAs finds rows by the component's width and the band's first row, so each component
    // must have exactly the band's size.
    if (!component.data || int(component.w) != rectWidth(reduced_) || int(component.h) != end - row) {
      throw DataError("JPEG 2000 components have different sizes");
    }
  }
  bandFirst_ = row;
  bandEnd_ = end;
}

template <class Sample>
void Jpeg2000Decoder::readRowsAs(int firstRow, ImageView<Sample> lines) {
  for (int y = 0; y < lines.rows; ++y) {
    const int row = firstRow + y;
    // The new band begins at this very row, so a step back before the band decodes again from
    // there.
    if (row < bandFirst_ || row >= bandEnd_) decodeBand(row);
    for (int i = 0; i < lines.channels; ++i) {
      const opj_image_comp_t& component = image_->comps[i];
      const std::size_t first = std::size_t(row - bandFirst_) * component.w;
      stretchSamples(component.data + first, component, lines.plane(y, i));
    }
  }
}

// The template's body stands only in this file, so the sample types that others can use are named
// here.
template void Jpeg2000Decoder::readRowsAs(int, ImageView<std::uint8_t>);
template void Jpeg2000Decoder::readRowsAs(int, ImageView<std::uint16_t>);
