/*
 * Checks the TIFF reader against files from two sources. Libtiff writes pictures in many layouts
 * through `writePicture`, which hands back the samples that the reader has to deliver. For damaged
 * files, `makeSmallTiff` builds a tiny valid one, lets a function change its tags, and `readAll`
 * reports the first result that isn't `done`. Libtiff completes a file when it is closed, so each
 * test lets go of its `TiffFile` before a reader opens the path.
 */
#include <lcms2.h>
#include <tiffio.h>

#include <filesystem>

#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/test_pictures.h"
#include "imagefiles/tiff/tiff_reader.h"
#include "platform/files/files.h"
#include "platform/files/temporary_file.h"

namespace {

// The defaults make a plain 8-bit colour file in strips. Its sizes are odd on purpose for the
// layouts: 45 rows in strips of 7 leave 3 for the last one, and 61 columns don't fill whole tiles.
struct TiffOptions {
  int width = 61, height = 45, channels = 3;
  int largest = 255;            ///< white: 3, 15, 255 or 65535
  std::string byteOrder = "l";  ///< "l" or "b"
  int compression = COMPRESSION_NONE;
  int predictor = PREDICTOR_NONE;
  int rowsPerStrip = 7;
  int tileSize = 0;  ///< tiles of single channels instead of strips
};

using TiffFile = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

int depthOf(int largest) {
  // The largest sample decides: 3 gives 2 bits, 15 gives 4, 255 gives 8 and anything above 16.
  return largest > 255 ? 16 : largest > 15 ? 8 : largest > 3 ? 4 : 2;
}

void setTags(TIFF* tiff, const TiffOptions& options) {
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, options.width);
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, options.height);
  TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, options.channels);
  TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, depthOf(options.largest));
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, options.channels < 3 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB);
  // The reader takes tiles of single channels and strips of whole pixels, so the arrangement
  // follows from the tile size.
  TIFFSetField(tiff, TIFFTAG_PLANARCONFIG,
               options.tileSize > 0 ? PLANARCONFIG_SEPARATE : PLANARCONFIG_CONTIG);
  TIFFSetField(tiff, TIFFTAG_COMPRESSION, options.compression);
  // Libtiff knows the predictor tag only once a compression that uses it has been set, so this has
  // to come after the compression.
  if (options.compression == COMPRESSION_LZW) TIFFSetField(tiff, TIFFTAG_PREDICTOR, options.predictor);
  if (options.tileSize > 0) {
    TIFFSetField(tiff, TIFFTAG_TILEWIDTH, options.tileSize);
    TIFFSetField(tiff, TIFFTAG_TILELENGTH, options.tileSize);
  } else {
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, options.rowsPerStrip);
  }
}

/// Samples of any depth as TIFF packs them, in the byte order of this machine.
std::vector<std::uint8_t> packSamples(const std::vector<std::uint16_t>& samples, int depth) {
  // Rounded up to whole bytes: five samples of 2 bits are 10 bits and take 2 bytes.
  std::vector<std::uint8_t> packed((samples.size() * std::size_t(depth) + 7) / 8);
  for (std::size_t i = 0; i < samples.size(); ++i) {
    if (depth == 16) {
      // Low byte first, as on a little-endian machine. Libtiff turns the bytes round itself when
      // the file has the other order.
      packed[2 * i] = std::uint8_t(samples[i]);
      packed[2 * i + 1] = std::uint8_t(samples[i] >> 8);
    } else {
      const std::size_t bit = i * std::size_t(depth);
      // The first sample goes into the highest bits. At a depth of 4, sample 0 is shifted by 8 - 4
      // - 0 = 4 and sample 1 by 8 - 4 - 4 = 0, so they share a byte. The vector starts with zeros,
      // which lets each sample simply be added with an or.
      packed[bit / 8] |= std::uint8_t(samples[i] << (8 - depth - int(bit % 8)));
    }
  }
  return packed;
}

