/*
 * Exercises the reading of camera files from opening to developed colours, on small pictures that
 * the tests make themselves or build byte by byte. `open` goes through the same opener as the
 * program, with the cache in the test's own folder. `decode` photographs a scene function, reads
 * the rows and keeps the camera's record, and `develop` then applies the matrix that belongs to
 * that record, so it has to follow a decode of the same camera. Colours are judged as distances in
 * Lab, while cancelled, cut off and altered files are judged by result codes, damage flags and
 * what is left in the cache folder.
 */
#include "cameraraw/camera_raw_reader.h"

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <future>
#include <numbers>

#include "cameraraw/quick_development.h"
#include "cameraraw/raw_decoder.h"
#include "cameraraw/test_dng.h"
#include "colormanagement/lab/lab_tables.h"
#include "imagefiles/tags/tag_numbers.h"
#include "imagefiles/test_pictures.h"
#include "imaging/image.h"
#include "platform/files/folders.h"
#include "platform/files/test_files.h"
#include "platform/string_table.h"

namespace {

using Samples = Image<std::uint16_t>;

Vector3 grey(double level) {
  return {level, level, level};
}

// Scales 65535 to 1, the scale on which the scenes and `TestCamera::see` give their levels.
Vector3 pixelOf(const Samples& samples, int x, int y) {
  const auto at = [&](int channel) { return samples.view().plane(y, channel)[std::size_t(x)] / 65535.0; };
  return {at(0), at(1), at(2)};
}

// Takes linear sRGB. Dividing by the XYZ of `grey(1)` puts white at 1, 1, 1, so three equal
// channels come out without chroma at any level.
Vector3 labOf(const Vector3& linear) {
  const Matrix3 toXyz = *computeWorkingMatrix(sRgbSpace());
  const Vector3 xyz = multiplyMatrix3Vector(toXyz, linear), white = multiplyMatrix3Vector(toXyz, grey(1));
  return labFromXyz({xyz[0] / white[0], xyz[1] / white[1], xyz[2] / white[2]});
}

double chromaOf(const Vector3& linear) {
  return std::hypot(labOf(linear)[1], labOf(linear)[2]);
}

/// 6 x 4 patches of 16 pixels.
Vector3 chart(int x, int y) {
  // Counts patches row by row and uses the number as mixed digits of 4, 3 and 2 steps, so all 24
  // colours differ. Pixel 56, 8 lies in patch 3 and gets 0.51, 0.08, 0.05, a strong red that other
  // tests pick for that reason.
  const int patch = y / 16 * 6 + x / 16;
  return {0.06 + patch % 4 * 0.15, 0.08 + patch / 4 % 3 * 0.2, 0.05 + patch / 12 * 0.4};
}

// `record_` belongs to the latest `decode`; a second decode replaces what `asShot` and `develop`
// work with.
class CameraRawReaderTest : public FolderTest {
 protected:
  // Gives null when the opener refuses the file, which some tests expect. The info is read at
  // once, and `release` hands the ownership over to the pointer of the derived type.
  std::unique_ptr<CblCameraRawReader> open(const std::string& path, int megabytes = 1000) {
    auto reader = cameraRawOpener({at(""), megabytes})(path);
    if (reader) reader->readInfo();
    return std::unique_ptr<CblCameraRawReader>(static_cast<CblCameraRawReader*>(reader.release()));
  }

  // Numbers the files, so no shot overwrites an earlier one. The record is copied after the rows
  // are read, because reading them converts the file and only then is the white level known.
  Samples decode(const TestCamera& camera, const std::function<Vector3(int, int)>& scene) {
    const auto reader = open(camera.photograph(at(std::to_string(++shots_) + ".dng"), scene));
    Samples samples(camera.height, camera.width, 3);
    EXPECT_EQ(reader->readRows(0, 0, samples.view()), ReaderResult::done);
    record_ = reader->cameraRecord();
    return samples;
  }

