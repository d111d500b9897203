#include "imagefiles/unread_content.h"

#include "imagefiles/test_pictures.h"
#include "platform/files/files.h"
#include "platform/files/temporary_file.h"

namespace {

TEST(UnreadContent, IsWhatNoCopyOfThePictureHas) {
  const TemporaryFile source("picture.ppm");
  writePnm(source.path(), makeTestPicture(30, 20));
  const std::string picture = " " + source.path(),
                    alpha = " -alpha set -channel A -evaluate set 50% +channel";
  struct {
    const char* name;
    std::string pictures;
    UnreadContent unread;
  } const cases[] = {
      {"a.tif", picture, UnreadContent::none},
      {"a.tif", picture + picture, UnreadContent::pages},
      {"a.tif", picture + alpha, UnreadContent::channels},
      {"a.tif", picture + " -colorspace Gray", UnreadContent::none},
      {"a.psd", picture, UnreadContent::none},
      {"a.psd", picture + picture + picture, UnreadContent::layers},
      {"a.jpg", picture, UnreadContent::none},
  };
  for (const auto& [name, pictures, unread] : cases) {
    const TemporaryFile file(name);
    runProgram("convert" + pictures + " " + file.path());
    EXPECT_EQ(findUnreadContent(file.path()), unread) << name << pictures;
  }
}

TEST(UnreadContent, IsWhatOtherProgramsNoteAndNotWhatACameraDoes) {
  const TemporaryFile source("picture.ppm");
  writePnm(source.path(), makeTestPicture(30, 20));
  const std::pair<const char*, UnreadContent> cases[] = {
      {"-XMP-xmp:Rating=0 -XMP-xmp:CreatorTool=Scanner -XMP-tiff:Make=X -XMP-xmpMM:DocumentID=1",
       UnreadContent::none},
      {"-XMP-xmp:Rating=3", UnreadContent::notes},
      {"-XMP-dc:Subject=Alpen", UnreadContent::notes},
      {"-XMP-crs:Exposure2012=1", UnreadContent::notes}};
  for (const char* name : {"a.jpg", "a.tif", "a.psd", "a.jp2"}) {
    for (const auto& [notes, unread] : cases) {
      const TemporaryFile file(name);
      runProgram("convert " + source.path() + " " + file.path());
      runProgram("exiftool -q -m -overwrite_original " + std::string(notes) + " " + file.path());
      EXPECT_EQ(findUnreadContent(file.path()), unread) << name << " " << notes;
    }
  }
}

TEST(UnreadContent, IsAlsoWhatStandsBehindAPhotograph) {
  using namespace std::string_literals;
  const TemporaryFile source("picture.ppm"), file("a.jpg");
  const auto jpeg = [&](int width, int height) {
    writePnm(source.path(), makeTestPicture(width, height));
    runProgram("convert " + source.path() + " " + file.path());
    return readTextFile(file.path()).value();
  };
  const std::string picture = jpeg(90, 60), copy = jpeg(45, 30), pair = jpeg(90, 60), depths = jpeg(40, 40);
  /// An index of two pictures, the second of this type.
  const auto indexed = [&](char type) {
    const std::string index =
        "\xFF\xE2\0\x40MPF\0II*\0\x08\0\0\0\x01\0\x02\xB0\x07\0\x20\0\0\0\x1A\0\0\0\0\0\0\0"s +
        std::string(18, '\0') + type + std::string(13, '\0');
    return std::string(picture).insert(2, index) + copy;
  };
  const std::pair<std::string, UnreadContent> cases[] = {
      {picture + std::string(5000, '\0'), UnreadContent::none},
      {picture + "any \xFF\xD8\xFF notes", UnreadContent::none},
      {picture + std::string(70'000, ' ') +
           "\0\0\0\x18"
           "ftypmp42 and a film"s,
       UnreadContent::film},
      {picture + copy, UnreadContent::none},
      {picture + copy + pair, UnreadContent::pictures},
      {picture + depths, UnreadContent::pictures},
      {indexed(1), UnreadContent::none},
      {indexed(0), UnreadContent::pictures}};
  for (const auto& [bytes, unread] : cases) {
    ASSERT_TRUE(writeTextFile(file.path(), bytes));
    EXPECT_EQ(findUnreadContent(file.path()), unread) << bytes.size();
  }
}

}  // namespace