void writeStrips(TIFF* tiff, const TestPicture& picture, int depth) {
  const std::size_t rowSamples = std::size_t(picture.width * picture.channels);
  for (int y = 0; y < picture.height; ++y) {
    const auto row = picture.samples.begin() + std::ptrdiff_t(std::size_t(y) * rowSamples);
    // Each row is packed by itself, because rows in a TIFF begin at a whole byte even when the
    // samples before them don't fill one.
    auto packed = packSamples({row, row + std::ptrdiff_t(rowSamples)}, depth);
    TIFFWriteScanline(tiff, packed.data(), std::uint32_t(y));
  }
}

void writeTiles(TIFF* tiff, const TestPicture& picture, int depth, int size) {
  for (int channel = 0; channel < picture.channels; ++channel) {
    for (int top = 0; top < picture.height; top += size) {
      for (int left = 0; left < picture.width; left += size) {
        // A tile at the edge has its full size in the file too, and the part outside the picture
        // stays 0. With 61 columns and tiles of 16 the last one starts at column 48 and holds 13
        // columns of the picture.
        std::vector<std::uint16_t> tile(std::size_t(size * size));
        for (int y = top; y < std::min(top + size, picture.height); ++y) {
          for (int x = left; x < std::min(left + size, picture.width); ++x) {
            // The tile holds one channel, row by row, while the picture has its channels
            // interleaved.
            tile[std::size_t((y - top) * size + x - left)] =
                picture.samples[std::size_t((y * picture.width + x) * picture.channels + channel)];
          }
        }
        auto packed = packSamples(tile, depth);
        TIFFWriteTile(tiff, packed.data(), std::uint32_t(left), std::uint32_t(top), 0,
                      std::uint16_t(channel));
      }
    }
  }
}

/// Adds a picture to an open file.
TestPicture writePicture(TIFF* tiff, const TiffOptions& options) {
  TestPicture picture = makeTestPicture(options.width, options.height, options.channels, options.largest);
  setTags(tiff, options);
  const int depth = depthOf(options.largest);
  options.tileSize > 0 ? writeTiles(tiff, picture, depth, options.tileSize)
                       : writeStrips(tiff, picture, depth);
  // Completes this image, so that another call adds the next one to the same file. Tags that a
  // test sets beforehand belong to the first image written after them.
  TIFFWriteDirectory(tiff);
  return picture;
}

TiffFile createTiff(const std::string& path, const std::string& byteOrder = "l") {
  // The letter for the byte order goes into the mode: "wl" or "wb".
  return {TIFFOpen(path.c_str(), ("w" + byteOrder).c_str()), TIFFClose};
}

TEST(TiffReader, DeliversWhatAnotherLibraryWrote) {
  const TiffOptions cases[] = {
      {},
      {.channels = 1, .byteOrder = "b"},
      {.channels = 4, .largest = 65535, .byteOrder = "b", .rowsPerStrip = 100},
      {.largest = 65535, .rowsPerStrip = 1},
      {.width = 5, .channels = 1, .largest = 3},
      {.largest = 15},
      {.compression = COMPRESSION_LZW},
      {.channels = 1, .largest = 15, .compression = COMPRESSION_LZW},
      {.compression = COMPRESSION_LZW, .predictor = PREDICTOR_HORIZONTAL, .rowsPerStrip = 1},
      {.largest = 65535, .compression = COMPRESSION_LZW, .predictor = PREDICTOR_HORIZONTAL},
      {.largest = 65535, .byteOrder = "b", .compression = COMPRESSION_LZW, .predictor = PREDICTOR_HORIZONTAL},
      {.tileSize = 16},
      {.largest = 65535, .byteOrder = "b", .tileSize = 32},
      {.channels = 1, .tileSize = 64},
  };
  // The cases mix depth, byte order, channels, compression, differences and piece sizes, including
  // strips of a single row, a strip length beyond the height, and a tile larger than the picture.
  for (const TiffOptions& options : cases) {
    // Shows the index of the case when a check fails.
    SCOPED_TRACE(&options - cases);
    const TemporaryFile file("picture.tif");
    // The `TiffFile` is a temporary that lives to the end of this statement, so the file is closed
    // before the reader opens it.
    TestPicture picture = writePicture(createTiff(file.path(), options.byteOrder).get(), options);
    for (std::uint16_t& sample : picture.samples) {
      // The reader delivers 2 and 4 bits stretched to the range of 8: at 4 bits 7 becomes 7 * 255
      // / 15 = 119, and at 2 bits 1 becomes 85. Samples of 8 and 16 bits are compared as they are.
      if (options.largest < 255) sample = std::uint16_t(sample * 255 / options.largest);
    }
    const auto reader = openReader(file.path());
    EXPECT_EQ(reader->info().bitsPerSample, depthOf(options.largest));
    const TestPicture read = readPicture(*reader);
    EXPECT_EQ(read.channels, options.channels);
    EXPECT_EQ(read.samples, picture.samples);
  }
}

