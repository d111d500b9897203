/*
 * Builds image packs in memory and checks what the reader makes of them. `makePack` fills the
 * stored pictures with one colour, tests patch bytes or write differences into the pack, and
 * `openPack` hands a copy to a reader. The default colour becomes 192 in red, green and blue, so a
 * changed sample stands out.
 */
#include "imagefiles/photocd/photocd_reader.h"

#include "imagefiles/test_pictures.h"

namespace {

using Pack = std::vector<std::uint8_t>;

/// An image pack of one colour in all its sizes.
Pack makePack(std::size_t bytes, std::uint8_t luminance = 137, std::uint8_t chroma1 = 156,
              std::uint8_t chroma2 = 137) {
  // Bytes not filled below stay zero, so the rotation is 0 and differences behind the pictures
  // have empty code tables.
  Pack pack(bytes);
  std::fill_n(pack.begin(), std::min<std::size_t>(bytes, 2048), 0xFF);
  struct {
    std::size_t position, width, height;
  } const pictures[] = {{8192, 192, 128}, {47104, 384, 256}, {196608, 768, 512}};
  for (const auto& [position, width, height] : pictures) {
    if (bytes < position + width * height * 3 / 2) break;
    auto out = pack.begin() + std::ptrdiff_t(position);
    for (std::size_t y = 0; y < height; y += 2) {
      out = std::fill_n(out, 2 * width, luminance);
      out = std::fill_n(out, width / 2, chroma1);
      out = std::fill_n(out, width / 2, chroma2);
    }
  }
  return pack;
}

std::unique_ptr<CblPhotoCdReader> openPack(const Pack& pack, ReaderResult expected = ReaderResult::done) {
  const auto bytes = std::as_bytes(std::span(pack));
  auto reader = std::make_unique<CblPhotoCdReader>(
      std::make_shared<CblMemoryStream>(std::vector<std::byte>(bytes.begin(), bytes.end())),
      ImageReaderSettings{});
  EXPECT_EQ(reader->readInfo(), expected) << pack.size() << " bytes";
  return reader;
}

/// Writes differences as the pack holds them: code tables, then rows that begin with a mark.
class DifferenceWriter {
 public:
  DifferenceWriter(Pack& pack, std::size_t position) : pack_(pack), position_(position) {
    // 0 stands for no difference, 10 for +5, 11 for -100.
    for (int table = 0; table < 3; ++table) {
      // A table begins with the index of its last code. Each code gives its length less one, its
      // bits from the top of 16, and its difference: code 10 for +5 is 1, 0x80, 0, 5.
      write({2, 0, 0x00, 0, 0, 1, 0x80, 0, 5, 1, 0xC0, 0, std::uint8_t(-100)});
    }
  }

  void row(int number, int plane, std::initializer_list<std::uint8_t> codes) {
    // The plane sits in the top two bits and the row number just above the lowest bit: plane 2,
    // row 1022 gives 0x87FC. Plane 0 is luminance, 2 and 3 are the chromas.
    const int header = plane << 14 | number << 1;
    write({0xFF, 0xFF, 0xFE, std::uint8_t(header >> 8), std::uint8_t(header)});
    write(codes);
  }

  void end() { write({0xFF, 0xFF, 0xFF, 0xFF}); }

 private:
  void write(std::initializer_list<std::uint8_t> bytes) {
    std::copy(bytes.begin(), bytes.end(), pack_.begin() + std::ptrdiff_t(position_));
    position_ += bytes.size();
  }

