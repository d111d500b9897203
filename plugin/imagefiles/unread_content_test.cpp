#include "imagefiles/unread_content.h"

#include "imagefiles/test_pictures.h"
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

}  // namespace