/// More than the reader unpacks at once, in strips of every kind, asked for in any order.
TEST(TiffReader, GoesToAnyRowOfALargePackedFile) {
  // One row per strip, several, and more than the picture has, which puts all 2500 rows into one
  // strip.
  for (const int rowsPerStrip : {1, 64, 10'000}) {
    const TemporaryFile file("picture.tif");
    const TiffOptions options{.width = 300,
                              .height = 2500,
                              .largest = 65535,
                              .compression = COMPRESSION_LZW,
                              .rowsPerStrip = rowsPerStrip};
    const TestPicture picture = writePicture(createTiff(file.path()).get(), options);
    const auto reader = openReader(file.path());
    ASSERT_EQ(reader->beginReading(), ReaderResult::done);
    std::vector<std::uint16_t> line(std::size_t(options.width));
    // Goes forward with gaps, back from 2499 to 2, and over the border at row 64 between two
    // strips of 64 rows. Going back is the hard part, since LZW can only be unpacked from the
    // start of a strip.
    for (const int row : {0, 1, 900, 901, 2499, 2, 63, 64, 2400}) {
      // Asks for channel 1 alone, which is why the samples below are taken at an offset of 1 in
      // each pixel.
      ASSERT_EQ(reader->readRows(row, 0, ImageView<std::uint16_t>(line.data(), 1, options.width, 1), 1),
                ReaderResult::done);
      for (int x = 0; x < options.width; ++x) {
        ASSERT_EQ(line[std::size_t(x)], picture.samples[std::size_t((row * options.width + x) * 3 + 1)])
            << rowsPerStrip << " rows, row " << row << ", column " << x;
      }
    }
  }
}

/// A profile that calls itself by a name.
std::vector<std::byte> makeProfile(const char* name) {
  const cmsHPROFILE profile = cmsCreate_sRGBProfile();
  cmsMLU* const text = cmsMLUalloc(nullptr, 1);
  cmsMLUsetASCII(text, "en", "US", name);
  cmsWriteTag(profile, cmsSigProfileDescriptionTag, text);
  // The profile has its own copy of the text by now, so it may go before the profile is saved.
  cmsMLUfree(text);
  cmsUInt32Number size = 0;
  // Without memory to write to, this call only tells the size; the second one fills the bytes.
  cmsSaveProfileToMem(profile, nullptr, &size);
  std::vector<std::byte> bytes(size);
  cmsSaveProfileToMem(profile, bytes.data(), &size);
  cmsCloseProfile(profile);
  return bytes;
}

TEST(TiffReader, KnowsWhatTheFileSaysAboutItself) {
  const TemporaryFile file("picture.tif"), dtFile("picture.dt");
  // The same name serves both files: the .tif keeps this profile, and the .dt, which is a mere
  // copy of the file, has to drop it.
  const std::vector<std::byte> profile = makeProfile("DEvava 7");
  const std::vector<std::uint16_t> curve(256, 7);
  {
    const TiffFile tiff = createTiff(file.path(), "b");
    TIFFSetField(tiff.get(), TIFFTAG_DOCUMENTNAME, "K\xF6ln");
    // The ö is a single Latin-1 byte here and has to arrive as UTF-8.
    TIFFSetField(tiff.get(), TIFFTAG_ARTIST, "Photographer");
    TIFFSetField(tiff.get(), TIFFTAG_RESOLUTIONUNIT, RESUNIT_CENTIMETER);
    TIFFSetField(tiff.get(), TIFFTAG_XRESOLUTION, 100.0);
    TIFFSetField(tiff.get(), TIFFTAG_ICCPROFILE, std::uint32_t(profile.size()), profile.data());
    // Libtiff derives the length of the transfer function from the depth, 256 values for 8 bits,
    // so the depth has to be set first.
    TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff.get(), TIFFTAG_TRANSFERFUNCTION, curve.data());
    writePicture(tiff.get(), {.channels = 1});
  }
  std::filesystem::copy_file(file.path(), dtFile.path());

  const auto reader = openReader(file.path());
  EXPECT_EQ(reader->info().documentName, "Köln");
  EXPECT_EQ(reader->info().artist, "Photographer");
  // 100 dots per centimetre are 254 per inch. The file has no vertical resolution, so the
  // horizontal one stands for both.
  EXPECT_EQ(reader->info().xResolution, 254);
  EXPECT_EQ(reader->info().yResolution, 254);
  EXPECT_TRUE(std::ranges::equal(reader->getProfileData(), profile));
  EXPECT_EQ(reader->getProfileDescription(), "DEvava 7");
  EXPECT_TRUE(std::ranges::equal(reader->transferFunction(), curve));
  EXPECT_TRUE(openReader(dtFile.path())->getProfileData().empty());
}

