/*
 * Tests the PSD reader from two sides. Pictures that the program `convert` has written must come
 * back sample for sample, while small files built byte by byte show which result each kind of
 * damage gives. The hand-made files come from `makePsd` and go through `readFirstRow`, which takes
 * the reader through its calls in order and hands back the first result that isn't `done`. Some
 * tests change single bytes of such a file, so they depend on the exact layout that `makePsd`
 * writes.
 */
#include "imagefiles/psd/psd_reader.h"

#include "imagefiles/test_pictures.h"
#include "platform/files/temporary_file.h"

namespace {

TEST(PsdReader, DeliversWhatAnotherProgramWrote) {
  struct {
    int channels, largest;
    std::string options;
  } const cases[] = {
      {3, 255, "-compress none"},  {3, 65535, "-compress none"},
      {3, 255, "-compress rle"},   {3, 65535, "-compress rle"},
      {1, 65535, "-compress rle"}, {3, 255, "-alpha set -channel A -evaluate set 50% +channel -compress rle"},
  };
  for (const auto& [channels, largest, options] : cases) {
    const TemporaryFile source("picture.ppm"), file("picture.psd");
    const TestPicture picture = makeTestPicture(300, 45, channels, largest);
    writePnm(source.path(), picture);
    // The density is given per centimetre: 118.11 * 2.54 = 299.9994, which the reader must report
    // as 300 per inch. The case with an added alpha channel must still give the three channels of
    // the source picture.
    runProgram("convert " + source.path() + " -units PixelsPerCentimeter -density 118.11 " + options + " " +
               file.path());
    const auto reader = openReader(file.path());
    EXPECT_EQ(reader->info().xResolution, 300);
    EXPECT_EQ(readPicture(*reader), picture) << channels << " channels, " << options;
  }
}

/// A header, no colour table, no resources, no layers, and then the pixels.
std::vector<std::byte> makePsd(int channels, int rows, int columns, int depth, int mode, int compression,
                               std::vector<int> data) {
  // The fields in front of the pixels take 40 bytes: 26 of header, three empty sections with a
  // length of 4 bytes each, and the compression. The tests below count on these places.
  ByteWriter out(ByteOrder::big);
  out.characters("8BPS");
  out.zeros(8);
  out.u16(std::uint16_t(channels));
  out.u32(std::uint32_t(rows));
  out.u32(std::uint32_t(columns));
  out.u16(std::uint16_t(depth));
  out.u16(std::uint16_t(mode));
  out.zeros(12);
  out.u16(std::uint16_t(compression));
  for (const int byte : data) out.u8(std::uint8_t(byte));
  return out.take();
}

// The span's size is the width asked for, in one row of one channel, so it has to match the
// columns in the file. The later calls are made only after the earlier ones succeeded.
ReaderResult readFirstRow(const std::vector<std::byte>& file, std::span<std::uint8_t> row) {
  CblPsdReader reader(std::make_shared<CblMemoryStream>(file), {});
  ReaderResult result = reader.readInfo();
  if (result == ReaderResult::done) result = reader.beginReading();
  if (result != ReaderResult::done) return result;
  return reader.readRows(0, 0, ImageView<std::uint8_t>(row.data(), 1, int(row.size()), 1));
}

// With compression 1 the data begin with the packed length of the row in two bytes. In {0, 2, 3,
// 7} the code 3 announces four bytes, but one follows; in {0, 2, 0, 7} the code 0 gives one byte
// for a row of four.
TEST(PsdReader, SaysWhatIsWrongWithAFile) {
  struct {
    const char* damage;
    std::vector<std::byte> file;
    ReaderResult result;
  } const cases[] = {
      {"nothing", makePsd(1, 1, 4, 8, 1, 0, {1, 2, 3, 4}), ReaderResult::done},
      {"no columns", makePsd(1, 1, 0, 8, 1, 0, {}), ReaderResult::noColumns},
      {"no rows", makePsd(1, 0, 4, 8, 1, 0, {}), ReaderResult::noRows},
      {"CMYK", makePsd(4, 1, 4, 8, 4, 0, {}), ReaderResult::badColorModel},
      {"32 bits", makePsd(1, 1, 4, 32, 1, 0, {}), ReaderResult::badDepth},
      {"two channels for three colours", makePsd(2, 1, 4, 8, 3, 0, {}), ReaderResult::tooManySamples},
      {"zip", makePsd(1, 1, 4, 8, 1, 2, {}), ReaderResult::badCompression},
      {"row cut off", makePsd(1, 1, 4, 8, 1, 0, {1, 2, 3}), ReaderResult::badData},
      {"packed row cut off", makePsd(1, 1, 4, 8, 1, 1, {0, 2, 3, 7}), ReaderResult::badData},
      {"packed row too short", makePsd(1, 1, 4, 8, 1, 1, {0, 2, 0, 7}), ReaderResult::badData},
      {"empty", {}, ReaderResult::badData},
  };
  std::uint8_t row[4];
  for (const auto& [damage, file, result] : cases) EXPECT_EQ(readFirstRow(file, row), result) << damage;
  std::vector<std::byte> largeDocument = makePsd(1, 1, 4, 8, 1, 0, {1, 2, 3, 4});
  // Bytes 4 and 5 hold the version, and 2 there marks the large document format.
  largeDocument[5] = std::byte(2);
  EXPECT_EQ(readFirstRow(largeDocument, row), ReaderResult::badData);

  // Two bytes as they are, a code without meaning, and one byte more often than there is room.
  EXPECT_EQ(readFirstRow(makePsd(1, 1, 4, 8, 1, 1, {0, 6, 1, 7, 8, 0x80, 0xFD, 9}), row), ReaderResult::done);
  // Code 1 copies 7 and 8, 0x80 does nothing, and 0xFD repeats the 9 four times, of which two
  // still fit.
  EXPECT_EQ(std::vector<int>(row, row + 4), (std::vector<int>{7, 8, 9, 9}));
}

TEST(PsdReader, RefusesAFileWithoutItsFlattenedPicture) {
  for (const bool isFlattened : {true, false}) {
    ByteWriter resource(ByteOrder::big);
    resource.characters("8BIM");
    resource.u16(ImageResourceId::versionInfo);
    resource.u16(0);
    resource.u32(6);
    resource.u32(1);
    resource.u8(isFlattened);
    resource.u8(0);
    std::vector<std::byte> file = makePsd(1, 1, 4, 8, 1, 0, {1, 2, 3, 4});
    // The length of the resources stands in bytes 30 to 33, highest byte first. The resource has
    // 18 bytes, so setting the last one is enough, and what followed moves back behind it.
    constexpr std::ptrdiff_t resources = 34;
    file[resources - 1] = std::byte(resource.size());
    file.insert(file.begin() + resources, resource.written().begin(), resource.written().end());
    std::uint8_t row[4];
    EXPECT_EQ(readFirstRow(file, row), isFlattened ? ReaderResult::done : ReaderResult::onlyLayers);
  }
}

}  // namespace
