/*
 * Tests the tag directory by writing tags and reading them back, once with the external program
 * exiftool and otherwise with `readExifFromStream`. Small builders put together tags, JPEG files
 * and TIFF files byte by byte, so that the tests can also hand damaged files to the reader. The
 * first test needs exiftool to be callable from the shell.
 */
#include "imagefiles/tags/tag_directory.h"

#include <gmock/gmock.h>

#include "imagefiles/tags/source_tags.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/test_bytes.h"
#include "imagefiles/test_pictures.h"
#include "platform/files/files.h"
#include "platform/files/temporary_file.h"

namespace {

using testing::HasSubstr;

// By their numbers these belong to three directories: 271 to the main one, 1 and 2 to GPS, 33434
// to EXIF.
constexpr std::uint16_t make = 271, latitudeReference = 1, latitude = 2, exposureTime = 33434;

std::vector<std::byte> listedBytes(std::initializer_list<int> values) {
  std::vector<std::byte> bytes;
  for (const int value : values) bytes.push_back(std::byte(value));
  return bytes;
}

/// Tags of all three directories, with values inside and outside of their entries.
CblTagDirectory makeTags() {
  CblTagDirectory tags;
  // With its closing zero the text takes 11 bytes and lies outside of its entry, while the
  // orientation below takes two bytes and lies inside.
  tags.setTagText(make, "Kamerawerk");
  tags.setTagRatio(Tag::xResolution, {3000, 10});
  tags.putTagBytes(Tag::orientation, 6);
  tags.addTag(exposureTime, TagType::ratio, bytesOf(1u, 60u));
  tags.addTag(Tag::colorSpace, TagType::u16, bytesOf(std::uint16_t(1)));
  tags.addTag(37377, TagType::f64, bytesOf(2.5));
  tags.addTag(latitudeReference, TagType::ascii, listedBytes({'N', 0}));
  // Degrees, minutes and seconds, each as a ratio: 52 + 31/60 + 12/3600 = 52.52, the number that
  // exiftool has to print.
  tags.addTag(latitude, TagType::ratio, bytesOf(52u, 1u, 31u, 1u, 12u, 1u));
  return tags;
}

std::string exiftool(const std::string& path) {
  const TemporaryFile output("exiftool.txt");
  // Of the options, -s prints the names of the tags instead of descriptions, and -n prints plain
  // numbers instead of words.
  EXPECT_EQ(std::system(("exiftool -s -n " + path + " > " + output.path()).c_str()), 0);
  return readTextFile(output.path()).value_or("");
}

std::string line(const std::string& name, const std::string& value) {
  // exiftool fills the name up to 32 columns, so a longer name must not be passed. The line breaks
  // at both ends make the whole line count: "6" doesn't match "60".
  return "\n" + name + std::string(32 - name.size(), ' ') + ": " + value + "\n";
}

TEST(TagDirectory, WritesWhatOtherProgramsRead) {
  for (const ByteOrder order : {ByteOrder::little, ByteOrder::big}) {
    CblTagDirectory tags = makeTags();
    tags.selectTiffTags();
    const TemporaryFile file("tags.tif");
    ASSERT_TRUE(writeFile(file.path(), tags.writeTiffBlock(order)));
    const std::string found = exiftool(file.path());
    EXPECT_THAT(found, HasSubstr(line("Make", "Kamerawerk")));
    EXPECT_THAT(found, HasSubstr(line("XResolution", "300")));
    EXPECT_THAT(found, HasSubstr(line("Orientation", "6")));
    EXPECT_THAT(found, HasSubstr(line("ExposureTime", "0.01666666667")));
    EXPECT_THAT(found, HasSubstr(line("GPSLatitude", "52.52")));
    // The tag is set, but only `selectExifTags` takes it over by itself.
    EXPECT_THAT(found, testing::Not(HasSubstr("ColorSpace")));
    EXPECT_THAT(found, testing::Not(HasSubstr("Warning")));

    CblTagDirectory again;
    CblFileStream stream(file.path());
    ASSERT_TRUE(stream.openForReading());
    ASSERT_EQ(readExifFromStream(again, stream), TagReadResult::done);
    for (const std::uint16_t tag : {make, exposureTime, latitudeReference, latitude, std::uint16_t(37377)}) {
      ASSERT_TRUE(again.hasTag(tag)) << tag;
      // Comparing the bytes in memory shows that values written in big-endian order were turned
      // back on reading. The f64 and the three ratios of the latitude cover larger sizes.
      EXPECT_EQ(again.findTag(tag)->bytes, tags.findTag(tag)->bytes) << tag;
    }
  }
}

TEST(TagDirectory, KeepsValuesAtEvenPositionsAndKnowsWhereTheEntriesAre) {
  CblTagDirectory tags;
  tags.setTagText(make, "1234");
  tags.setTagText(Tag::software, "12345");
  tags.putTagBytes(Tag::stripOffsets, 0);
  tags.selectTiffTags();
  constexpr std::int64_t base = 1000;
  const std::vector<std::byte> block = tags.writeTiffBlock(ByteOrder::big, base);
  const auto numberAt = [&](std::int64_t position) {
    // The noted positions count from the start of the file, but the block begins at `base`.
    return ByteReader(std::span(block).subspan(std::size_t(position - base)), ByteOrder::big).u32();
  };
  // The value stands eight bytes into an entry. "1234" with its zero fills 1050 to 1054, so
  // without the filler byte this text would begin at 1055.
  EXPECT_EQ(numberAt(*tags.getTagFileOffset(Tag::software) + 8) % 2, 0u);
  // A single strip begins where the block ends, here at 1062.
  EXPECT_EQ(numberAt(*tags.getTagFileOffset(Tag::stripOffsets) + 8), base + block.size());
  EXPECT_EQ(numberAt(*tags.getTagFileOffset(CblTagDirectory::nextDirectoryLink)), 0u);
  // The tag is selected but was never set, so it has no entry.
  EXPECT_FALSE(tags.getTagFileOffset(Tag::iptc));
}

/// A JPEG file down to its pixels.
std::vector<std::byte> jpegWith(std::span<const std::byte> segment) {
  ByteWriter out;
  out.bytes(listedBytes({0xFF, 0xD8}));
  out.bytes(segment);
  // The frame header has a length of 8, which covers the length itself, 8 bits per sample, a size
  // of 8 by 8 and one component. The marker that starts the scan follows at once.
  out.bytes(listedBytes({0xFF, 0xC0, 0, 8, 8, 0, 8, 0, 8, 1, 0xFF, 0xDA}));
  return out.take();
}

TEST(TagDirectory, BuildsExifSegmentThatFitsIntoJpeg) {
  CblTagDirectory tags = makeTags();
  // Together the two values exceed the 65527 bytes that a block may have. Dropping the larger one
  // is enough, so the other must survive along with the small tags.
  tags.addTag(Tag::makerNote, TagType::undefined, std::vector<std::byte>(70'000));
  tags.addTag(37510, TagType::undefined, std::vector<std::byte>(40'000));
  const std::vector<std::byte> segment = tags.buildExifSegment();
  EXPECT_GT(segment.size(), 40'000u);

  CblMemoryStream jpeg(jpegWith(segment));
  CblTagDirectory again;
  EXPECT_EQ(readExifFromStream(again, jpeg), TagReadResult::done);
  EXPECT_TRUE(again.hasTag(Tag::colorSpace));
  EXPECT_TRUE(again.hasTag(37510));
  EXPECT_FALSE(again.hasTag(Tag::makerNote));
  // Without tags there must be no segment at all, not one with an empty block.
  EXPECT_TRUE(CblTagDirectory().buildExifSegment().empty());
}

TEST(TagDirectory, KeepsOwnValuesInTheMakerNote) {
  CblTagDirectory tags;
  // Six bytes are just enough to pass the check of the length, so here it is the signature that
  // rejects the note.
  tags.addTag(Tag::makerNote, TagType::undefined, listedBytes({'O', 't', 'h', 'e', 'r', 's'}));
  EXPECT_EQ(tags.getMakerNoteValue(MakerNoteId::gamma), 0);
  tags.setMakerNoteRecord(MakerNoteId::gamma, true, 18000);
  tags.setMakerNoteRecord(MakerNoteId::makerId, false, 74);
  // Setting the number again removes the first record and appends the new one, which is why
  // `makerId` comes first in the bytes below. There 0x55F0 is 22000.
  tags.setMakerNoteRecord(MakerNoteId::gamma, true, 22000);
  EXPECT_EQ(tags.findTag(Tag::makerNote)->bytes,
            listedBytes({'T', 'V',  'I',  '1', 0, 2, 0xC0, 0x02, 0,    1,   0,   0,   0,
                         74,  0xC0, 0x01, 1,   1, 0, 0,    0x55, 0xF0, ' ', ' ', ' ', ' '}));
  EXPECT_EQ(tags.getMakerNoteValue(MakerNoteId::gamma), 2.2);
  EXPECT_EQ(tags.getMakerNoteValue(MakerNoteId::makerId), 74);
}

/// "II", the first directory at 8, and in it entries of 12 bytes.
std::vector<std::byte> tiffWith(const std::vector<std::vector<std::byte>>& entries, std::uint32_t next = 0) {
  ByteWriter out;
  out.characters("II");
  out.u16(42);
  out.u32(8);
  out.u16(std::uint16_t(entries.size()));
  for (const auto& entry : entries) out.bytes(entry);
  out.u32(next);
  return out.take();
}

std::vector<std::byte> entry(std::uint16_t tag, int type, std::uint32_t count, std::uint32_t value) {
  // The types of the arguments decide the layout: 2 + 2 + 4 + 4 bytes make one entry. Without the
  // cast the field type would take four bytes.
  return bytesOf(tag, std::uint16_t(type), count, value);
}

/// Directories that each have an EXIF directory.
std::vector<std::byte> nestedDirectories(int count) {
  ByteWriter out;
  // The length is given because the text contains zeros, at the first of which it would otherwise
  // end.
  out.characters({"II*\0\x08\0\0\0", 8});
  for (; count > 0; --count) {
    out.u16(1);
    // At this point the count of the directory is already written. Behind it come 12 bytes of
    // entry and 4 of link, so the next directory begins 16 bytes on: the first one at 8 points to
    // 10 + 16 = 26.
    out.bytes(entry(Tag::exifPointer, 4, 1, std::uint32_t(out.size()) + 16));
    out.u32(0);
  }
  return out.take();
}

TEST(SourceTags, TakeWhatIsGoodFromDamagedFiles) {
  // It stands behind the damaged entry, so finding it proves that the reader went on after the
  // damage.
  const std::vector<std::byte> good = entry(Tag::orientation, 3, 1, 6);
  // "value outside" asks for 100 bytes from position 8 in a file of 38. "endless value" asks for
  // 0xFFFFFFFF values of eight bytes, a size that doesn't fit into 32 bits.
  struct {
    const char* damage;
    std::vector<std::byte> file;
    int page;
    TagReadResult result;
    bool orientationFound;
  } const cases[] = {
      {"empty file", {}, 0, TagReadResult::unknownFile, false},
      {"other file", listedBytes({'G', 'I', 'F', '8', '9'}), 0, TagReadResult::unknownFile, false},
      {"only a mark", listedBytes({'I', 'I', 42, 0}), 0, TagReadResult::noTags, false},
      {"raw file", listedBytes({'I', 'I', 26, 0, 0, 0, 0, 0}), 0, TagReadResult::unknownFile, false},
      {"unknown field type", tiffWith({entry(make, 13, 1, 0), good}), 0, TagReadResult::unknownType, true},
      {"value outside", tiffWith({entry(make, 2, 100, 8), good}), 0, TagReadResult::cutOff, true},
      {"endless value", tiffWith({entry(make, 12, 0xFFFFFFFF, 0), good}), 0, TagReadResult::cutOff, true},
      {"EXIF directory outside", tiffWith({entry(Tag::exifPointer, 4, 1, 999), good}), 0,
       TagReadResult::cutOff, true},
      {"directory inside itself", tiffWith({entry(Tag::exifPointer, 4, 1, 8), good}), 0, TagReadResult::done,
       true},
      {"directories without end", nestedDirectories(100'000), 0, TagReadResult::done, false},
      {"chain to itself", tiffWith({good}, 8), 1, TagReadResult::noSuchDirectory, false},
      {"no second page", tiffWith({good}), 1, TagReadResult::noSuchDirectory, false},
      {"JPEG without EXIF", jpegWith({}), 0, TagReadResult::noTags, false},
      {"JPEG segment without length", jpegWith(listedBytes({0xFF, 0xE1, 0, 0})), 0, TagReadResult::cutOff,
       false},
  };
  for (const auto& [damage, bytes, page, result, orientationFound] : cases) {
    CblMemoryStream stream(bytes);
    CblTagDirectory tags;
    EXPECT_EQ(readExifFromStream(tags, stream, page), result) << damage;
    // A missing tag compares as unequal to 6, so one comparison covers absent and wrong values.
    EXPECT_EQ(tags.getTagValueAsInt(Tag::orientation) == 6, orientationFound) << damage;
  }
}

}  // namespace
