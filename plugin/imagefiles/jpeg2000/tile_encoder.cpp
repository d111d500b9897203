/*
 * Compresses one tile of a picture in memory and takes the result apart into a main header and a
 * tile part that fit into the codestream of the whole picture. encodeTile copies the samples into
 * a library image, derives the parameters from it, compresses, and then patches sizes and tile
 * number into the bytes. Calls share no state, so the writer runs them for many tiles at once; it
 * keeps the header of tile 0 alone, appends the parts in order and adds the end mark itself.
 */
#include "imagefiles/jpeg2000/tile_encoder.h"

#include <openjpeg.h>

#include <memory>

#include "platform/byte_reader.h"

// The library gets each tile as a picture of its own. Tiles begin at multiples of every size that the coding
// divides by, so the result is what it would be at the tile's place.

namespace {

using TileImage = std::unique_ptr<opj_image_t, decltype(&opj_image_destroy)>;

/// With valid parameters and a stream in memory, only memory can be missing.
void require(bool succeeded) {
  if (!succeeded) throw std::bad_alloc();
}

template <class Sample>
TileImage makeTileImage(ImageView<Sample> rows, int left) {
  // The last tile of a row may be narrower; the height comes from the rows, which hold one row of
  // tiles.
  const int width = std::min(jpeg2000TileSide, rows.width - left);
  opj_image_cmptparm_t component{};
  component.dx = component.dy = 1;
  component.w = OPJ_UINT32(width);
  component.h = OPJ_UINT32(rows.rows);
  component.prec = 8 * sizeof(Sample);
  std::vector components(std::size_t(rows.channels), component);
  TileImage image(opj_image_create(OPJ_UINT32(rows.channels), components.data(),
                                   rows.channels == 1 ? OPJ_CLRSPC_GRAY : OPJ_CLRSPC_SRGB),
                  opj_image_destroy);
  require(image != nullptr);
  // The library doesn't derive the bounds of the picture from its components, and the encoder goes
  // by the bounds.
  image->x1 = component.w;
  image->y1 = component.h;
  for (int channel = 0; channel < rows.channels; ++channel) {
    for (int y = 0; y < rows.rows; ++y)
      std::copy_n(rows.plane(y, channel).begin() + left, width, image->comps[channel].data + y * width);
  }
  return image;
}

opj_cparameters_t tileParameters(const opj_image_t& image, const TileOrder& order) {
  // The library counts the main header too, and adds the marks around the tile's data.
  constexpr std::int64_t usualMainHeader = 120;
  opj_cparameters_t parameters;
  opj_set_default_encoder_parameters(&parameters);
  parameters.tile_size_on = OPJ_TRUE;
  // The full side even for a smaller tile at the edge, because the header made from it has to
  // describe the tiles of the whole picture.
  parameters.cp_tdx = parameters.cp_tdy = jpeg2000TileSide;
  parameters.irreversible = !order.lossless;
  // Mixing the colours needs exactly three components, so grey goes without.
  parameters.tcp_mct = image.numcomps == 3;
  parameters.tcp_numlayers = 1;
  // Makes the encoder heed the rate below. A rate left at 0 cuts nothing off, which serves both
  // lossless files and lossy ones without a limit.
  parameters.cp_disto_alloc = 1;
  if (order.sizeLimit > 0) {
    const double plainBytes = double(image.x1) * image.y1 * image.numcomps * image.comps[0].prec / 8;
    // The library wants a ratio, not a size: 200 by 100 grey bytes with a limit of 1880 give 20000
    // / (1880 + 120) = 10.
    parameters.tcp_rates[0] = float(plainBytes / double(order.sizeLimit + usualMainHeader));
  }
  return parameters;
}

std::vector<std::byte> compress(opj_image_t& image, opj_cparameters_t parameters) {
  constexpr std::size_t bufferBytes = 64 << 10;
  ByteWriter codestream;
  const std::unique_ptr<opj_codec_t, decltype(&opj_destroy_codec)> codec(opj_create_compress(OPJ_CODEC_J2K),
                                                                         opj_destroy_codec);
  const std::unique_ptr<opj_stream_t, decltype(&opj_stream_destroy)> stream(
      opj_stream_create(bufferBytes, OPJ_FALSE), opj_stream_destroy);
  require(codec && stream);
  // No function for freeing is given, as the writer belongs to this function.
  opj_stream_set_user_data(stream.get(), &codestream, nullptr);
  opj_stream_set_write_function(stream.get(), [](void* bytes, OPJ_SIZE_T count, void* writer) {
    // An exception must not pass through the C library. The failure is returned instead, makes the
    // encoding fail, and `require` throws it anew.
    try {
      static_cast<ByteWriter*>(writer)->bytes({static_cast<const std::byte*>(bytes), count});
      return count;
    } catch (const std::bad_alloc&) {
      return OPJ_SIZE_T(-1);
    }
  });
  // The order is fixed: starting writes the main header, and ending writes the end mark and
  // flushes the buffer, so the bytes are complete only afterwards.
  require(opj_setup_encoder(codec.get(), &parameters, &image) &&
          opj_start_compress(codec.get(), &image, stream.get()) && opj_encode(codec.get(), stream.get()) &&
          opj_end_compress(codec.get(), stream.get()));
  return codestream.take();
}

/// The header gets the size of the whole picture, the tile its number; the end mark is dropped.
EncodedTile placeInPicture(std::span<const std::byte> codestream, const TileOrder& order) {
  constexpr std::uint16_t startOfTile = 0xFF90;
  // Offsets count from the start of each piece. In the header two markers, a length and a
  // capability field of 2 bytes each come before the width; in the tile part a marker and a length
  // come before the number.
  constexpr std::size_t markerBytes = 2, widthInHeader = 8, heightInHeader = 12, indexInTilePart = 4;
  ByteReader in(codestream, ByteOrder::big);
  in.skip(markerBytes);
  while (in.u16() != startOfTile) in.skip(in.u16() - markerBytes);
  // The loop has just read the marker that starts the tile, which belongs to the part. Each length
  // it skipped by includes its own 2 bytes.
  const std::size_t headerBytes = in.position() - markerBytes;

  ByteWriter header(ByteOrder::big), part(ByteOrder::big);
  header.bytes(codestream.first(headerBytes));
  header.replace(widthInHeader, order.picture.width);
  header.replace(heightInHeader, order.picture.height);
  // Of 5000 bytes with a header of 120, the part gets 4878. The length stored in it stays right,
  // because it never counted the end mark.
  part.bytes(codestream.subspan(headerBytes, codestream.size() - headerBytes - markerBytes));
  // The field has 16 bits. The writer allows at most 255 tiles along each side, so the largest
  // number is 65024.
  part.replace(indexInTilePart, std::uint16_t(order.index));
  return {header.take(), part.take()};
}

}  // namespace

template <class Sample>
EncodedTile encodeTile(ImageView<Sample> rows, int left, const TileOrder& order) {
  const TileImage image = makeTileImage(rows, left);
  return placeInPicture(compress(*image, tileParameters(*image, order)), order);
}

// The template is defined only here, so both sample types have to be instantiated for the writer
// to link.
template EncodedTile encodeTile(ImageView<std::uint8_t>, int, const TileOrder&);
template EncodedTile encodeTile(ImageView<std::uint16_t>, int, const TileOrder&);
