/*
 * Checks the reader against files made by the command line tools opj_compress and convert, which
 * must be installed, and against files put together from single boxes. The first tests compare
 * whole pictures, other depths, reductions and regions with known samples or with what
 * opj_decompress delivers. The Jp2BoxesTest cases put chosen boxes before a real codestream, or
 * damage its bytes, and look at the result the reader reports.
 */
#include "imagefiles/jpeg2000/jpeg2000_reader.h"

#include "imagefiles/test_pictures.h"
#include "platform/files/files.h"
#include "platform/files/temporary_file.h"

namespace {

using namespace std::string_literals;

/// A JPEG 2000 file made by another program.
TemporaryFile makeJp2(const TestPicture& picture, const std::string& options = "") {
  TemporaryFile source("source.ppm"), file("picture.jp2");
  writePnm(source.path(), picture);
  runProgram("opj_compress -i " + source.path() + " -o " + file.path() + " " + options);
  return file;
}

// The coding is lossless by default, so the samples must match exactly. The sides of 121 and 85
// are no multiples of the tile sizes, which leaves narrower tiles at the right and bottom. The
// offset 7,5 moves the picture on the grid: tile borders at 40 and 80 fall on columns 33 and 73.
// With steps of 2,3, a tile of 50 by 40 places has 25 columns and 13 or 14 rows.
TEST(Jpeg2000Reader, DeliversThePixels) {
  struct {
    int channels, largest;
    std::string options;
  } const cases[] = {
      {3, 255, ""},
      {1, 255, "-t 32,32"},
      {3, 65535, "-n 3"},
      {1, 65535, "-n 3 -t 50,20"},
      {3, 255, "-d 7,5 -t 40,40"},
      {3, 255, "-s 2,3 -t 50,40"},
  };
  for (const auto& [channels, largest, options] : cases) {
    const TestPicture picture = makeTestPicture(121, 85, channels, largest);
    const auto reader = openReader(makeJp2(picture, options).path());
    // None of the options sets a resolution, so the fallback applies.
    EXPECT_EQ(reader->info().xResolution, 72);
    EXPECT_EQ(readPicture(*reader), picture) << options;
  }
}

/// The same of raw samples.
TemporaryFile makeJp2(const std::string& samples, const std::string& format) {
  TemporaryFile source("source.raw"), file("picture.jp2");
  EXPECT_TRUE(writeTextFile(source.path(), samples));
  // The format lists width, height, components, bits and signedness. A single resolution is asked
  // for because a picture one row high can't be halved further.
  runProgram("opj_compress -F " + format + " -n 1 -i " + source.path() + " -o " + file.path());
  return file;
}

TEST(Jpeg2000Reader, StretchesOtherDepths) {
  for (const int largest : {1023, 4095}) {
    const auto reader = openReader(makeJp2(makeTestPicture(40, 30, 3, largest), "-n 3").path());
    EXPECT_EQ(1 << reader->info().bitsPerSample, largest + 1);
    const TestPicture expected = makeTestPicture(40, 30, 3, 65535);
    // Samples may be off by one step of the coarser depth and one for rounding: 65535 / 1023 + 1 =
    // 65 for 10 bits, 17 for 12 bits.
    EXPECT_LE(largestDifference(readPicture(*reader), expected), 65535 / largest + 1);
  }
  // Four bits stretch by 255 / 15 = 17, so 7 becomes 119. The s suffix keeps the zero bytes, at
  // which a plain literal would end.
  const auto fourBits = openReader(makeJp2("\x00\x01\x07\x0F"s, "4,1,1,4,u").path());
  EXPECT_EQ(readPicture(*fourBits).samples, (std::vector<std::uint16_t>{0, 17, 119, 255}));
  // Signed samples are shifted to start at 0: -128, -1, 0 and 127 become 0, 127, 128 and 255.
  const auto signedBytes = openReader(makeJp2("\x80\xFF\x00\x7F"s, "4,1,1,8,s").path());
  EXPECT_EQ(readPicture(*signedBytes).samples, (std::vector<std::uint16_t>{0, 127, 128, 255}));
}

TEST(Jpeg2000Reader, ReducesUntilOneSideIsSmallEnough) {
  struct {
    // Wanting 100 stops at 100 by 75, since the width just fits; wanting 150 stops at 200 by 150.
    // For 1 the five halvings in the file run out first, at 13 by 10, and 0 asks for no reduction.
    int minimumSize, width, reduction;
  } const cases[] = {{0, 400, 0}, {100, 100, 2}, {150, 200, 1}, {300, 400, 0}, {1, 13, 5}};
  const TemporaryFile file = makeJp2(makeTestPicture(400, 300)), reduced("reduced.ppm");
  for (const auto& [minimumSize, width, reduction] : cases) {
    runProgram("opj_decompress -i " + file.path() + " -o " + reduced.path() + " -r " +
               std::to_string(reduction));
    const auto reader = openReader(file.path(), {.minimumSize = minimumSize});
    EXPECT_EQ(reader->info().width, width) << minimumSize;
    EXPECT_EQ(readPicture(*reader), readPnm(reduced.path())) << minimumSize;
  }
}

TEST(Jpeg2000Reader, DeliversARegion) {
  for (const std::string options : {"", "-t 64,64"}) {
    const TemporaryFile file = makeJp2(makeTestPicture(400, 300), options);
    // A minimum of 100 leads to reduction 2, the same as the region below gets, so samples of both
    // can be compared.
    const TestPicture whole = readPicture(*openReader(file.path(), {.minimumSize = 100}));
    const auto reader = openImageReader(file.path());
    // The right edge is cut to 400. Reduction 1 leaves 149 by 61, still larger than wanted;
    // reduction 2 divides the edges by 4 and rounds up, giving 26, 20, 100 and 51. Its 74 columns
    // are one short of 75, but the 31 rows suffice, so it isn't too small.
    Rect region = {102, 80, 800, 202};
    ASSERT_TRUE(reader->setDecodeRegion(region, 75, 31));
    EXPECT_EQ(region, (Rect{26, 20, 100, 51}));
    // Information is read after the region is set, because it describes the region alone.
    ASSERT_EQ(reader->readInfo(), ReaderResult::done);
    const TestPicture part = readPicture(*reader);
    ASSERT_EQ(part.width, 74);
    ASSERT_EQ(part.height, 31);
    for (const Point at : {Point{0, 0}, {73, 0}, {40, 30}}) {
      const auto sample = [](const TestPicture& picture, int x, int y) {
        return picture.samples[std::size_t((y * picture.width + x) * 3)];
      };
      EXPECT_EQ(sample(part, at.x, at.y), sample(whole, at.x + 26, at.y + 20));
    }
    Rect outside = {500, 0, 600, 10};
    EXPECT_FALSE(reader->setDecodeRegion(outside, 10, 10));
  }
}

std::string bigEndian(std::size_t value, int bytes) {
  std::string text;
  // Starts with the highest byte; the conversion to char drops all but the lowest 8 bits, so 11811
  // becomes 2E 23.
  for (int shift = 8 * (bytes - 1); shift >= 0; shift -= 8) text += char(value >> shift);
  return text;
}

std::string box(const std::string& type, const std::string& contents) {
  // The length counts its own 4 bytes and the 4 of the type, so an empty box says 8.
  return bigEndian(contents.size() + 8, 4) + type + contents;
}

std::string profile(const std::string& colorSpace) {
  // 16 + 4 + 108 bytes are a bare header of 128, the shortest profile whose colour space is read.
  return std::string(16, '\0') + colorSpace + std::string(108, '\0');
}

class Jp2BoxesTest : public testing::Test {
 protected:
  /// Checks a file of the boxes and a codestream.
  void expectResult(const std::string& boxes, ReaderResult expected) {
    // The codestream comes last, and no signature or file type box goes before the given ones.
    ASSERT_TRUE(writeTextFile(file.path(), boxes + box("jp2c", codestream)));
    reader = openReader(file.path(), {}, expected);
  }