TEST(TiffReader, ChoosesTheFullOrTheReducedImage) {
  struct Image {
    int type, width, compression = COMPRESSION_NONE;
  };
  // Width serves to tell the images apart. The order of full and reduced image doesn't matter;
  // without types the first image serves both wishes. In the fourth case the full image is the
  // fourth directory, beyond the three that are searched, so the first one is taken. In the last
  // case the reduced image has a compression that the reader refuses, and it falls back to the
  // full one.
  struct {
    std::vector<Image> images;
    int fullWidth, reducedWidth;
  } const cases[] = {
      {{{0, 40}, {FILETYPE_REDUCEDIMAGE, 10}}, 40, 10},
      {{{FILETYPE_REDUCEDIMAGE, 10}, {0, 40}}, 40, 10},
      {{{-1, 40}, {-1, 10}}, 40, 40},
      {{{FILETYPE_PAGE, 20}, {FILETYPE_PAGE, 21}, {FILETYPE_PAGE, 22}, {0, 40}}, 20, 20},
      {{{0, 40}, {FILETYPE_REDUCEDIMAGE, 10, COMPRESSION_PACKBITS}}, 40, 40},
  };
  for (const auto& [images, fullWidth, reducedWidth] : cases) {
    const TemporaryFile file("picture.tif");
    {
      const TiffFile tiff = createTiff(file.path());
      for (const Image& image : images) {
        // -1 leaves the tag out, which is not the same as 0, the mark of a full image.
        if (image.type >= 0) TIFFSetField(tiff.get(), TIFFTAG_SUBFILETYPE, image.type);
        writePicture(tiff.get(), {.width = image.width, .height = 8, .compression = image.compression});
      }
    }
    EXPECT_EQ(openReader(file.path())->info().width, fullWidth);
    const auto reduced = openReader(file.path(), {.preferReducedImage = true});
    EXPECT_EQ(reduced->info().width, reducedWidth);
    // The reader must say that it has the reduced image exactly when it delivers the narrower one.
    EXPECT_EQ(reduced->isReducedImage(), reducedWidth < fullWidth);
  }
}

