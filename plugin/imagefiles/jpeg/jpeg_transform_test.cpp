#include "imagefiles/jpeg/jpeg_transform.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "imagefiles/jpeg/jpeg_codec.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/test_pictures.h"
#include "imaging/resampling/orient_rows.h"
#include "platform/files/test_files.h"

namespace {

class JpegTurnTest : public FolderTest {
 protected:
  std::string makePhoto(const std::string& name, int width, int height, const std::string& tags = {}) const {
    writePnm(at("photo.ppm"), makeTestPicture(width, height));
    runProgram("cjpeg -quality 95 -sample 2x2 -outfile " + at(name) + " " + at("photo.ppm"));
    if (!tags.empty()) runProgram("exiftool -q -overwrite_original " + tags + " " + at(name));
    return at(name);
  }
  std::string outputOf(const std::string& command) const {
    runProgram("(" + command + " > " + at("output") + ")");
    return readTextFile(at("output")).value();
  }
  static int orientationTagOf(const std::string& path) {
    return int(openReader(path)->readTagValue(Tag::orientation, 0).value_or(TagEntry()).wholeAt());
  }
  static Bitmap pixelsOf(const std::string& path) { return readJpegBitmap(readFile(path).value()); }

  const PreviewOrientation quarterTurn = orientationFromExifCode(6);
};

TEST_F(JpegTurnTest, AgreesWithOtherProgramsForEveryOrientationAndCommand) {
  const std::string toUpright[] = {"",           "-flip horizontal", "-rotate 180", "-flip vertical",
                                   "-transpose", "-rotate 90",       "-transverse", "-rotate 270"};
  struct Command {
    std::string jpegtran, convert;
    PreviewOrientation (*change)(PreviewOrientation, bool);
    bool argument;
  };
  const Command commands[] = {{"-rotate 90", "-rotate 90", turnDisplayedPicture, true},
                              {"-rotate 270", "-rotate 270", turnDisplayedPicture, false},
                              {"-flip horizontal", "-flop", mirrorDisplayedPicture, true},
                              {"-flip vertical", "-flip", mirrorDisplayedPicture, false}};
  const std::string whole = makePhoto("whole.jpg", 48, 32), cut = makePhoto("cut.jpg", 45, 27);
  const std::string before = at("before.jpg"), after = at("after.jpg");
  for (int code = 1; code <= 8; ++code) {
    runProgram("exiftool -q -overwrite_original -Orientation#=" + std::to_string(code) + " " + whole + " " +
               cut);
    for (const Command& command : commands) {
      SCOPED_TRACE(std::to_string(code) + " " + command.jpegtran);
      const PreviewOrientation shown = command.change(orientationFromExifCode(code), command.argument);
      ASSERT_TRUE(writeFile(after, readFile(whole).value()) &&
                  transformJpegFileLossless(after, shown).isDone());
      runProgram("(jpegtran -perfect " + toUpright[code - 1] + " " + whole + " | jpegtran -perfect " +
                 command.jpegtran + " > " + before + ")");
      EXPECT_EQ(pixelsOf(after), pixelsOf(before));
      EXPECT_EQ(orientationTagOf(after), 1);

      ASSERT_TRUE(writeFile(after, readFile(cut).value()) &&
                  transformJpegFileLossless(after, shown).isDone());
      runProgram("convert " + cut + " -auto-orient " + command.convert + " -strip -write " +
                 at("expected.ppm") + " +delete " + after + " -auto-orient -strip " + at("turned.ppm"));
      const TestPicture expected = readPnm(at("expected.ppm")), turned = readPnm(at("turned.ppm"));
      ASSERT_EQ(turned.width, expected.width);
      ASSERT_EQ(turned.height, expected.height);
      EXPECT_LE(largestDifference(turned, expected), 3);
    }
  }
}

TEST_F(JpegTurnTest, SizesAndThumbnailsFollowAndOtherTagsStay) {
  const std::string small = makePhoto("small.jpg", 30, 20);
  const std::string photo =
      makePhoto("photo.jpg", 96, 64,
                "-Orientation#=3 -XMP-tiff:Orientation#=3 -ExifImageWidth=96 -ExifImageHeight=64 "
                "-Artist=Anna -FNumber=8 "
                "-GPSLatitude=50 -IPTC:Caption-Abstract=See -Comment=Hallo '-ThumbnailImage<=" +
                    small + "' '-PhotoshopThumbnail<=" + small + "'");
  const std::string others =
      "exiftool -a -G1 -s --System:all --Composite:all --*Orientation --*Width --*Height --*Thumbnail* " +
      photo;
  const std::string tagsBefore = outputOf(others);
  const auto timeBefore = std::filesystem::last_write_time(photo);

  ASSERT_TRUE(transformJpegFileLossless(photo, quarterTurn).isDone());
  EXPECT_EQ(outputOf(others), tagsBefore);
  EXPECT_EQ(outputOf("exiftool -n -s3 -IFD0:Orientation -XMP:Orientation -ExifImageWidth -ExifImageHeight " +
                     photo),
            "1\n1\n64\n96\n");
  EXPECT_EQ(std::filesystem::last_write_time(photo) - timeBefore, std::chrono::microseconds(1));
  const Bitmap expected = orientBitmap(pixelsOf(small), orientationEntry(quarterTurn));
  for (const std::string tag : {"ThumbnailImage", "PhotoshopThumbnail"}) {
    runProgram("(exiftool -b -" + tag + " " + photo + " > " + at("found.jpg") + ")");
    const Bitmap found = pixelsOf(at("found.jpg"));
    ASSERT_EQ(found.bounds(), expected.bounds()) << tag;
    EXPECT_NEAR(found.color(2, 2).red, expected.color(2, 2).red, 12) << tag;
    EXPECT_NEAR(found.color(2, 2).green, expected.color(2, 2).green, 12) << tag;
  }
}

TEST_F(JpegTurnTest, SetsOnlyTheTagWhereAnythingWouldBeDroppedOrPutElsewhere) {
  const std::string sound = *readTextFile(makePhoto("sound.jpg", 96, 64, "-Artist=Anna"));
  std::string damaged = sound;
  damaged.replace(damaged.size() - 300, 2, "\xFF\xD3");
  const std::string bare = *readTextFile(makePhoto("bare.jpg", 90, 60));
  const std::string faces =
      *readTextFile(makePhoto("faces.jpg", 96, 64, "-Artist=Anna -RegionName=Oma -RegionAreaX=0.2"));
  for (const std::string& contents :
       {sound + "a second picture", sound.substr(0, sound.size() - 200), damaged, bare, faces}) {
    const std::string photo = put("photo.jpg", contents);
    ASSERT_TRUE(transformJpegFileLossless(photo, quarterTurn).isDone());
    EXPECT_EQ(orientationTagOf(photo), 6);
    EXPECT_TRUE(readTextFile(photo)->ends_with(contents.substr(contents.find("\xFF\xDB"))));
    EXPECT_EQ(outputOf("exiftool -s3 -Artist " + photo), contents == bare ? "" : "Anna\n");
  }
}

TEST_F(JpegTurnTest, TheTagAloneTurnsAPictureWhosePixelsMustStay) {
  const std::string photo = makePhoto("photo.jpg", 96, 64, "-Orientation#=6");
  const auto before = readFile(photo);
  const Bitmap pixels = pixelsOf(photo);
  ASSERT_TRUE(turnJpegFileByTag(photo, turnDisplayedPicture(quarterTurn, true)).isDone());
  EXPECT_EQ(orientationTagOf(photo), 3);
  EXPECT_EQ(pixelsOf(photo), pixels);
  ASSERT_TRUE(turnJpegFileByTag(photo, quarterTurn).isDone());
  EXPECT_EQ(readFile(photo), before);
}

TEST_F(JpegTurnTest, AFailureLeavesTheFileAsItWas) {
  const auto expectRefusal = [&](const std::string& path) {
    const auto before = readFile(path);
    EXPECT_TRUE(transformJpegFileLossless(path, quarterTurn).hasFailed());
    EXPECT_EQ(readFile(path), before);
  };
  for (const char* contents : {"", "no picture", "\xFF\xD8\xFF\xDA"}) expectRefusal(put("bad.jpg", contents));
  expectRefusal(at("missing.jpg"));
  const std::string photo = makePhoto("photo.jpg", 96, 64);
  {
    const FullDisk disk(100);
    expectRefusal(photo);
  }
  {
    const std::ofstream writer(photo, std::ios::app);
    expectRefusal(photo);
  }
  chmod(photo.c_str(), 0444);
  expectRefusal(photo);
}

}  // namespace
