#include "imagefiles/jpeg/jpeg_codec.h"

#include <fcntl.h>
#include <sys/stat.h>

#include "imagefiles/jpeg/jpeg_transform.h"
#include "imagefiles/test_pictures.h"
#include "platform/files/files.h"
#include "platform/files/temporary_file.h"

namespace {

using namespace std::string_literals;

JpegEncoderSettings settingsFor(const TestPicture& picture) {
  JpegEncoderSettings settings;
  settings.width = picture.width;
  settings.height = picture.height;
  settings.channels = picture.channels;
  return settings;
}

void encode(CblFileStream& stream, const TestPicture& picture, const JpegEncoderSettings& settings) {
  const auto encoder = createJpegEncoder(stream, settings);
  const std::vector<std::uint8_t> samples(picture.samples.begin(), picture.samples.end());
  const std::size_t rowBytes = std::size_t(picture.width * picture.channels);
  for (std::size_t row = 0; row < samples.size(); row += rowBytes) {
    encoder->writeRow(std::span(samples).subspan(row, rowBytes));
  }
  encoder->finish();
}

TEST(JpegEncoder, WritesWhatOtherEncodersWrite) {
  const TestPicture picture = makeTestPicture(61, 45);
  const TemporaryFile source("source.ppm"), expected("expected.jpg"), written("written.jpg");
  const TemporaryFile expectedPixels("expected.ppm"), writtenPixels("written.ppm");
  writePnm(source.path(), picture);
  for (const bool progressive : {false, true}) {
    runProgram("cjpeg -quality 85 -outfile " + expected.path() + " " + source.path());
    JpegEncoderSettings settings = settingsFor(picture);
    settings.quality = 85;
    settings.progressive = progressive;
    settings.xDensity = settings.yDensity = 300;
    CblFileStream stream(written.path());
    ASSERT_TRUE(stream.openForReading("w+b"));
    encode(stream, picture, settings);
    EXPECT_EQ(readJpegMetadata(stream).resolution, 300);
    stream.close();
    runProgram("djpeg -outfile " + expectedPixels.path() + " " + expected.path());
    runProgram("djpeg -outfile " + writtenPixels.path() + " " + written.path());
    EXPECT_EQ(readPnm(writtenPixels.path()), readPnm(expectedPixels.path()));
  }
}

/// A disk that is full.
class FullStream : public CblMemoryStream {
 public:
  std::size_t write(const void*, std::size_t) override { return 0; }
};

TEST(JpegEncoder, ReportsWhatCannotBeWritten) {
  const TestPicture picture = makeTestPicture(200, 200);
  FullStream full;
  EXPECT_THROW(encode(full, picture, settingsFor(picture)), DataError);
  for (const int depth : {8, 12}) {
    JpegEncoderSettings settings = settingsFor(picture);
    settings.depth = depth;
    settings.channels = 2;
    CblMemoryStream stream{std::vector<std::byte>()};
    EXPECT_THROW(createJpegEncoder(stream, settings), DataError);
    settings.channels = 3;
    settings.width = 70000;
    EXPECT_THROW(createJpegEncoder(stream, settings), DataError);
  }
}

class JpegTransformTest : public testing::Test {
 protected:
  void SetUp() override {
    const TemporaryFile picture("picture.ppm");
    writePnm(picture.path(), makeTestPicture(61, 45));
    runProgram("cjpeg -outfile " + photo.path() + " " + picture.path());
    runProgram("exiftool -overwrite_original -Artist=somebody -IPTC:City=Kiel " + photo.path());
  }

  const TemporaryFile photo{"photo.jpg"};
};

TEST_F(JpegTransformTest, TurnsLikeOtherPrograms) {
  struct {
    JpegTransform transform;
    std::string option;
  } const cases[] = {
      {JpegTransform::flipHorizontally, "-flip horizontal"},
      {JpegTransform::flipVertically, "-flip vertical"},
      {JpegTransform::transpose, "-transpose"},
      {JpegTransform::transverse, "-transverse"},
      {JpegTransform::rotate90, "-rotate 90"},
      {JpegTransform::rotate180, "-rotate 180"},
      {JpegTransform::rotate270, "-rotate 270"},
  };
  const auto original = *readFile(photo.path());
  for (const auto& [transform, option] : cases) {
    ASSERT_TRUE(writeFile(photo.path(), original));
    const TemporaryFile expected("expected.jpg"), bare("bare.jpg");
    runProgram("jpegtran -copy all -trim " + option + " -outfile " + expected.path() + " " + photo.path());
    runProgram("jpegtran -copy none -trim " + option + " -outfile " + bare.path() + " " + photo.path());
    EXPECT_EQ(transformJpegInMemory(original, transform), readFile(bare.path())) << option;

    const timespec times[] = {{1000000000, 5}, {1100000000, 7}};
    ASSERT_EQ(utimensat(AT_FDCWD, photo.path().c_str(), times, 0), 0);
    EXPECT_TRUE(transformJpegFileLossless(photo.path(), transform));
    EXPECT_EQ(readFile(photo.path()), readFile(expected.path())) << option;
    struct stat after {};
    ASSERT_EQ(stat(photo.path().c_str(), &after), 0);
    EXPECT_EQ(after.st_mtim.tv_sec, 1100000000);
  }
}

TEST_F(JpegTransformTest, LeavesAFileThatItCannotTurn) {
  // A damaged place, which alone wouldn't matter, and then more scans than any picture has.
  runProgram("jpegtran -progressive -outfile " + photo.path() + " " + photo.path());
  std::string endless = *readTextFile(photo.path());
  const std::string scanMark = "\xFF\xDA";
  const std::size_t firstScan = endless.find(scanMark);
  const std::string scan = endless.substr(firstScan, endless.find(scanMark, firstScan + 1) - firstScan);
  for (int i = 0; i < 600; ++i) endless.insert(firstScan, "damage" + scan);

  for (const std::string& contents : {endless, ""s, "no picture"s, "\xFF\xD8\xFF\xDA"s}) {
    ASSERT_TRUE(writeTextFile(photo.path(), contents));
    EXPECT_FALSE(transformJpegFileLossless(photo.path(), JpegTransform::rotate90));
    EXPECT_EQ(readTextFile(photo.path()), contents);
  }
  EXPECT_FALSE(transformJpegFileLossless("/nowhere/photo.jpg", JpegTransform::rotate90));
}

TEST_F(JpegTransformTest, TurnsADamagedPicture) {
  const auto original = *readFile(photo.path());
  const auto turned =
      transformJpegInMemory(std::span(original).first(original.size() * 3 / 4), JpegTransform::rotate90);
  ASSERT_TRUE(turned);
  EXPECT_EQ(readJpegBitmap(*turned).height(), 61);
}

}  // namespace