  // Takes the samples by value and changes that copy in place, so one decode can be developed
  // several times with different settings.
  Samples develop(Samples samples, const RawDevelopmentSettings& settings) const {
    applyCameraMatrixRows16(CblCameraModel(record_, settings).getDevelopmentMatrix(sRgbSpace()),
                            samples.view(), samples.view());
    return samples;
  }
  RawDevelopmentSettings asShot(double exposure = 0) const {
    RawDevelopmentSettings settings = CblCameraModel(record_).settings();
    settings.exposure = exposure;
    return settings;
  }

  // Lists whatever lies in the folder, unfinished files included, so an empty list proves that
  // nothing was left behind. The order is unspecified; `at(0)` is meaningful only while there is
  // one file.
  std::vector<std::filesystem::path> cacheFiles() const {
    return {std::filesystem::directory_iterator(getCacheFolder(at(""))), {}};
  }

  RawCameraRecord record_;
  Progress progress_;
  int shots_ = 0;
};

// The limits apply after weighting: a single patch may be off by 1 / 1.5, about 0.67 in plain Lab
// distance, and the mean of all by 0.33.
TEST_F(CameraRawReaderTest, AChartKeepsItsColoursInAnyLight) {
  constexpr double nearGreyWeight = 1.5;  // the most that CIEDE2000 makes of a plain distance
  for (const Vector3& light : {TestCamera::daylight, TestCamera::lamplight}) {
    const TestCamera camera{.neutral = light};
    const Samples stored = decode(camera, chart);
    const Samples developed = develop(stored, asShot()), darker = develop(stored, asShot(-1));
    double distances = 0;
    for (int patch = 0; patch < 24; ++patch) {
      // The middle of the patch, 8 pixels from its borders, where interpolation doesn't mix in the
      // neighbours. Patch 7 is read at 24, 24.
      const int x = patch % 6 * 16 + 8, y = patch / 6 * 16 + 8;
      for (std::size_t i = 0; i < 3; ++i) {
        // The stored rows must still be what the sensor saw, without balance or matrix; those come
        // in `develop`.
        EXPECT_NEAR(pixelOf(stored, x, y)[i], camera.see(chart(x, y))[i], 0.0005);
        // One stop less exposure has to halve each channel exactly, which holds only while
        // development stays linear and nothing is clipped.
        EXPECT_NEAR(pixelOf(developed, x, y)[i] / pixelOf(darker, x, y)[i], 2, 0.01);
      }
      const Vector3 got = labOf(pixelOf(developed, x, y)), wanted = labOf(chart(x, y));
      const double distance = std::hypot(got[0] - wanted[0], got[1] - wanted[1], got[2] - wanted[2]);
      EXPECT_LT(distance * nearGreyWeight, 1);
      distances += distance;
    }
    EXPECT_LT(distances * nearGreyWeight / 24, 0.5);
  }
}

// Without a matrix the result is just the sensor's colour divided by the light, and one colour
// gives its level in all three planes. Only the four colour sensor has a valid profile here and
// gets back to the scene's own colour.
TEST_F(CameraRawReaderTest, OtherSensorsGiveThreePlanesToo) {
  using enum TestCamera::Kind;
  constexpr int x = 56, y = 8;
  const Vector3 color = chart(x, y), seen = TestCamera().see(color), light = TestCamera::daylight;
  const std::pair<TestCamera::Kind, Vector3> cases[] = {
      {withoutMatrix, {seen[0] / light[0], seen[1], seen[2] / light[2]}},
      {oneColor, grey(seen[1])},
      {fourColors, color}};
  for (const auto& [kind, wanted] : cases) {
    const Samples stored = decode({.kind = kind}, chart);
    EXPECT_EQ(record_.hasValidCameraProfile, kind == fourColors);
    const Vector3 got = pixelOf(develop(stored, asShot()), x, y);
    for (std::size_t i = 0; i < 3; ++i) EXPECT_NEAR(got[i], wanted[i], 0.005) << int(kind);
  }
}

// Dots and slashes of the maker and both kinds of slash in the model are dropped, so "../.." adds
// nothing to the name. With the maker Kodak the second model is left out, although it is still
// set.
TEST(CameraProfile, ItsNameCannotLeadOutOfTheColourFolder) {
  RawCameraRecord camera;
  camera.make = "../..", camera.model = "/Ei\\ns", camera.secondModel = " II";
  EXPECT_EQ(cameraProfileFileName(camera), "Eins II.icc");
  camera.make = "Kodak";
  EXPECT_EQ(cameraProfileFileName(camera), "KodakEins.icc");
}

TEST_F(CameraRawReaderTest, FineGreyRingsStayGrey) {
  constexpr int side = 128, border = 8;
  // A quarter cycle for each pixel in the corners.
  const auto rings = [](int x, int y) {
    const double radius = std::hypot(x - side / 2, y - side / 2), largest = side / std::numbers::sqrt2;
    return grey(0.3 + 0.2 * std::cos(std::numbers::pi * 0.25 * radius * radius / largest));
  };
  const Samples stored = decode({.width = side, .height = side}, rings);
  double squares = 0;
  // A border of 8 pixels is left out, since interpolation has fewer neighbours there. That leaves
  // 112 x 112 pixels.
  for (int y = border; y < side - border; ++y) {
    for (int x = border; x < side - border; ++x) {
      for (std::size_t i = 0; i < 3; ++i)
        squares += std::pow(pixelOf(stored, x, y)[i] - TestCamera().see(rings(x, y))[i], 2);
    }
  }
  // Signal to noise for a full scale of 1: 45 dB allows a root mean square error of about 0.0056.
  EXPECT_GT(-10 * std::log10(squares / 3 / std::pow(side - 2 * border, 2)), 45);
}

// The grey wedge climbs six stops, from 1/8 at the left to nearly 8 at the right, and passes 1 in
// the middle. Where some channels have clipped and others haven't, a plain balance would tint the
// grey.
TEST_F(CameraRawReaderTest, HighlightsStayGreyWhereverTheSensorClips) {
  for (const double clipsAt : {1.0, 0.85}) {
    const Samples stored = decode({.width = 512, .height = 32, .clipsAt = clipsAt},
                                  [](int x, int) { return grey(std::exp2(x * 6 / 512.0 - 3)); });
    EXPECT_NEAR(record_.whiteLevel, clipsAt, 0.001);
    // Two stops less bring clipped areas down from white, where a tint would otherwise be hidden
    // by the limit of the output.
    for (const double exposure : {0, -2}) {
      const Samples developed = develop(stored, asShot(exposure));
      for (int x = 4; x < 508; ++x) ASSERT_LT(chromaOf(pixelOf(developed, x, 16)), 2) << x;
    }
  }
}

// The right half, at level 4, is overexposed and says nothing about the light, so the estimate has
// to come from the left half, where the checked pixel 20, 20 lies as well.
TEST_F(CameraRawReaderTest, TheBalanceIsMeasuredWhereTheFileHasNone) {
  const Samples stored = decode({.neutral = TestCamera::lamplight, .tellsNeutral = false},
                                [](int x, int) { return grey(x < 48 ? 0.3 : 4); });
  const RawDevelopmentSettings first = firstDevelopment(record_, stored.view());
  EXPECT_EQ(first.balance, BalanceKind::measured);
  EXPECT_LT(chromaOf(pixelOf(develop(stored, first), 20, 20)), 1);
}

// Width and height stay 96 x 64 for all eight orientations: the reader reports the turn and leaves
// the size as stored. The DNGs are named .tif on purpose, so they must be recognised by content.
TEST_F(CameraRawReaderTest, IdentifiesWithoutDecodingAndLeavesScansAlone) {
  for (int orientation = 1; orientation <= 8; ++orientation) {
    const auto reader = open(TestCamera{.orientation = orientation}.photograph(at("a.tif"), chart));
    ASSERT_TRUE(reader);
    EXPECT_EQ(std::pair(reader->info().width, reader->info().height), std::pair(96, 64));
    EXPECT_EQ(reader->cameraRecord().orientation, orientation);
    EXPECT_EQ(reader->readTagValue(Tag::orientation, 0)->wholeAt(), orientation);
  }
  // These have a camera maker's name but hold a finished picture, so the opener has to leave them
  // to the ordinary TIFF reader.
  for (const auto& [maker, model] : {std::pair("NIKON", "Eins"), std::pair("FUJIFILM", "X-T4")}) {
    const TestCamera scanner{.kind = TestCamera::Kind::scan, .maker = maker, .model = model};
    EXPECT_FALSE(open(scanner.photograph(at("scan.tif"), chart))) << maker;
  }
  EXPECT_FALSE(open(put("text.nef", "no picture")));
  // Nothing above read any rows, so the cache must still be empty.
  EXPECT_TRUE(cacheFiles().empty());
}

// The first bitmap is drawn by a decode in memory, which `needsRawConversion` proves by still
// being true afterwards; the second comes from the converted file. Pixel 14, 2 stands for 56, 8 of
// the picture, the strong red patch.
TEST_F(CameraRawReaderTest, ThumbnailsLookAlikeWithAndWithoutTheCache) {
  const auto reader = open(TestCamera().photograph(at("a.dng"), chart));
  Bitmap direct(24, 16, 24), cached = direct;
  EXPECT_FALSE(reader->drawThumbnail(direct, ThumbnailSource::embeddedOnly));
  ASSERT_TRUE(reader->drawThumbnail(direct));
  EXPECT_TRUE(reader->needsRawConversion());
  ASSERT_EQ(reader->convert(progress_), ReaderResult::done);
  ASSERT_TRUE(reader->drawThumbnail(cached));
  EXPECT_GT(direct.color(14, 2).red, direct.color(14, 2).green + 60);
  for (int channel = 0; channel < 3; ++channel)
    EXPECT_NEAR(direct.pixel(14, 2)[channel], cached.pixel(14, 2)[channel], 4);
}

// The name has 255 characters, the most that common file systems allow, so a cache name made by
// appending to it wouldn't fit.
TEST_F(CameraRawReaderTest, SeveralReadersConvertAFileOnceUnlessItsCacheIsDamaged) {
  const std::string longestName = std::string(251, 'a') + ".dng";
  const std::string path = TestCamera{.width = 600, .height = 400}.photograph(at(longestName), chart);
  std::atomic<int> conversions = 0;
  // Notes whether this call did the work itself, by the text its progress shows. The flag and the
  // progress are local to the call, so the two threads share only the atomic counter.
  const auto convert = [&] {
    bool hasConverted = false;
    Progress progress(
        [&](const ProgressState& state) { hasConverted |= state.text == stringText(Text::converting); });
    EXPECT_EQ(open(path)->convert(progress), ReaderResult::done);
    conversions += hasConverted;
  };
  auto other = std::async(std::launch::async, convert);
  convert();
  other.get();
  convert();
  EXPECT_EQ(conversions, 1);

  // The whole file has 40 + 600 x 400 x 6 = 1,440,040 bytes. Cut to 5000 it fails the check of its
  // size, and the next reader must convert again instead of using it.
  std::filesystem::resize_file(cacheFiles().at(0), 5000);
  convert();
  EXPECT_EQ(conversions, 2);
}

// Both pictures agree in path, length and time, so a cache that went by these alone would return
// the first one again and the ratio would be 1 instead of 0.2.
TEST_F(CameraRawReaderTest, AnotherPictureOfTheSameSizeTimeAndNameIsDecodedItself) {
  const auto firstSample = [&](double level) {
    const std::string path = TestCamera().photograph(at("a.dng"), [=](int, int) { return grey(level); });
    std::filesystem::last_write_time(path, std::filesystem::file_time_type());
    const auto reader = open(path);
    Samples samples(1, 96, 3);
    EXPECT_EQ(reader->readRows(0, 0, samples.view()), ReaderResult::done);
    return pixelOf(samples, 8, 0)[1];
  };
  const double light = firstSample(0.5), dark = firstSample(0.1);
  EXPECT_NEAR(dark / light, 0.2, 0.01);
}

TEST_F(CameraRawReaderTest, AFailedConversionLeavesNoFile) {
  const std::string path = TestCamera().photograph(at("a.dng"), chart);
  // The callback refers to the object being constructed. That works because it runs only when
  // progress is reported, after construction.
  Progress cancelling([&](const ProgressState& state) {
    if (state.fraction > 0.2) cancelling.cancel();
  });
  EXPECT_EQ(open(path)->convert(cancelling), ReaderResult::cancelled);
  EXPECT_EQ(open(path, 0)->convert(progress_), ReaderResult::diskFull);
  {
    const FullDisk disk(9000);
    EXPECT_EQ(open(path)->convert(progress_), ReaderResult::diskFull);
  }
  // The samples begin so late that the file ends before them.
  std::string bytes = *readTextFile(path);
  // The samples follow the 8 byte header, then come 2 bytes with the number of entries. Eight
  // entries of 12 bytes are skipped, and the value is 8 bytes into the ninth.
  const std::size_t entries = 8 + 96 * 64 * 2 + 2, stripOffset = entries + 8 * 12 + 8;
  // The second byte counts in steps of 256, so the offset grows from 8 to 8200, and 12,288 bytes
  // of samples no longer fit behind it.
  bytes[stripOffset + 1] = 0x20;
  EXPECT_EQ(open(put("short.dng", bytes))->convert(progress_), ReaderResult::badData);
  EXPECT_TRUE(cacheFiles().empty());
}

TEST_F(CameraRawReaderTest, DamageIsNotedAndOutlastsTheConversion) {
  // A camera whose files are known by their length, and whose samples have 12 bits.
  std::string bytes(2'868'726, '\1');
  // The order matters: the sound file is written before `replace` changes `bytes` itself.
  const std::string sound = put("sound.raw", bytes),
                    damaged = put("damaged.raw", bytes.replace(1'000'000, 4096, 4096, '\xFF'));
  // The damaged file is opened twice. The second time it is already converted, so the flag has to
  // come from the header of the cached file.
  for (const std::string& path : {sound, damaged, damaged}) {
    const auto reader = open(path);
    ASSERT_EQ(reader->convert(progress_), ReaderResult::done);
    EXPECT_EQ(reader->cameraRecord().isDamaged, path == damaged);
  }
}

/// Of a kind whose samples are unpacked without a look at where the file ends.
std::string fileWithPackedSamples() {
  constexpr std::uint32_t width = 160, height = 64, textStart = 500, sampleStart = 1000, packing = 32767;
  // The lengths are given because the text contains zeros, at which a plain conversion from a
  // literal would stop.
  constexpr std::string_view make("SONY\0\0\0\0\0", 9), model("DSLR-A700\0", 10);
  enum Type { text = 2, whole = 4 };
  struct Tag {
    int number;
    Type type;
    std::uint32_t count, value;
  };
  const Tag tags[] = {{254, whole, 1, 0},
                      {256, whole, 1, width},
                      {257, whole, 1, height},
                      {258, whole, 1, 8},
                      {259, whole, 1, packing},
                      {262, whole, 1, 32803},
                      {271, text, make.size(), textStart},
                      {272, text, model.size(), textStart + std::uint32_t(make.size())},
                      {273, whole, 1, sampleStart},
                      {277, whole, 1, 1},
                      {278, whole, 1, height},
                      {279, whole, 1, width * height}};
  ByteWriter file;
  file.u16(0x4949), file.u16(42), file.u32(8), file.u16(std::size(tags));
  for (const Tag& tag : tags)
    file.u16(std::uint16_t(tag.number)), file.u16(tag.type), file.u32(tag.count), file.u32(tag.value);
  std::string bytes(reinterpret_cast<const char*>(file.written().data()), file.written().size());
  // The directory ends at byte 154 and zeros fill the rest. The four behind the last entry also
  // say that no further directory follows.
  bytes.resize(textStart);
  bytes.append(make).append(model).resize(sampleStart);
  // Sixteen samples between two levels.
  for (std::uint32_t block = 0; block < width * height / 16; ++block)
    bytes.append("\x65\x20\x03\x04", 4).append(12, '\0');
  return bytes;
}

// The whole file has 1000 + 160 x 64 = 11,240 bytes and the cut one 6744, so the tags survive and
// only samples are missing. It still converts, but has to be marked.
TEST_F(CameraRawReaderTest, AFileThatIsCutOffWithinItsSamplesIsDamaged) {
  const std::string whole = fileWithPackedSamples();
  for (const bool isCut : {false, true}) {
    const auto reader = open(put("a.arw", whole.substr(0, whole.size() * (isCut ? 6 : 10) / 10)));
    ASSERT_TRUE(reader);
    ASSERT_EQ(reader->convert(progress_), ReaderResult::done);
    EXPECT_EQ(reader->cameraRecord().isDamaged, isCut);
  }
}

TEST_F(CameraRawReaderTest, ADngWhoseEndIsZerosIsDamaged) {
  using namespace std::string_literals;
  constexpr std::size_t width = 96, height = 64, first = 8, behind = first + width * height * 2;
  const std::string plain = *readTextFile(TestCamera().photograph(at("plain.dng"), chart));
  // All differences are 0, and so are their codes of one bit.
  const std::string header = "\xFF\xD8\xFF\xC4\0\x14\0\1"s + std::string(16, '\0') +
                             "\xFF\xC3\0\x0B\x10\0\x40\0\x60\1\1\x11\0\xFF\xDA\0\x08\1\1\0\1\0\0"s;
  // One bit for each of the 96 x 64 pixels makes 768 bytes. The end marker is kept apart so that
  // one case can omit it.
  const std::string samples(width * height / 8, '\0'), end = "\xFF\xD9";
  const auto withStrip = [&](const std::string& jpeg) {
    // The value of the fifth entry, again 8 bytes into its 12.
    constexpr std::size_t compression = behind + 2 + 4 * 12 + 8;
    std::string bytes = plain;
    // Zeros fill the strip up to its old length, so the directory behind it stays where the header
    // points.
    bytes.replace(first, behind - first, jpeg + std::string(behind - first - jpeg.size(), '\0'));
    bytes[compression] = 7;
    return bytes;
  };
  const std::pair<std::string, bool> cases[] = {
      {plain, false},
      {std::string(plain).replace(behind - 8000, 8000, 8000, '\0'), true},
      {withStrip(header + samples + end), false},
      {withStrip(header + samples), true},
      {withStrip(""), true}};
  for (const auto& [bytes, isDamaged] : cases) {
    const auto reader = open(put("a.dng", bytes));
    ASSERT_EQ(reader->convert(progress_), ReaderResult::done);
    EXPECT_EQ(reader->cameraRecord().isDamaged, isDamaged);
  }
}

// The same number means something else in the main directory than among the GPS tags. The first
// half writes 6 over the first entry's number and expects no altitude; the second lets exiftool,
// which must be installed, add a real one.
TEST_F(CameraRawReaderTest, OnlyTheGpsDirectoryTellsAPlace) {
  constexpr std::uint16_t altitude = 6;
  const std::string path = TestCamera{.width = 4, .height = 4}.photograph(at("a.dng"), chart);
  std::string withBorder = *readTextFile(path);
  withBorder[8 + 4 * 4 * 2 + 2] = altitude;  // the first tag of the main directory
  EXPECT_FALSE(RawMetadata(put("b.rw2", withBorder)).tagsOfDevelopedPicture({}).hasTag(altitude));
  runProgram("exiftool -q -m -overwrite_original -GPSAltitude=12 " + path);
  EXPECT_TRUE(RawMetadata(path).tagsOfDevelopedPicture({}).hasTag(altitude));
}

TEST_F(CameraRawReaderTest, TagsAreFoundWhereEachFormatKeepsThem) {
  using namespace std::string_literals;
  constexpr std::uint16_t makeTag = 271;
  const std::string tiff = *readTextFile(TestCamera{.width = 4, .height = 4}.photograph(at("a.dng"), chart));
  // High byte first, and used twice: a JPEG segment counts its 2 length bytes and the 6 of "Exif",
  // a CR3 box its 4 byte length and 4 byte name. Both add 8 to the TIFF.
  const std::string length{char((tiff.size() + 8) >> 8), char(tiff.size() + 8)};
  const std::string jpeg = "\xFF\xD8\xFF\xE1" + length + "Exif\0\0"s + tiff +
                           "\xFF\xC0\0\x0B\x08\0\x01\0\x01\x01\x01\x11\0\xFF\xDA\0\x08\x01\x01\0\0\x3F\0"s;
  put("b.THM", jpeg);
  const RawCameraRecord camera;
  // The .crw has no tags of its own and relies on b.THM beside it. In the .raf, 0x58 is 88, the
  // place right behind the offset itself. The last box of the .cr3 holds three bytes that are no
  // TIFF, and mustn't spoil the tags found before.
  for (const std::string& path :
       {at("a.dng"), put("b.crw"), put("c.raf", std::string(84, ' ') + "\0\0\0\x58"s + jpeg),
        put("d.mrw", "\0MRM\0\0\1\0\0PRD\0\0\0\2..\0TTW\0\0\0\0"s + tiff),
        put("e.cr3", "\0\0\0\x10"s + "ftypcrx \0\0\0\1\0\0"s + length + "CMT1"s + tiff + "\0\0\0\x0B"s +
                         "CMT2???"s)}) {
    const CblTagDirectory tags = RawMetadata(path).tagsOfDevelopedPicture(camera);
    ASSERT_TRUE(tags.hasTag(makeTag)) << path;
    EXPECT_EQ(tags.findTag(makeTag)->text(), "Testwerk");
    // This tag describes the camera's samples and would be wrong for the developed picture.
    EXPECT_FALSE(tags.hasTag(Tag::photometric));
  }
  EXPECT_FALSE(RawMetadata(put("alone.crw")).openTags());
}

TEST_F(CameraRawReaderTest, CraftedTagsNeverCrash) {
  const std::string sound =
      *readTextFile(TestCamera{.width = 32, .height = 32}.photograph(at("a.dng"), chart));
  // Starts right behind the samples and changes one byte in each file. Steps of 10 against entries
  // of 12 bytes reach number, type, count and value in turn. A refusal is fine, but whatever
  // converts must also give a thumbnail.
  for (std::size_t place = 8 + 32 * 32 * 2; place < sound.size(); place += 10) {
    std::string bytes = sound;
    bytes[place] = place % 4 == 0 ? '\0' : '\x7F';
    const auto reader = open(put(std::to_string(place) + ".dng", bytes));
    if (!reader || reader->convert(progress_) != ReaderResult::done) continue;
    Bitmap thumbnail(8, 8, 24);
    EXPECT_TRUE(reader->drawThumbnail(thumbnail)) << place;
  }
}

}  // namespace
