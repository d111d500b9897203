#include "imagefiles/picture_print.h"

#include <gtest/gtest.h>

#include <array>
#include <chrono>
#include <filesystem>
#include <functional>
#include <random>

#include "imagefiles/noted_file.h"
#include "imagefiles/output/test_output.h"
#include "imagefiles/test_pictures.h"
#include "platform/files/test_files.h"

namespace {

/// No JPEG marker stands in it.
std::vector<std::byte> noise(unsigned seed, std::size_t size) {
  std::mt19937 random(seed);
  std::vector<std::byte> bytes(size);
  for (std::byte& value : bytes) value = std::byte(random() % 0xFF);
  return bytes;
}

const std::vector<std::byte> jpegStart = bytesOfText("\xFF\xD8\xFF\xDA");

class PicturePrintTest : public FolderTest {
 protected:
  std::string path = at("scan.tif");

  /// Writes a file that no reader knows.
  PictureMark markOf(unsigned seed, std::size_t size) {
    EXPECT_TRUE(writeFile(path, noise(seed, size)));
    return markPicture(path).value();
  }
};

TEST_F(PicturePrintTest, StaysWhenOtherProgramsWriteTagsAndDiffersForOtherPixels) {
  constexpr RowFormat small{.width = 60, .height = 40}, large{.width = 900, .height = 700, .sampleBits = 16};
  const struct {
    EblSaveType type;
    std::string name;
    RowFormat format;
  } files[] = {{EblSaveType::jpeg, "small.jpg", small},
               {EblSaveType::jpeg, "large.jpg", {.width = 900, .height = 700}},
               {EblSaveType::tiff, "small.tif", small},
               {EblSaveType::tiff, "large.tif", large},
               {EblSaveType::jpeg2000, "large.jp2", large}};
  std::vector<PicturePrint> prints;
  for (const auto& [type, name, format] : files) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(writeTestPicture(type, format, at(name)).isDone());
    const PictureMark mark = markPicture(at(name)).value();
    EXPECT_EQ(std::ranges::count(prints, mark.print), 0);
    prints.push_back(mark.print);
    const std::string text(20'000, 'x');
    runProgram("exiftool -overwrite_original -Orientation#=6 -XResolution=72 -Rating=3 -Caption-Abstract=" +
               text + ' ' + at(name));
    EXPECT_NE(readFileStamp(at(name)), mark.stamp);
    EXPECT_TRUE(isSamePicture(mark, at(name)));
    runProgram("exiftool -overwrite_original -all= " + at(name));
    EXPECT_TRUE(isSamePicture(mark, at(name)));
  }
}

TEST_F(PicturePrintTest, StaysWhateverFollowsAJpegPicture) {
  ASSERT_TRUE(writeTestPicture(EblSaveType::jpeg, {.width = 60, .height = 40}, path).isDone());
  const auto print = readPicturePrint(path);
  ASSERT_TRUE(writeTextFile(path, *readTextFile(path) + std::string(100'000, ' ') + "a film"));
  EXPECT_EQ(readPicturePrint(path), print);
}

TEST_F(PicturePrintTest, TellsVariantsOfAPhotographApartThatDifferAtTheirEnd) {
  for (const auto& start : {std::vector<std::byte>(), jpegStart}) {
    std::vector<std::byte> picture = start;
    std::ranges::copy(noise(1, 3'000'000), std::back_inserter(picture));
    ASSERT_TRUE(writeFile(path, picture));
    const auto print = readPicturePrint(path);
    std::ranges::copy(noise(2, 100'000), picture.end() - 100'000);
    ASSERT_TRUE(writeFile(path, picture));
    EXPECT_NE(readPicturePrint(path), print);
  }
}

TEST_F(PicturePrintTest, TellsDrawnPagesApartThatDifferInOneLine) {
  constexpr std::size_t size = 5'000'000, lineHeight = 30'000;
  for (const auto& start : {std::vector<std::byte>(), jpegStart}) {
    std::vector<PicturePrint> prints;
    for (const std::size_t line : {2'000'000, 3'111'111, 4'222'222}) {
      std::vector<std::byte> page = start;
      page.resize(size, std::byte{0x28});
      std::fill_n(page.begin() + std::ptrdiff_t(line), lineHeight, std::byte{0x51});
      ASSERT_TRUE(writeFile(path, page));
      prints.push_back(readPicturePrint(path).value());
      EXPECT_EQ(std::ranges::count(prints, prints.back()), 1);
    }
  }
}

TEST_F(PicturePrintTest, StaysWhenACameraFileWithoutStripsIsRated) {
  constexpr std::uint32_t directory = 24, samples = 2048, nowhere = 0xFFFFFFFF;
  constexpr std::array<std::uint32_t, 3> lastTags[] = {{273, 4, nowhere}, {279, 4, 0}, {280, 4, samples}};
  ByteWriter file(ByteOrder::little);
  file.characters("IIU");
  file.zeros(1);
  file.u32(directory);
  file.zeros(directory - file.size());
  file.u16(std::size(lastTags));
  for (const auto& [tag, type, value] : lastTags) {
    file.u16(std::uint16_t(tag));
    file.u16(std::uint16_t(type));
    file.u32(1);
    file.u32(value);
  }
  file.zeros(samples - file.size());
  std::mt19937 random(1);
  for (int i = 0; i < 500'000; ++i) file.u32(std::uint32_t(random()));
  path = at("camera.rw2");
  ASSERT_TRUE(writeFile(path, file.written()));
  const auto print = readPicturePrint(path);
  runProgram("exiftool -overwrite_original -Rating=3 -Artist=Maier " + path);
  EXPECT_EQ(readPicturePrint(path), print);
}

TEST_F(PicturePrintTest, StaysWhenAPageIsAddedBehindTheShownOne) {
  ASSERT_TRUE(writeTestPicture(EblSaveType::tiff, {.width = 60, .height = 40}, path).isDone());
  ASSERT_TRUE(writeTestPicture(EblSaveType::tiff, {.width = 90, .height = 80}, at("second.tif")).isDone());
  const auto print = readPicturePrint(path);
  runProgram("tiffcp -a " + at("second.tif") + ' ' + path);
  EXPECT_EQ(readPicturePrint(path), print);
}

TEST_F(PicturePrintTest, TellsPicturesOfOneSizeAndOneSecondApart) {
  const std::filesystem::file_time_type second{std::chrono::seconds(1'000'000)};
  markOf(1, 100'000);
  std::filesystem::last_write_time(path, second);
  const PictureMark mark = markPicture(path).value();
  EXPECT_TRUE(isSamePicture(mark, path));
  EXPECT_FALSE(isSamePicture(mark, at("missing.tif")));
  markOf(2, 100'000);
  std::filesystem::last_write_time(path, second);
  EXPECT_FALSE(isSamePicture(mark, path));
}

/// Its files have new numbers after each mounting, and local times.
TEST(NotedFiles, AreKnownOnACardAfterTheClocksWereChangedAndAnotherProgramHasWrittenIntoThem) {
  constexpr std::int64_t hour = 3'600'000'000'000, tick = 10'000'000;
  const NotedFile noted{.path = "/card/1.nef", .file = {7, 500 * hour + tick}, .mark = {{100, 500 * hour}}};
  NotedFile now{.path = noted.path, .file = {8, 501 * hour + tick}, .mark = {{200, 600 * hour}}};
  EXPECT_TRUE(isSameFile(noted, now));
  now.path = "/card/2.nef";
  EXPECT_TRUE(isSameFile(noted, now));
  now.file.time += tick;
  EXPECT_FALSE(isSameFile(noted, now));
}

}  // namespace