/// A grey picture of 4 x 4 pixels, a strip for each row; `change` turns it into another file.
std::vector<std::byte> makeSmallTiff(const std::function<void(CblTagDirectory&)>& change) {
  constexpr int size = 4;
  CblTagDirectory tags;
  const auto setLongs = [&](std::uint16_t tag, std::initializer_list<std::uint32_t> values) {
    ByteWriter bytes;
    for (const std::uint32_t value : values) bytes.u32(value);
    tags.addTag(tag, TagType::u32, bytes.take());
  };
  for (const std::uint16_t tag : {Tag::imageWidth, Tag::imageLength}) tags.putTagBytes(tag, size);
  tags.putTagBytes(Tag::bitsPerSample, 8);
  tags.putTagBytes(Tag::rowsPerStrip, 1);
  // The four strips are given the same place, as the tests look at the results and not at the
  // pixels.
  setLongs(Tag::stripOffsets, {8, 8, 8, 8});
  setLongs(Tag::stripByteCounts, {size, size, size, size});
  // Comes after the standard tags, so that a change can replace or remove any of them.
  change(tags);
  tags.selectTiffTags();
  return tags.writeTiffBlock(ByteOrder::little);
}

ReaderResult readAll(std::vector<std::byte> file, const ImageReaderSettings& settings = {}) {
  CblTiffReader reader(std::make_shared<CblMemoryStream>(std::move(file)), settings);
  // The information comes first and decoding second, and some faults show only in the second step,
  // such as a compression that is known but can't be unpacked.
  ReaderResult result = reader.readInfo();
  if (result == ReaderResult::done) result = reader.beginReading();
  if (result != ReaderResult::done) return result;
  const ImageInfoRecord& info = reader.info();
  std::vector<std::uint8_t> row(std::size_t(info.width) * 3);
  // Ends at the first row that fails, so its result is the one returned.
  for (int y = 0; y < info.height && result == ReaderResult::done; ++y) {
    result = reader.readRows(y, 0, ImageView<std::uint8_t>(row.data(), 1, info.width, 3));
  }
  return result;
}

