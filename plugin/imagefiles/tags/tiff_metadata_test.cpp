/*
 * Checks tag reading against files that the programs convert and exiftool have written, so both
 * must be installed. The first test asks for single tags and for a list of EXIF fields; the second
 * goes through the blocks and the thumbnail that image editors leave. Both run the same
 * expectations on a little-endian and a big-endian file, where the values must not differ.
 */
#include "imagefiles/tags/tiff_metadata.h"

#include <gmock/gmock.h>

#include <array>

#include "imagefiles/tags/exif_texts.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/test_bytes.h"
#include "imagefiles/test_pictures.h"
#include "platform/files/temporary_file.h"
#include "platform/string_table.h"

namespace {

using testing::HasSubstr;

constexpr std::uint16_t makeTag = 271, exposureTag = 33434, latitudeTag = 2;

/// Two TIFF files, little-endian and big-endian, that other programs have made and given their tags.
const std::array<TemporaryFile, 2>& taggedFiles() {
  // Made at the first call and shared by the tests, since running the programs is slow; the tests
  // may only read them.
  static const std::array<TemporaryFile, 2> files = [] {
    std::array<TemporaryFile, 2> made{TemporaryFile("little.tif"), TemporaryFile("big.tif")};
    const TemporaryFile picture("picture.ppm"), thumbnail("thumbnail.jpg");
    writePnm(picture.path(), makeTestPicture(60, 40));
    const std::string convert = "convert " + picture.path() + " -compress none ";
    runProgram(convert + "-endian LSB " + made[0].path());
    runProgram(convert + "-endian MSB " + made[1].path());
    runProgram(convert + thumbnail.path());
    runProgram(
        "exiftool -overwrite_original -n -Make=Kamerawerk -Orientation=6 -ExposureTime=0.01 "
        "-GPSLatitude=52.5 "
        "-IFD0:ImageDescription=Hafen -IPTC:Caption-Abstract=Abend '-PhotoshopThumbnail<=" +
        thumbnail.path() + "' " + made[0].path() + " " + made[1].path());
    return made;
  }();
  return files;
}

TEST(TiffMetadata, ReadsTheTagsOfAllDirectories) {
  for (const TemporaryFile& tiff : taggedFiles()) {
    const auto reader = openReader(tiff.path());
    EXPECT_EQ(reader->readTagValue(makeTag, 0)->text(), "Kamerawerk");
    EXPECT_EQ(reader->readTagValue(Tag::exifPointer, exposureTag)->valueAt(), 0.01);
    // 52.5 degrees are stored as 52 degrees, 30 minutes, 0 seconds; index 1 is the minutes.
    EXPECT_EQ(reader->readTagValue(Tag::gpsPointer, latitudeTag)->valueAt(1), 30);
    // A tag of the main directory has no tags below it, so a second number other than 0 finds
    // nothing.
    EXPECT_FALSE(reader->readTagValue(makeTag, 5));
    EXPECT_FALSE(reader->readTagValue(Tag::gpsPointer, exposureTag));

    std::vector<ExifField> fields = {{makeTag, 0, Text::exifManufacturer},
                                     {Tag::exifPointer, exposureTag, Text::exifExposureTime},
                                     {Tag::exifPointer, Tag::orientation, Text::none},
                                     {Tag::gpsPointer, latitudeTag, Text::gpsLatitude},
                                     {Tag::exifPointer, Tag::makerNote, Text::exifMakerNote}};
    // Orientation is asked for in the EXIF directory but stands in the main one, which tests the
    // fallback. The maker note is missing and must stay empty.
    reader->readExifFields(fields);
    EXPECT_EQ(formatExifFieldText(fields[0]).value, "Kamerawerk");
    EXPECT_EQ(formatExifFieldText(fields[1]).label, "Belichtungszeit");
    EXPECT_EQ(formatExifFieldText(fields[1]).value, "1/100 Sec");
    EXPECT_EQ(formatExifFieldText(fields[2]).value, "6");
    EXPECT_EQ(formatExifFieldText(fields[3]).value, "52.00,30.00,0.00");
    EXPECT_TRUE(fields[4].value.empty());
  }
}

TEST(TiffMetadata, ReadsTheBlocksOfImageEditors) {
  for (const TemporaryFile& tiff : taggedFiles()) {
    const auto reader = openReader(tiff.path());
    const MetadataBlocks blocks = reader->getMetadataBlocks();
    EXPECT_EQ(blocks.description, "Hafen");
    // The length 7 is given because the text begins with a zero byte: two bytes of length, then
    // the five letters.
    EXPECT_THAT(textOf(blocks.iptc), HasSubstr("\x1C\x02\x78" + std::string("\0\5Abend", 7)));
    EXPECT_TRUE(reader->getImageResource(ImageResourceId::thumbnail));
    EXPECT_FALSE(reader->getImageResource(ImageResourceId::resolution + 5000));

    Bitmap thumbnail(60, 40, 24);
    EXPECT_TRUE(reader->drawThumbnail(thumbnail, ThumbnailSource::embeddedOnly));
    // The formulas of `makeTestPicture` at x = 50, y = 5: red 212 and blue 255 - 140 = 115. The
    // tolerance allows for JPEG losses; swapped colours would fail.
    EXPECT_NEAR(thumbnail.color(50, 5).red, 50 * 255 / 60, 8);
    EXPECT_NEAR(thumbnail.color(50, 5).blue, 255 - 55 * 255 / 100, 8);
    // One column wider than the embedded thumbnail, which must then be refused.
    Bitmap large(61, 40, 24);
    EXPECT_FALSE(reader->drawThumbnail(large, ThumbnailSource::embeddedOnly));
  }
}

}  // namespace
