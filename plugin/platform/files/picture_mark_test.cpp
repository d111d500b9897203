#include "platform/files/picture_mark.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <random>

#include "platform/files/files.h"
#include "platform/files/test_files.h"

namespace {

/// Noise stands in for a photograph, between areas of one value.
std::vector<std::byte> contentsOf(unsigned seed, std::size_t size) {
  std::mt19937 random(seed);
  std::vector<std::byte> contents(size, std::byte{250});
  for (std::size_t i = size / 8; i < size - size / 4; ++i) contents[i] = std::byte(random());
  return contents;
}

class PictureMarkTest : public FolderTest {
 protected:
  std::string path = at("scan.tif");

  PictureMark markOf(const std::vector<std::byte>& contents) {
    EXPECT_TRUE(writeFile(path, contents));
    return markPicture(path).value();
  }
};

TEST_F(PictureMarkTest, FindsAPictureAgainAfterItsTagsHaveGrownOrShrunk) {
  for (const std::size_t size : {20'000UL, 700'000UL, 1'047'000UL, 9'000'000UL}) {
    SCOPED_TRACE(size);
    const std::vector<std::byte> original = contentsOf(1, size);
    const PictureMark mark = markOf(original);
    std::vector<std::byte> tagged = original;
    const std::vector<std::byte> tags = contentsOf(2, 3000);
    tagged.insert(tagged.begin() + 200, tags.begin(), tags.end());
    ASSERT_TRUE(writeFile(path, tagged));
    EXPECT_TRUE(isSamePicture(mark, path));
    const PictureMark later = markPicture(path).value();
    ASSERT_TRUE(writeFile(path, original));
    EXPECT_TRUE(isSamePicture(later, path));
    EXPECT_FALSE(haveSameContent(mark, markOf(contentsOf(3, size)))) << "the next scan of the same name";
  }
}

TEST_F(PictureMarkTest, APictureThatWasMirroredTopToBottomIsAnother) {
  for (const std::ptrdiff_t rowSize : {900, 9000}) {
    const std::vector<std::byte> rows = contentsOf(1, std::size_t(1000 * rowSize));
    std::vector<std::byte> mirrored;
    for (auto row = rows.end(); row != rows.begin(); row -= rowSize)
      mirrored.insert(mirrored.end(), row - rowSize, row);
    EXPECT_FALSE(haveSameContent(markOf(rows), markOf(mirrored))) << rowSize;
  }
}

TEST_F(PictureMarkTest, EarlierVersionsNotedTheNumbersOfSmallPicturesInAnotherOrder) {
  PictureMark old = markOf(contentsOf(1, 700'000));
  std::ranges::sort(old.content);
  old.stamp.changed = 0;
  EXPECT_TRUE(isSamePicture(old, path));
}

TEST_F(PictureMarkTest, TellsPicturesOfOneSizeAndOneSecondApart) {
  const std::filesystem::file_time_type second{std::chrono::seconds(1'000'000)};
  const PictureMark first = markOf(contentsOf(1, 100'000));
  std::filesystem::last_write_time(path, second);
  const PictureMark dated = markPicture(path).value();
  EXPECT_TRUE(isSamePicture(dated, path));
  EXPECT_TRUE(isSamePicture(first, path));
  ASSERT_TRUE(writeFile(path, contentsOf(2, 100'000)));
  std::filesystem::last_write_time(path, second);
  EXPECT_FALSE(isSamePicture(dated, path));
}

TEST_F(PictureMarkTest, EmptyPicturesAreKnownByTheirTimeAlone) {
  const PictureMark blank = markOf(std::vector<std::byte>(100'000, std::byte{255}));
  EXPECT_TRUE(isSamePicture(blank, path));
  EXPECT_FALSE(isSamePicture(blank, at("missing.tif")));
  const PictureMark other = markOf(std::vector<std::byte>(200'000, std::byte{255}));
  EXPECT_FALSE(haveSameContent(blank, other));
}

}  // namespace