  Pack& pack_;
  std::size_t position_;
};

constexpr std::size_t differences = 794624, sector = 2048, gap = 24576;

TEST(PhotoCdReader, TakesTheLargestPictureOfTheFile) {
  // A picture counts once its last byte is there: 194560 = 47104 + 384 * 256 * 3 / 2. The fifth
  // case stops exactly where differences would begin and the last one exactly behind the gap, so
  // neither gets that doubling.
  struct {
    std::size_t bytes, endOfDifferences;
    int width, height;
  } const cases[] = {
      {45056, 0, 192, 128},
      {100000, 0, 192, 128},
      {194560, 0, 384, 256},
      {786432, 0, 768, 512},
      {differences, 0, 768, 512},
      {4500000, 0, 1536, 1024},
      {4500000, differences + 300 * sector, 3072, 2048},
      {differences + 300 * sector + gap, differences + 300 * sector, 1536, 1024},
  };
  for (const auto& [bytes, endOfDifferences, width, height] : cases) {
    Pack pack = makePack(bytes);
    if (endOfDifferences > 0) std::fill_n(pack.begin() + std::ptrdiff_t(endOfDifferences), 4, 0xFF);
    const auto reader = openPack(pack);
    EXPECT_EQ(reader->info().width, width) << bytes;
    EXPECT_EQ(reader->info().height, height) << bytes;
    EXPECT_EQ(reader->info().xResolution, 72);
    const TestPicture picture = readPicture(*reader, 512);
    EXPECT_EQ(std::ranges::count(picture.samples, 192), std::int64_t(width) * height * 3) << bytes;
  }
  // One byte less than the smallest picture needs. The next pack is long enough but lacks the ones
  // at the start.
  openPack(makePack(45055), ReaderResult::failed);
  openPack(Pack(800000), ReaderResult::failed);
}

TEST(PhotoCdReader, SetsThePictureUpright) {
  struct {
    std::uint8_t rotation;
    // One left turn brings the first stored pixel to the bottom left, which is row 191 of 128
    // columns.
    int width, markedPixel;
  } const cases[] = {{0, 192, 0}, {1, 128, 191 * 128}, {2, 192, 192 * 128 - 1}, {3, 128, 127}};
  for (const auto& [rotation, width, markedPixel] : cases) {
    Pack pack = makePack(45056);
    pack[0xE02] = rotation;
    pack[8192] = 0;  // the first stored pixel
    const auto reader = openPack(pack);
    EXPECT_EQ(reader->info().width, width);
    const auto samples = readPicture(*reader).samples;
    EXPECT_EQ(std::ranges::find(samples, 0) - samples.begin(), 3 * markedPixel) << int(rotation);
  }
}

TEST(PhotoCdReader, ConvertsColors) {
  // Each product is cut to a whole number before adding. For 100, 156, 187 the light is 140, red
  // adds int(66.15) = 66 and green int(-33.7) = -33, which gives 206, 107, 140.
  struct {
    std::uint8_t luminance, chroma1, chroma2;
    std::vector<std::uint16_t> rgb;
  } const cases[] = {
      {0, 156, 137, {0, 0, 0}},         {137, 156, 137, {192, 192, 192}}, {255, 156, 137, {255, 255, 255}},
      {100, 156, 187, {206, 107, 140}}, {100, 196, 137, {140, 125, 221}},
  };
  for (const auto& [luminance, chroma1, chroma2, rgb] : cases) {
    const auto samples = readPicture(*openPack(makePack(45056, luminance, chroma1, chroma2))).samples;
    EXPECT_EQ(std::vector(samples.begin(), samples.begin() + 3), rgb);
  }
}

TEST(PhotoCdReader, AddsTheDifferences) {
  Pack pack = makePack(differences + 200 * sector);
  DifferenceWriter first(pack, differences);
  first.row(2, 0, {0b01011000});     // columns 0 to 4: 0, +5, -100, 0, 0
  first.row(1022, 2, {0b10000000});  // chroma 1 of the last four pixels on the left: +5
  first.end();
  const std::size_t endOfFirst = differences + sector;
  std::fill_n(pack.begin() + std::ptrdiff_t(endOfFirst), 4, 0xFF);
  DifferenceWriter second(pack, endOfFirst + gap);
  second.row(2047, 0, {0b10000000});
  second.row(2047, 3, {0b11000000});  // chroma of a row that has none below
  // Row 2048 lies just below the last one and ends the differences, in place of `end`.
  second.row(2048, 0, {});

  const TestPicture picture = readPicture(*openPack(pack), 512);
  ASSERT_EQ(picture.width, 3072);
  const auto red = [&](int x, int y) { return picture.samples[std::size_t((y * picture.width + x) * 3)]; };
  EXPECT_EQ(red(0, 4), 192);
  EXPECT_EQ(red(2, 4), int(142 * 1.407488));
  EXPECT_EQ(red(3, 4), int((142 + 37 + 1) / 2 * 1.407488));
  EXPECT_EQ(red(4, 4), int(37 * 1.407488));
  EXPECT_EQ(red(4, 6), 192);
  // Luminance 137 + 5 = 142 meets chroma 137 - 100 = 37, so red is 199 - 132 = 67.
  EXPECT_EQ(red(0, 2047), int(142 * 1.407488) + int(-100 * 1.3230336));
  EXPECT_EQ(picture.samples[std::size_t(2044 * 3072 * 3 + 2)], 192 + int(5 * 2.0360448));
}

TEST(PhotoCdReader, ShowsThePictureWithoutDamagedDifferences) {
  Pack pack = makePack(differences + 3 * sector);
  // 0x00 announces no codes, so nothing is added. The other values give a first code that is too
  // long, such as 0x11 + 1 = 18 bits, and the doubled picture is kept as it is.
  for (const std::uint8_t filler : {0x00, 0x11, 0x55, 0xAA, 0xFE}) {
    std::fill(pack.begin() + std::ptrdiff_t(differences), pack.end(), filler);
    const TestPicture picture = readPicture(*openPack(pack), 512);
    EXPECT_EQ(picture.width, 1536);
    EXPECT_EQ(picture.samples[0], 192) << int(filler);
  }
}

TEST(PhotoCdReader, DrawsThumbnails) {
  // Has the 3:2 shape of the stored pictures, so even its last corner must show the colour.
  Bitmap thumbnail(96, 64, 24);
  EXPECT_TRUE(openPack(makePack(4500000))->drawThumbnail(thumbnail, ThumbnailSource::embeddedOnly));
  EXPECT_EQ(thumbnail.color(95, 63), (RgbColor{192, 192, 192}));
}

}  // namespace
