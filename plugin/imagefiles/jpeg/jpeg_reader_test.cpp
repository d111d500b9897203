/*
 * Tests the reader and the metadata parser, mostly against files that cjpeg, exiftool and convert
 * make while the test runs. Pixels are compared with what djpeg decodes from the same file, or
 * with the generated picture. For cases that those programs do not write, small helpers put
 * segments together byte by byte, and metadataOf feeds them to the parser from memory. The last
 * tests damage good files and check at which step the reader gives up, and that it goes on when
 * damage is accepted.
 */
#include "imagefiles/jpeg/jpeg_reader.h"

#include "imagefiles/jpeg/jpeg_codec.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/test_bytes.h"
#include "imagefiles/test_pictures.h"
#include "platform/files/files.h"
#include "platform/files/temporary_file.h"

namespace {

using namespace std::string_literals;

/// A JPEG file made by another program.
TemporaryFile makeJpeg(const std::string& options, int width = 61, int height = 45, int channels = 3) {
  // The default sides are no multiples of 8 (61 = 7 * 8 + 5, 45 = 5 * 8 + 5), so the picture ends
  // in partly filled blocks.
  TemporaryFile picture("picture.ppm"), jpeg("photo.jpg");
  writePnm(picture.path(), makeTestPicture(width, height, channels));
  runProgram("cjpeg " + options + " -outfile " + jpeg.path() + " " + picture.path());
  return jpeg;
}

TEST(JpegReader, DeliversThePixelsThatOtherDecodersDeliver) {
  // The minimum size has to lead to the same scale that djpeg is given. For 61 x 45 a minimum of
  // 30 allows a half, as 61 / 2 rounds up to 31; 16 allows a quarter, as 61 / 4 rounds up to 16; 1
  // allows an eighth.
  struct {
    std::string encoding;
    int channels, minimumSize;
    std::string decoding;
  } const cases[] = {
      {"-quality 90", 3, 0, ""},
      {"-quality 90 -progressive -sample 1x1", 3, 0, ""},
      {"-restart 1 -sample 2x1", 3, 0, ""},
      {"-quality 90", 1, 0, ""},
      {"-quality 90 -arithmetic", 3, 0, ""},
      {"-quality 90", 3, 30, "-scale 1/2"},
      {"-quality 90", 3, 16, "-scale 1/4"},
      {"-quality 90", 1, 1, "-scale 1/8"},
  };
  for (const auto& [encoding, channels, minimumSize, decoding] : cases) {
    const TemporaryFile jpeg = makeJpeg(encoding, 61, 45, channels), decoded("decoded.ppm");
    runProgram("djpeg " + decoding + " -outfile " + decoded.path() + " " + jpeg.path());
    const auto reader = openReader(jpeg.path(), {.minimumSize = minimumSize});
    // No tolerance here: each sample must equal the one from djpeg.
    EXPECT_EQ(readPicture(*reader), readPnm(decoded.path())) << encoding << decoding;
  }
}

/// Which takes no more than their first scans.
TEST(JpegReader, ReducesProgressivePicturesToAnEighth) {
  // 800 / 8 is just the minimum of 100, so the reduction is 8. At that size a block of 8 x 8
  // pixels shrinks to one value, its mean, which the first scans hold almost exactly; a difference
  // of up to 8 allows for bits that later scans would add.
  for (const std::string encoding : {"-progressive", "-progressive -grayscale"}) {
    const TemporaryFile jpeg = makeJpeg(encoding, 800, 600), decoded("decoded.ppm");
    runProgram("djpeg -scale 1/8 -outfile " + decoded.path() + " " + jpeg.path());
    EXPECT_LE(largestDifference(readPicture(*openReader(jpeg.path(), {.minimumSize = 100})),
                                readPnm(decoded.path())),
              8);
  }
}

TEST(JpegReader, ReducesAsLongAsOneSideReachesTheMinimum) {
  // The longer side decides: 4000 / 8 = 500 still meets 500 but not 501, where 4 is the next
  // choice. 300 x 4000 may go down to a quarter though its width becomes 75. A minimum of 0 asks
  // for no reduction, and a picture below the minimum keeps its size.
  struct {
    int width, height, minimumSize, reduction;
  } const cases[] = {{4000, 3000, 500, 8}, {4000, 3000, 501, 4}, {4000, 3000, 600, 4}, {4000, 3000, 10, 8},
                     {4000, 3000, 0, 1},   {300, 4000, 1000, 4}, {100, 100, 500, 1}};
  for (const auto& [width, height, minimumSize, reduction] : cases) {
    EXPECT_EQ(chooseJpegReduction(width, height, minimumSize), reduction) << minimumSize;
  }
}

TEST(JpegReader, ReadsRowsAgainAndLeavesRowsOut) {
  const TemporaryFile jpeg = makeJpeg("-quality 90");
  const auto reader = openReader(jpeg.path());
  const TestPicture all = readPicture(*reader);
  ASSERT_EQ(reader->beginReading(), ReaderResult::done);
  std::vector<std::uint8_t> red(10);
  // 0 to 17 leaves rows out, 17 to 16 and 44 to 3 go back and need a new start, and 44 is the last
  // of 45 rows.
  for (const int row : {0, 17, 16, 44, 3}) {
    ASSERT_EQ(reader->readRows(row, 20, ImageView<std::uint8_t>(red.data(), 1, 10, 1)), ReaderResult::done);
    for (int x = 0; x < 10; ++x) {
      // The whole picture holds three samples per pixel, red first, and the view has one channel
      // from column 20 on. Row 17 thus begins at (17 * 61 + 20) * 3 = 3171.
      ASSERT_EQ(red[std::size_t(x)], all.samples[std::size_t((row * 61 + 20 + x) * 3)]) << row;
    }
  }
}

TEST(JpegReader, ReadsTwelveBits) {
  constexpr int width = 37, height = 26;
  for (const int channels : {1, 3}) {
    // The samples span 16 bits although the file keeps 12, so the test covers the scaling on the
    // way in and out.
    const TestPicture picture = makeTestPicture(width, height, channels, 65535);
    const TemporaryFile jpeg("twelve.jpg");
    CblFileStream stream(jpeg.path());
    ASSERT_TRUE(stream.openForReading("w+b"));
    JpegEncoderSettings settings;
    settings.width = width;
    settings.height = height;
    settings.channels = channels;
    settings.depth = 12;
    settings.quality = 98;
    // Grey is written progressively and colour sequentially, so the two passes cover both kinds of
    // coding.
    settings.progressive = channels == 1;
    settings.xDensity = settings.yDensity = 300;
    const auto encoder = createJpegEncoder(stream, settings);
    const std::string comment = "a comment";
    // Goes in before the first row, so that it stands in front of the scan and readJpegMetadata
    // has to step over a segment it does not use.
    encoder->writeMarker(0xFE, std::as_bytes(std::span(comment)));
    for (int y = 0; y < height; ++y) {
      // The span runs on to the end of the picture; only its first width * channels samples belong
      // to row y.
      encoder->writeRow(std::span(picture.samples).subspan(std::size_t(y * width * channels)));
    }
    encoder->finish();
    stream.close();

    const auto reader = openReader(jpeg.path());
    EXPECT_EQ(reader->info().bitsPerSample, 16);
    EXPECT_EQ(reader->info().xResolution, 300);
    // Coding at 12 bits loses detail, so a sample may be off by almost 2184, about a thirtieth of
    // the range.
    EXPECT_LT(largestDifference(readPicture(*reader), picture), 65535 / 30);
    const auto reduced = openReader(jpeg.path(), {.minimumSize = 10});
    EXPECT_EQ(reduced->info().width, 10);
    // 37 x 26 at a reduction of 4 rounds up to 10 x 7. The comparison is with a picture generated
    // at that size and not with an exact reduction, hence the wide limit.
    EXPECT_LT(largestDifference(readPicture(*reduced), makeTestPicture(10, 7, channels, 65535)), 65535 / 6);
  }
}

TEST(JpegReader, TakesTheResolutionFromJfifOrExif) {
  // Covers the order JFIF, EXIF, default. 100 per centimetre are 254 per inch, and 118.11 are 300.
  // The unit None gives only the shape of a pixel, so EXIF decides there. Where EXIF has no usable
  // value either, the default of 72 remains.
  struct {
    std::string tags;
    int resolution;
  } const cases[] = {
      {"-JFIF:ResolutionUnit=inches -JFIF:XResolution=300", 300},
      {"-JFIF:ResolutionUnit=cm -JFIF:XResolution=100", 254},
      {"-JFIF:ResolutionUnit=None -JFIF:XResolution=1 -EXIF:XResolution=200 -EXIF:ResolutionUnit=inches",
       200},
      {"-JFIF:ResolutionUnit=None -JFIF:XResolution=1", 72},
      {"-JFIF:ResolutionUnit=inches -JFIF:XResolution=300 -EXIF:XResolution=200", 300},
      {"-JFIF:all= -EXIF:XResolution=240 -EXIF:ResolutionUnit=inches", 240},
      {"-JFIF:all= -EXIF:XResolution=118.11 -EXIF:ResolutionUnit=cm", 300},
      {"-JFIF:all= -EXIF:XResolution=undef", 72},
      {"-JFIF:all= -EXIF:Artist=somebody", 72},
  };
  for (const auto& [tags, resolution] : cases) {
    const TemporaryFile jpeg = makeJpeg("");
    runProgram("exiftool -overwrite_original " + tags + " " + jpeg.path());
    EXPECT_EQ(openReader(jpeg.path())->info().xResolution, resolution) << tags;
  }
}

TEST(JpegReader, FindsMetadata) {
  const TemporaryFile jpeg = makeJpeg("-quality 90"), thumbnail = makeJpeg("", 160, 120);
  runProgram(
      "exiftool -overwrite_original -Orientation#=6 -ExposureTime=1/60 -GPSAltitude=12 -IPTC:City=Kiel "
      "-XMP:Title=first '-ThumbnailImage<=" +
      thumbnail.path() + "' " + jpeg.path());
  const auto reader = openReader(jpeg.path());
  // The number sign in the exiftool option writes the plain number, so 6 is what must come back.
  EXPECT_EQ(reader->readTagValue(Tag::orientation, 0)->valueAt(), 6);
  // 33434 is the exposure time, which stands in the directory that the EXIF pointer leads to. 271,
  // the maker of the camera, was not written and must come back empty.
  EXPECT_NEAR(reader->readTagValue(Tag::exifPointer, 33434)->valueAt(), 1.0 / 60, 1e-9);
  EXPECT_FALSE(reader->readTagValue(Tag::exifPointer, 271));
  const MetadataBlocks blocks = reader->getMetadataBlocks();
  EXPECT_TRUE(blocks.description.empty());
  EXPECT_NE(textOf(blocks.iptc).find("Kiel"), std::string::npos);
  // The IPTC block is stored as one of the image resources, so both ways to it must lead to the
  // same bytes.
  EXPECT_EQ(findImageResource(blocks.imageResources, ImageResourceId::iptc)->data, blocks.iptc);

  // The thumbnail of 160 x 120 is large enough for the small bitmap but not for the large one. The
  // large one is refused while only the embedded thumbnail may be used, and is drawn from the
  // pixels otherwise. Red is near its maximum in the top right corner of the test picture.
  Bitmap small(80, 60, 24), large(300, 200, 24);
  EXPECT_TRUE(reader->drawThumbnail(small, ThumbnailSource::embeddedOnly));
  EXPECT_NEAR(small.color(79, 0).red, 255, 8);
  EXPECT_FALSE(reader->drawThumbnail(large, ThumbnailSource::embeddedOnly));
  EXPECT_TRUE(reader->drawThumbnail(large));
  EXPECT_NEAR(large.color(299, 0).red, 255, 8);
}

TEST(JpegReader, LeavesOutAThumbnailFromBeforeTheTurn) {
  // The picture is upright and the thumbnail lies across, so their proportions show that they do
  // not belong together.
  const TemporaryFile jpeg = makeJpeg("", 60, 90), thumbnail = makeJpeg("", 160, 120);
  runProgram("exiftool -overwrite_original '-ThumbnailImage<=" + thumbnail.path() + "' " + jpeg.path());
  Bitmap target(60, 90, 24);
  EXPECT_FALSE(openReader(jpeg.path())->drawThumbnail(target, ThumbnailSource::embeddedOnly));
}

TEST(JpegReader, ShowsThePixelsWhenAnotherProgramHasLeftTheThumbnail) {
  // Both have the proportions 4 : 3, so the shape cannot give the thumbnail away. It is plain
  // white, while the picture has little red in its top left corner; a low value there proves that
  // the pixels were drawn.
  const TemporaryFile jpeg = makeJpeg("", 120, 90), thumbnail("thumbnail.jpg");
  runProgram("convert -size 160x120 xc:white " + thumbnail.path());
  runProgram("exiftool -overwrite_original '-ThumbnailImage<=" + thumbnail.path() + "' " + jpeg.path());
  Bitmap target(60, 45, 24);
  EXPECT_TRUE(openReader(jpeg.path())->drawThumbnail(target));
  EXPECT_LT(target.color(0, 0).red, 100);
}

TEST(JpegReader, LeavesOutTheBarsOfThumbnails) {
  const TemporaryFile jpeg = makeJpeg("", 90, 60), thumbnail("thumbnail.jpg");
  // 106 white rows in the middle of 120 leave black bars of 7 rows above and below.
  runProgram("convert -size 160x106 xc:white -gravity center -background black -extent 160x120 " +
             thumbnail.path());
  runProgram("exiftool -overwrite_original '-ThumbnailImage<=" + thumbnail.path() + "' " + jpeg.path());
  Bitmap target(90, 60, 24);
  EXPECT_TRUE(openReader(jpeg.path())->drawThumbnail(target, ThumbnailSource::embeddedOnly));
  // Scaled to 60 rows, each bar would cover about 3.5 of them, so rows 1 and 58 are bright only
  // when the bars were cut off.
  EXPECT_GT(target.color(45, 1).green, 200);
  EXPECT_GT(target.color(45, 58).green, 200);
}

/// A marker segment as it stands in a file.
std::string segment(int marker, const std::string& contents) {
  // The length counts its own two bytes and has the high byte first: 300 bytes of contents give
  // 302, written as 01 2E.
  const std::size_t length = contents.size() + 2;
  return "\xFF"s + char(marker) + char(length >> 8) + char(length) + contents;
}

std::string iccChunk(int sequence, int total, const std::string& bytes) {
  return segment(0xE2, "ICC_PROFILE\0"s + char(sequence) + char(total) + bytes);
}

// Holds no more than the part of a frame header that readJpegMetadata takes: depth, height before
// width, and the number of channels. The description of each channel is left out, so such a frame
// cannot be decoded.
std::string frame(int width, int height, int channels = 3, int depth = 8) {
  return segment(0xC0, ""s + char(depth) + char(height >> 8) + char(height) + char(width >> 8) + char(width) +
                           char(channels));
}

JpegMetadata metadataOf(const std::string& segments) {
  // The parser stops at the scan marker, so nothing has to follow it. The 8 x 8 frame is a single
  // block and passes the check of size against length.
  const std::string bytes = "\xFF\xD8"s + segments + frame(8, 8) + "\xFF\xDA"s;
  const auto all = std::as_bytes(std::span(bytes));
  CblMemoryStream stream(std::vector<std::byte>(all.begin(), all.end()));
  return readJpegMetadata(stream);
}

TEST(JpegMetadata, JoinsAProfileThatIsInOrder) {
  const std::string first = iccChunk(1, 3, "one"), second = iccChunk(2, 3, "two"),
                    third = iccChunk(3, 3, "three");
  // A gap, a missing first chunk or a total that changes from 3 to 4 drops the whole profile,
  // while a missing last chunk leaves what came before. Segments with the same marker but another
  // identifier must not disturb the joining, even when they are shorter than the identifier.
  struct {
    std::string segments, profile;
  } const cases[] = {
      {first + second + third, "onetwothree"},
      {first + second, "onetwo"},
      {first + third, ""},
      {second + third, ""},
      {first + iccChunk(2, 4, "two"), ""},
      {first + second + segment(0xE2, "FPXR\0something else"s), "onetwo"},
      {first + second + segment(0xE2, "MPF\0list of pictures"s), "onetwo"},
      {segment(0xE2, "short"s) + first, "one"},
  };
  for (const auto& [segments, profile] : cases)
    EXPECT_EQ(textOf(metadataOf(segments).profile), profile) << segments;
}

TEST(JpegMetadata, LooksPastOtherSegments) {
  const std::string xmp = segment(0xE1, "http://ns.adobe.com/xap/1.0/\0<x/>"s),
                    exif = segment(0xE1, "Exif\0\0II*\0"s);
  // 2 bytes for the start of the image, the other segment, 4 for marker and length, and 6 for the
  // identifier. Of two EXIF segments the first one counts, and bytes in front of a marker only
  // shift the position.
  EXPECT_EQ(metadataOf(xmp + exif).exif.position, std::int64_t(2 + xmp.size() + 4 + 6));
  EXPECT_EQ(metadataOf(exif + xmp + exif).exif.position, 2 + 4 + 6);
  EXPECT_EQ(metadataOf(exif).exif.length, 4);
  EXPECT_EQ(metadataOf(xmp).exif.position, 0);
  EXPECT_EQ(metadataOf("garbage"s + exif).exif.position, 2 + 7 + 4 + 6);

  const std::string resources = segment(0xED,
                                        "Photoshop 3.0\0"
                                        "8BIM first"s);
  // A segment of another kind is left out, and one with the same identifier is joined without it,
  // though it has no 8BIM of its own.
  EXPECT_EQ(textOf(metadataOf(resources + segment(0xED, "Adobe_CM\0\0"s)).imageResources), "8BIM first");
  EXPECT_EQ(textOf(metadataOf(resources + segment(0xED, "Photoshop 3.0\0, second"s)).imageResources),
            "8BIM first, second");
}

TEST(JpegReader, RefusesWhatIsNoPicture) {
  const TemporaryFile good = makeJpeg("-quality 90");
  const std::string jpeg = *readTextFile(good.path());
  const TemporaryFile progressive = makeJpeg("-progressive");
  std::string scans = *readTextFile(progressive.path());
  const std::size_t firstScan = scans.find("\xFF\xDA"s), secondScan = scans.find("\xFF\xDA"s, firstScan + 2);
  const std::string scan = scans.substr(firstScan, secondScan - firstScan);
  // Puts 300 more copies of the first scan in front of it. The metadata stay intact, so the reader
  // opens the file and gives up only when decoding begins.
  for (int i = 0; i < 300; ++i) scans.insert(firstScan, scan);
  // The frame header of three channels takes 19 bytes: 2 for the marker and 17 for the segment.
  // What is left can follow a header made by frame().
  const std::string rest = jpeg.substr(jpeg.find("\xFF\xC0"s) + 19);
  // `info` is the result of opening and `rows` that of beginReading, which matters only after a
  // successful opening. The lossless frame has a marker the parser does not take, and 65000 x
  // 65000 would need over 8 million bytes.
  struct {
    const char* what;
    std::string contents;
    ReaderResult info, rows;
  } const cases[] = {
      {"empty", "", ReaderResult::failed, {}},
      {"not JPEG", "MM\0*\0\0\0\x08"s, ReaderResult::failed, {}},
      {"only the start", jpeg.substr(0, 60), ReaderResult::failed, {}},
      {"segment without a length", "\xFF\xD8\xFF\xE1\0\0"s + jpeg.substr(2), ReaderResult::failed, {}},
      {"lossless", "\xFF\xD8\xFF\xC3"s + frame(8, 8).substr(2) + rest, ReaderResult::failed, {}},
      {"no rows", "\xFF\xD8"s + frame(8, 0) + rest, ReaderResult::failed, {}},
      {"CMYK", "\xFF\xD8"s + frame(8, 8, 4) + rest, ReaderResult::badColorModel, {}},
      {"no tables", "\xFF\xD8"s + frame(8, 8) + "\xFF\xDA\0\x0C\x03\1\0\2\0\3\0\0\x3F\0"s, ReaderResult::done,
       ReaderResult::badData},
      {"hundreds of scans", scans, ReaderResult::done, ReaderResult::badData},
      {"far too large", "\xFF\xD8"s + frame(65000, 65000) + rest, ReaderResult::failed, {}},
  };
  for (const auto& [what, contents, info, rows] : cases) {
    const TemporaryFile file("damaged.jpg");
    ASSERT_TRUE(writeTextFile(file.path(), contents));
    const auto reader = openReader(file.path(), {}, info);
    if (info != ReaderResult::done) continue;
    EXPECT_EQ(reader->beginReading(), rows) << what;
  }
}

TEST(JpegReader, FailsWhereAPictureIsCutOffOrSpoiltUnlessThatIsAccepted) {
  const auto readLastRowOf = [](const std::string& path, bool acceptsDamage) {
    const auto reader = openReader(path, {.acceptsDamage = acceptsDamage});
    std::uint8_t sample = 0;
    // Row 199 is the last of 200, so all the rows before it have to be decoded too.
    const ReaderResult result = reader->beginReading();
    return result == ReaderResult::done ? reader->readRows(199, 0, ImageView<std::uint8_t>(&sample, 1, 1, 1))
                                        : result;
  };
  const auto readLastRow = [&](const std::string& contents) {
    const TemporaryFile file("cut.jpg");
    EXPECT_TRUE(writeTextFile(file.path(), contents));
    // Each content is read twice: damage must be no obstacle when it is accepted, and the strict
    // result goes back to the caller.
    EXPECT_EQ(readLastRowOf(file.path(), true), ReaderResult::done);
    return readLastRowOf(file.path(), false);
  };
  for (const std::string encoding : {"", "-restart 1", "-progressive", "-arithmetic"}) {
    const std::string whole = *readTextFile(makeJpeg("-quality 90 " + encoding, 300, 200).path());
    EXPECT_EQ(readLastRow(whole), ReaderResult::done) << encoding;
    EXPECT_EQ(readLastRow(whole.substr(0, whole.size() * 3 / 4)), ReaderResult::badData) << encoding;
    if (encoding == "-arithmetic") continue;  // any bytes make sense there
    // No code begins with so many ones.
    std::string spoilt = whole;
    // Four pairs of FF 00 stand for four data bytes of FF, which is 32 one bits in a row, while a
    // Huffman code in JPEG has at most 16 bits. The zeros keep the FFs from being read as markers.
    for (std::size_t at = whole.size() / 3; at < whole.size() / 3 + 8; at += 2)
      spoilt.replace(at, 2, "\xFF\0"s);
    EXPECT_EQ(readLastRow(spoilt), ReaderResult::badData) << encoding;
    if (!encoding.empty()) continue;
    // The last two bytes are only the marker for the end of the image, so even the strict reader
    // has to succeed.
    EXPECT_EQ(readLastRow(whole.substr(0, whole.size() - 2)), ReaderResult::done) << "no pixel is missing";
  }
}

}  // namespace