TEST(TiffReader, SaysWhatIsWrongWithAFile) {
  const auto put = [](std::uint16_t tag, int value) {
    return [=](CblTagDirectory& tags) {
      // Signed 32-bit values, lowest byte first, so that a case can have a negative height as well
      // as 0x7FFFFFFF columns.
      tags.addTag(tag, TagType::i32,
                  {std::byte(value), std::byte(value >> 8), std::byte(value >> 16), std::byte(value >> 24)});
    };
  };
  const auto remove = [](std::uint16_t tag) { return [=](CblTagDirectory& tags) { tags.removeTag(tag); }; };
  // Without the rows per strip the whole picture is one strip, which then needs just one offset
  // and one length. The 1000 bytes are more than the 16 of the small picture, but too few for 400
  // rows of 4 bytes.
  const auto inOneStrip = [](CblTagDirectory& tags) {
    tags.removeTag(Tag::rowsPerStrip);
    tags.putTagBytes(Tag::stripOffsets, 8);
    tags.putTagBytes(Tag::stripByteCounts, 1000);
  };
  // `damage` names the case in the message of a failed check. The first case changes nothing and
  // shows that the small file itself can be read, so the other results come from their changes.
  struct {
    const char* damage;
    std::function<void(CblTagDirectory&)> change;
    ReaderResult result;
  } const cases[] = {
      {"nothing", [](CblTagDirectory&) {}, ReaderResult::done},
      {"no width", remove(Tag::imageWidth), ReaderResult::missingTag},
      {"no columns", put(Tag::imageWidth, 0), ReaderResult::noColumns},
      {"no rows", put(Tag::imageLength, 0), ReaderResult::noRows},
      {"negative height", put(Tag::imageLength, -4), ReaderResult::noRows},
      {"endless rows", put(Tag::imageWidth, 0x7FFFFFFF), ReaderResult::noMemory},
      {"no samples", put(Tag::samplesPerPixel, 0), ReaderResult::noSamples},
      {"five samples", put(Tag::samplesPerPixel, 5), ReaderResult::tooManySamples},
      {"no depth", remove(Tag::bitsPerSample), ReaderResult::badDepth},
      {"1 bit", put(Tag::bitsPerSample, 1), ReaderResult::badDepth},
      {"12 bits", put(Tag::bitsPerSample, 12), ReaderResult::badDepth},
      {"depth of one sample for three", put(Tag::samplesPerPixel, 3), ReaderResult::badDepth},
      {"lowest bit first", put(Tag::fillOrder, 2), ReaderResult::badCompression},
      {"white is zero", put(Tag::photometric, 0), ReaderResult::badColorModel},
      {"CMYK", put(Tag::photometric, 5), ReaderResult::badColorModel},
      {"YCbCr", put(Tag::photometric, 6), ReaderResult::badColorModel},
      {"unknown planes", put(Tag::planarConfiguration, 3), ReaderResult::badPlanes},
      {"JPEG", put(Tag::compression, 7), ReaderResult::badCompression},
      {"Kodak's own compression", put(Tag::compression, 65000), ReaderResult::badCompression},
      {"no strips", remove(Tag::stripOffsets), ReaderResult::missingTag},
      {"too few strips", put(Tag::stripOffsets, 8), ReaderResult::badDataOffsets},
      {"too few lengths", put(Tag::stripByteCounts, 4), ReaderResult::badDataLengths},
      {"no lengths", remove(Tag::stripByteCounts), ReaderResult::missingTag},
      {"fewer pixels than announced",
       [&](CblTagDirectory& tags) { inOneStrip(tags), put(Tag::imageLength, 400)(tags); },
       ReaderResult::badData},
      {"LZW that is none", [&](CblTagDirectory& tags) { inOneStrip(tags), put(Tag::compression, 5)(tags); },
       ReaderResult::badData},
  };
  for (const auto& [damage, change, result] : cases)
    EXPECT_EQ(readAll(makeSmallTiff(change)), result) << damage;
  // The same tag that is refused above passes once the settings allow it.
  EXPECT_EQ(readAll(makeSmallTiff(put(Tag::photometric, 5)), {.allowCmyk = true}), ReaderResult::done);

  // The strip stands behind the directory.
  std::vector<std::byte> lowestBitFirst =
      makeSmallTiff([&](CblTagDirectory& tags) { inOneStrip(tags), put(Tag::compression, 5)(tags); });
  // The clear code 256 packed with its lowest bit first: eight zero bits fill the first byte, and
  // the ninth bit is the lowest of the second.
  for (const int code : {0, 1}) lowestBitFirst.push_back(std::byte(code));
  EXPECT_EQ(readAll(lowestBitFirst), ReaderResult::badCompression);

  std::vector<std::byte> bytes = makeSmallTiff([](CblTagDirectory&) {});
  std::vector<std::byte> bigTiff = bytes;
  // Byte 2 holds the version in a little-endian header: 42 for TIFF, 43 for BigTIFF.
  bigTiff[2] = std::byte(43);
  EXPECT_EQ(readAll(bigTiff), ReaderResult::badData);
  // The header of 8 bytes is whole, but the directory is cut off, so the size tags aren't found.
  // With 3 bytes, further down, not even the header can be read, and the result is a different
  // one.
  bytes.resize(9);
  EXPECT_EQ(readAll(bytes), ReaderResult::missingTag);
  bytes.resize(3);
  EXPECT_EQ(readAll(bytes), ReaderResult::badData);
}

TEST(TiffReader, TakesOnlyWholeSamplesWithoutASign) {
  for (const int format : {SAMPLEFORMAT_UINT, SAMPLEFORMAT_INT, SAMPLEFORMAT_IEEEFP}) {
    const TemporaryFile file("picture.tif");
    {
      const TiffFile tiff = createTiff(file.path(), "l");
      // `writePicture` doesn't touch this tag, so the format set here ends up in its image.
      TIFFSetField(tiff.get(), TIFFTAG_SAMPLEFORMAT, format);
      writePicture(tiff.get(), {.channels = 3});
    }
    // The depth is the same each time, so the refusal comes from the format alone.
    EXPECT_EQ(readAll(readFile(file.path()).value()),
              format == SAMPLEFORMAT_UINT ? ReaderResult::done : ReaderResult::badDepth);
  }
}

}  // namespace
