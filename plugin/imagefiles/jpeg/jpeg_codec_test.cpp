/*
 * Checks the encoder against cjpeg and djpeg, and checks that it reports failure by DataError. A
 * generated picture passes through encode(), which creates the encoder, writes the rows from top
 * to bottom and finishes. The file and the reference are then decoded by the same outside program,
 * so that pixels are compared and not bytes.
 */
#include "imagefiles/jpeg/jpeg_codec.h"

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
  // The samples are narrowed to bytes here, so the picture may hold values from 0 to 255 only.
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
    // The reference is sequential in both passes: progressive coding changes the order in which
    // coefficients are stored, not their values, so the pixels must be equal.
    runProgram("cjpeg -quality 85 -outfile " + expected.path() + " " + source.path());
    JpegEncoderSettings settings = settingsFor(picture);
    settings.quality = 85;
    settings.progressive = progressive;
    settings.xDensity = settings.yDensity = 300;
    CblFileStream stream(written.path());
    ASSERT_TRUE(stream.openForReading("w+b"));
    encode(stream, picture, settings);
    // Works on the stream that is still open, as readJpegMetadata goes back to the start itself.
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
  // encode() covers creation, rows and finish, so the error may surface in any of them.
  EXPECT_THROW(encode(full, picture, settingsFor(picture)), DataError);
  for (const int depth : {8, 12}) {
    JpegEncoderSettings settings = settingsFor(picture);
    settings.depth = depth;
    settings.channels = 2;
    CblMemoryStream stream{std::vector<std::byte>()};
    EXPECT_THROW(createJpegEncoder(stream, settings), DataError);
    // Back to a valid count, so that only the width is wrong: 70000 does not fit the 16 bits that
    // JPEG has for it.
    settings.channels = 3;
    settings.width = 70000;
    EXPECT_THROW(createJpegEncoder(stream, settings), DataError);
  }
}

}  // namespace