  const std::string jp2 = *readTextFile(makeJp2(makeTestPicture(20, 10), "-n 3").path());
  // Must be declared after `jp2`, from which it is cut. It isn't const, so that a test can damage
  // its own copy.
  std::string codestream = jp2.substr(jp2.find("jp2c") + 4);
  const TemporaryFile file{"picture.jpf"};
  std::unique_ptr<CblImageReader> reader;
};

TEST_F(Jp2BoxesTest, ColorsMustBeGreyOrRgb) {
  // Three bytes come before the colour space or the profile, the first of which is the method.
  const auto enumerated = [](int space) { return box("colr", "\1\0\0"s + bigEndian(std::size_t(space), 4)); };
  const auto restricted = [](const std::string& space) { return box("colr", "\2\0\0"s + profile(space)); };
  const auto any = [](const std::string& space) { return box("colr", "\3\0\0"s + profile(space)); };
  // The first colour box counts: 18 is refused although 16 follows. One in a `cgrp` box takes
  // precedence over that in `jp2h`, so 16 there makes up for 12. A palette is refused whatever the
  // colours are.
  struct {
    std::string boxes;
    ReaderResult result;
  } const cases[] = {
      {"", ReaderResult::done},
      {box("jp2h", enumerated(16)), ReaderResult::done},
      {box("jp2h", enumerated(17)), ReaderResult::done},
      {box("jp2h", enumerated(12)), ReaderResult::badColorModel},
      {box("jp2h", enumerated(18) + enumerated(16)), ReaderResult::badColorModel},
      {box("jp2h", restricted("GRAY")), ReaderResult::done},
      {box("jp2h", any("RGB ")), ReaderResult::done},
      {box("jp2h", any("CMYK")), ReaderResult::badColorModel},
      {box("jp2h", box("colr", "\3\0\0short"s)), ReaderResult::badColorModel},
      {box("jp2h", box("colr", "\4\0\0"s)), ReaderResult::badColorModel},
      {box("jp2h", enumerated(16) + box("pclr", "colours")), ReaderResult::badColorModel},
      {box("jp2h", enumerated(12)) + box("jplh", box("cgrp", enumerated(16))), ReaderResult::done},
  };
  for (const auto& [boxes, result] : cases) expectResult(boxes, result);

  expectResult(box("jp2h", any("RGB ")), ReaderResult::done);
  // The three bytes before the profile must not be handed out with it.
  EXPECT_EQ(reader->getProfileData().size(), profile("RGB ").size());
}

TEST_F(Jp2BoxesTest, ResolutionIsThatOfTheCapture) {
  // 11811 / 1 rows and 236220 / 10 columns for a metre
  const std::string resolution =
      bigEndian(11811, 2) + bigEndian(1, 2) + bigEndian(23622, 2) + bigEndian(10, 2) + "\0\1"s;
  // Rows come first in the box, and the last two bytes are powers of ten: 23622 / 10 * 10 columns
  // a metre are 600 an inch.
  expectResult(box("jp2h", box("res ", box("resc", resolution))), ReaderResult::done);
  EXPECT_EQ(reader->info().xResolution, 600);
  EXPECT_EQ(reader->info().yResolution, 300);
  expectResult(box("jp2h", box("res ", box("resd", resolution))), ReaderResult::done);
  EXPECT_EQ(reader->info().xResolution, 72);
  // Zero divided by zero is no usable resolution.
  expectResult(box("jp2h", box("res ", box("resc", std::string(10, '\0')))), ReaderResult::done);
  EXPECT_EQ(reader->info().yResolution, 72);
}

TEST_F(Jp2BoxesTest, DamagedFilesAreRefused) {
  // Forty bytes after the size marker the components begin, with three bytes each: depth less one,
  // column step and row step.
  const std::size_t size = codestream.find("\xFF\x51"s), firstDepth = size + 40;
  // The second component gets 16 bits beside the first one's 8.
  codestream[firstDepth + 3] = 15;
  expectResult("", ReaderResult::badDepth);
  codestream[firstDepth + 3] = 7;
  // With a column step of 2 the first component has half the columns of the others. The
  // information still reads well; only the rows fail.
  codestream[firstDepth + 1] = 2;
  expectResult("", ReaderResult::done);
  EXPECT_EQ(reader->beginReading(), ReaderResult::done);
  std::vector<std::uint8_t> row(20);
  EXPECT_EQ(reader->readRows(0, 0, ImageView<std::uint8_t>(row.data(), 1, 20, 1)), ReaderResult::badData);

  // Without a codestream box the search through the boxes fails; with an empty or cut one the
  // decoder reports bad data. The fourth case has a length of 1, which announces a length of 8
  // bytes, here with all bits set.
  struct {
    std::string contents;
    ReaderResult result;
  } const cases[] = {
      {"", ReaderResult::failed},
      {std::string(100, '\0'), ReaderResult::failed},
      {box("jp2h", ""), ReaderResult::failed},
      {"\0\0\0\1jp2h\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF"s, ReaderResult::failed},
      {box("jp2c", ""), ReaderResult::badData},
      {box("jp2c", codestream.substr(0, 50)), ReaderResult::badData},
  };
  for (const auto& [contents, result] : cases) {
    ASSERT_TRUE(writeTextFile(file.path(), contents));
    openReader(file.path(), {}, result);
  }
}

TEST(Jpeg2000Reader, ShowsGreyWithoutItsAlpha) {
  const TemporaryFile source("source.pgm"), file("picture.jp2");
  const TestPicture picture = makeTestPicture(40, 30, 1);
  writePnm(source.path(), picture);
  runProgram("convert " + source.path() + " -alpha set " + file.path());
  EXPECT_EQ(readPicture(*openReader(file.path())), picture);
}

TEST(Jpeg2000Reader, RefusesFourChannels) {
  // The contents don't matter, as the number of components is refused before any row is decoded.
  openReader(makeJp2(std::string(20 * 10 * 4, 'x'), "20,10,4,8,u").path(), {}, ReaderResult::tooManySamples);
}

}  // namespace
