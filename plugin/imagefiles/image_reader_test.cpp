/*
 * Checks the row delivery, gamma conversion and choice of readers by file name with gmock.
 * `OneRowReader` stands in for a real format: it decodes from a vector in memory, so the tests see
 * just what the base class `CblImageReader` does with known samples. `readRow` asks for a part of
 * that row in the wanted sample type and returns it for comparison. The last test writes small
 * files without picture data, so the name or the raw opener has to decide which reader is made.
 */
#include <gmock/gmock.h>

#include "imagefiles/image_files.h"
#include "platform/files/files.h"
#include "platform/files/temporary_file.h"

namespace {

using testing::ElementsAre;

/// A picture of one row with 3 pixels: red, green and blue samples follow each other.
template <class Sample>
class OneRowReader : public CblImageReader {
 public:
  OneRowReader(std::vector<Sample> samples, ImageReaderSettings settings)
      : CblImageReader(std::make_shared<CblMemoryStream>(std::vector<std::byte>()), std::move(settings)),
        samples_(std::move(samples)) {
    // `parseInfo` counts `samples_`, so both calls have to wait until that member is filled. Made
    // from the base constructor, they would not reach the overrides of this class.
    readInfo();
    EXPECT_EQ(beginReading(), ReaderResult::done);
  }

 protected:
  ImageInfoRecord parseInfo() override {
    ImageInfoRecord info;
    info.width = 3;
    info.height = 1;
    // Nine samples give 3 channels, three samples give 1 (grey).
    info.samplesPerPixel = int(samples_.size()) / 3;
    info.bitsPerSample = sizeof(Sample) * 8;
    return info;
  }
  void decodeRows(int, ImageView<Sample> lines) override {
    std::ranges::copy(samples_, lines.row(0).begin());
  }

 private:
  std::vector<Sample> samples_;
};

template <class Sample>
std::vector<Sample> readRow(CblImageReader& reader, int firstColumn, int width, int channels,
                            int channel = 0) {
  std::vector<Sample> row(std::size_t(width * channels));
  // A failed expectation doesn't end the helper; the caller then gets whatever `row` holds, at
  // first zeros.
  EXPECT_EQ(reader.readRows(0, firstColumn, ImageView<Sample>(row.data(), 1, width, channels), channel),
            ReaderResult::done);
  return row;
}

TEST(ImageReader, DeliversTheRowsThatAreAskedFor) {
  OneRowReader<std::uint8_t> color({1, 2, 3, 11, 12, 13, 21, 22, 23}, {});
  EXPECT_THAT(readRow<std::uint8_t>(color, 0, 3, 3), ElementsAre(1, 2, 3, 11, 12, 13, 21, 22, 23));
  // Columns 1 and 2 of each channel in turn, as the output is planar too.
  EXPECT_THAT(readRow<std::uint8_t>(color, 1, 2, 3), ElementsAre(2, 3, 12, 13, 22, 23));
  EXPECT_THAT(readRow<std::uint8_t>(color, 2, 1, 1, 2), ElementsAre(23));
  // Widening multiplies by 257, so that 255 would become 65535: 1, 2, 3 turn into 257, 514, 771.
  EXPECT_THAT(readRow<std::uint16_t>(color, 0, 3, 1), ElementsAre(257, 514, 771));
  OneRowReader<std::uint16_t> grey({0x1234, 0x5678, 0xFFFF}, {});
  // A single grey channel fills all three that are asked for.
  EXPECT_THAT(readRow<std::uint8_t>(grey, 0, 2, 3), ElementsAre(0x12, 0x56, 0x12, 0x56, 0x12, 0x56));

  std::uint8_t row[12];
  const auto result = [&](int firstRow, int firstColumn, int rows, int width, int channel) {
    return color.readRows(firstRow, firstColumn, ImageView<std::uint8_t>(row, rows, width, 1), channel);
  };
  // The picture has row 0, columns 0 to 2 and channels 0 to 2; each request leaves one of these
  // ranges, such as columns 1 to 3 in the fourth.
  EXPECT_EQ(result(1, 0, 1, 3, 0), ReaderResult::badData);
  EXPECT_EQ(result(-1, 0, 1, 3, 0), ReaderResult::badData);
  EXPECT_EQ(result(0, 0, 2, 3, 0), ReaderResult::badData);
  EXPECT_EQ(result(0, 1, 1, 3, 0), ReaderResult::badData);
  EXPECT_EQ(result(0, 0, 1, 3, 3), ReaderResult::badData);
}

TEST(ImageReader, TakesSixteenBitsToTheActiveGammaForEightBitOutput) {
  const std::vector<std::uint16_t> samples = {0, 0x4000, 0xFFFF};
  OneRowReader<std::uint16_t> linear(samples, {.activeGamma = 2.2, .imageGamma = 1.0});
  // 0x4000 is a quarter of the range, and 0.25 to the power of 1/2.2 is about 0.533, times 255
  // gives 136. Output of 16 bits stays as it was.
  EXPECT_THAT(readRow<std::uint8_t>(linear, 0, 3, 1), ElementsAre(0, 136, 255));
  EXPECT_THAT(readRow<std::uint16_t>(linear, 0, 3, 1), ElementsAre(0, 0x4000, 0xFFFF));
  OneRowReader<std::uint16_t> same(samples, {});
  EXPECT_THAT(readRow<std::uint8_t>(same, 0, 3, 1), ElementsAre(0, 0x40, 0xFF));
}

TEST(ImageFiles, FindTheReaderByNameUnlessTheyAreRawFiles) {
  const TemporaryFile tiff("photo.TIF"), text("photo.txt"), jpeg("photo.JPEG");
  for (const TemporaryFile* file : {&tiff, &text, &jpeg})
    ASSERT_TRUE(writeTextFile(file->path(), "no picture"));
  // Accepts whatever path it gets, which shows where the raw opener takes precedence over the
  // name.
  const CameraRawOpener isRaw = [](const std::string&) {
    return std::make_unique<OneRowReader<std::uint8_t>>(std::vector<std::uint8_t>(3), ImageReaderSettings());
  };

  EXPECT_EQ(openImageReader(tiff.path())->readInfo(), ReaderResult::badData);
  EXPECT_EQ(openImageReader(jpeg.path())->readInfo(), ReaderResult::failed);
  EXPECT_EQ(openImageReader(text.path()), nullptr);
  // A file that doesn't exist gives no reader, even with an opener that would take it.
  EXPECT_EQ(openImageReader("/nowhere/photo.tif", {}, isRaw), nullptr);
  EXPECT_EQ(openImageReader(tiff.path(), {}, isRaw)->readInfo(), ReaderResult::done);

  EXPECT_EQ(imageTypeOfFile(tiff.path()), EblImageFileType::tiff);
  EXPECT_EQ(imageTypeOfFile(tiff.path(), isRaw), EblImageFileType::cameraRaw);
  EXPECT_EQ(imageTypeOfFile(jpeg.path()), EblImageFileType::jpeg);
  EXPECT_EQ(imageTypeOfFile("scan.iri"), EblImageFileType::none);

  EXPECT_TRUE(isSupportedImageFile("Photo.tIf"));
  EXPECT_TRUE(isSupportedImageFile("photo._dt"));
  EXPECT_TRUE(isSupportedImageFile("name"));
  EXPECT_TRUE(isSupportedImageFile("photo.jpeg"));
  // The semicolons on both sides make sure that the whole pattern is found, not the start of a
  // longer one.
  EXPECT_NE(imageFilePatterns().find(";*.cr3;"), std::string::npos);
  EXPECT_FALSE(isSupportedImageFile("scan.iri"));
}

}  // namespace
