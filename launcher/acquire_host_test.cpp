/*
 * Tests the host loop with a loaded module that delivers charts, as an order in the environment
 * describes them. `noteCall` stands between host and module: it notes the selector, passes the
 * call on and lets `spoil` alter the record before the host sees it. The fixture answers the file
 * dialog with a path in its own folder and keeps the error text. The tests compare calls, files
 * and message, or read the file back through libtiff or by position.
 */
#include "launcher/acquire_host.h"

#include <gtest/gtest.h>
#include <tiffio.h>

#include <array>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <memory>
#include <numeric>
#include <set>
#include <string>
#include <vector>

#include "imagefiles/jpeg/jpeg_codec.h"
#include "imagefiles/tags/image_resources.h"
#include "launcher/module_file.h"
#include "launcher/test_pictures/chart.h"
#include "launcher/test_pictures/test_order.h"
#include "platform/byte_reader.h"
#include "platform/files/folders.h"
#include "platform/files/test_files.h"
#include "platform/record_text.h"

namespace {

AcquireEntryPoint testModule() {
  static const AcquireEntryPoint entryPoint =
      loadAcquireModule(getModuleFolder() + "Test Pictures/Test Pictures.8ba");
  return entryPoint;
}

// Global, like `spoil`, because `noteCall` is a plain function that can't carry a fixture.
std::string calls;
/// Changes what the module has put into the record.
std::function<void(AcquireRecord& record)> spoil;

/// Notes the selectors on their way to the module; one that is repeated stands there once.
void noteCall(std::int16_t selector, AcquireRecord* record, void** data, std::int16_t* result) {
  // The selector is the index, so the names must stand in the order of its values: 0 is about, 5
  // is finalize.
  constexpr const char* names[] = {"about ", "start ", "continue ", "finish ", "prepare ", "finalize "};
  if (!calls.ends_with(names[selector])) calls += names[selector];
  testModule()(selector, record, data, result);
  if (spoil) spoil(*record);
}

/// Runs the launcher's side with the module that delivers test charts.
class AcquireHost : public FolderTest {
 protected:
  AcquireHost() { calls.clear(); }
  // `spoil` may hold the `this` of the fixture and mustn't outlive it.
  ~AcquireHost() override { spoil = {}; }

  void run(const std::string& order) {
    setenv("BL_TEST_PICTURES", order.c_str(), 1);
    const auto askForFileName = [this](const std::string& name) -> std::optional<std::string> {
      // The count starts at 1, so 0 for `cancelledPicture_` cancels nothing. It goes on through
      // further runs of the same test.
      if (++askedNames_ == cancelledPicture_) return {};
      return at(name);
    };
    runHostLoop(
        noteCall, {},
        {.askForFileName = askForFileName, .showError = [this](const std::string& text) { error_ = text; }});
  }

  /// The names of all files, each with a blank.
  std::string files() const {
    // The set sorts the names, since a directory is listed in no fixed order.
    std::set<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder_.path()))
      names.insert(entry.path().filename().string() + " ");
    return std::accumulate(names.begin(), names.end(), std::string());
  }

  int askedNames_ = 0, cancelledPicture_ = 0;
  std::string error_;
};

/// A sample as the file has it.
int expectedSample(const TestOrder& order, int x, int y, int plane) {
  const std::uint16_t sample =
      chartSample(order.mode, plane, double(x) / order.width, double(y) / order.height);
  // Samples in the lower half of the range are a 1 in the file.
  if (order.depth() == 1) return sample < 32768;
  const int value = order.depth() == 8 ? sample >> 8 : sample;
  const int most = (1 << order.depth()) - 1;
  const bool isLab = order.mode == ImageMode::lab || order.mode == ImageMode::lab48;
  // Takes half the range off and wraps: with 8 bits 128 becomes 1, and 100 becomes 229.
  if (isLab && plane > 0) return (value - most / 2) & most;
  return order.planes() == 4 ? most - value : value;
}

int sampleOfRow(const std::vector<std::uint8_t>& row, int depth, int index) {
  // The leftmost pixel is the highest bit: index 10 is bit 5 of byte 1. Samples of 16 bits have
  // their low byte first.
  if (depth == 1) return row[index / 8] >> (7 - index % 8) & 1;
  return depth == 8 ? row[index] : row[2 * index] | row[2 * index + 1] << 8;
}

/// The first sample that is wrong; empty when there is none.
std::string findWrongSample(const std::string& path, const TestOrder& order) {
  const std::unique_ptr<TIFF, decltype(&TIFFClose)> tiff(TIFFOpen(path.c_str(), "r"), TIFFClose);
  if (!tiff) return "no file";
  std::vector<std::uint8_t> row(std::size_t(TIFFScanlineSize(tiff.get())));
  for (int y = 0; y < order.height; ++y) {
    if (TIFFReadScanline(tiff.get(), row.data(), std::uint32_t(y)) != 1) return "no row " + std::to_string(y);
    for (int i = 0; i < order.width * order.planes(); ++i) {
      const int x = i / order.planes(), plane = i % order.planes();
      if (sampleOfRow(row, order.depth(), i) != expectedSample(order, x, y, plane))
        return std::to_string(x) + ", " + std::to_string(y) + ", plane " + std::to_string(plane);
    }
  }
  return {};
}

// The width is no multiple of 8: 331 one-bit samples fill 42 bytes and leave 5 bits unused. Each
// run writes the same name, so its file has to replace the one before.
TEST_F(AcquireHost, WritesEveryKindOfPictureFromEveryShapeOfBlock) {
  for (const int mode : {0, 1, 3, 4, 9, 10, 11, 12, 13}) {
    for (int shape = 0; shape <= int(BlockShape::pixels); ++shape) {
      const std::string text =
          "width=331 height=107 mode=" + std::to_string(mode) + " shape=" + std::to_string(shape);
      run(text);
      EXPECT_EQ(findWrongSample(at("VererIrot.tif"), readTestOrder(text)), "") << text;
    }
  }
}

TEST_F(AcquireHost, CallsTheModuleInOrder) {
  struct Case {
    const char* order;
    const char* calls;
    const char* files;
    const char* error;
  };
  // The number after `fail` is the selector that fails, and `with` gives its result. -108 at
  // continue doesn't stop the second picture, as finish succeeds, but neither leaves a file.
  // `lose` ends the run after one picture, because there the file itself failed. The third name is
  // built on the second, hence `VererIrot23`.
  const Case cases[] = {
      {"pictures=1", "prepare start continue finish finalize ", "VererIrot.tif ", ""},
      {"pictures=3", "prepare start continue finish start continue finish start continue finish finalize ",
       "VererIrot.tif VererIrot2.tif VererIrot23.tif ", ""},
      {"fail=4 with=-3", "prepare ", "", "Error while opening the image file"},
      {"fail=1 with=1", "prepare start finalize ", "", ""},
      {"fail=1 with=-30001", "prepare start finalize ", "", "No scanner found (-30001)"},
      {"fail=2 with=-108 pictures=2", "prepare start continue finish start continue finish finalize ", "",
       "Unknown error (-108 = ffffff94)"},
      {"fail=2 with=1 pictures=2", "prepare start continue finish start continue finish finalize ", "", ""},
      {"fail=3 with=-30002 pictures=2", "prepare start continue finish finalize ", "VererIrot.tif ",
       "Problem with the scanner (-30002)"},
      {"fail=5 with=-30000", "prepare start continue finish finalize ", "VererIrot.tif ",
       "Wrong parameters (-30000)"},
      {"lose=1 pictures=2", "prepare start continue finish finalize ", "",
       "Error while reading from the image file"},
  };
  for (const Case& c : cases) {
    calls.clear();
    error_.clear();
    deleteFilesInFolder(folder_.path());
    run(c.order);
    EXPECT_EQ(calls, c.calls) << c.order;
    EXPECT_EQ(files(), c.files) << c.order;
    EXPECT_EQ(error_, c.error) << c.order;
  }
}

// The cancelled picture gets start and finish with no continue between them. The next one still
// counts as number 2, and with no name before it the default one is used.
TEST_F(AcquireHost, PictureWithoutANameIsLeftOut) {
  cancelledPicture_ = 1;
  run("pictures=2");
  EXPECT_EQ(calls, "prepare start finish start continue finish finalize ");
  EXPECT_EQ(files(), "VererIrot2.tif ");
}

// The module fails at continue, so the output is never finished and what stood at the path stays.
TEST_F(AcquireHost, FailureKeepsTheOldFile) {
  put("VererIrot.tif", "old");
  run("fail=2 with=-108");
  EXPECT_EQ(readTextFile(at("VererIrot.tif")), "old");
}

// The other file appears right after a continue, when the output has been set up but not finished.
// `calls` ends with that name only then, as the next selector is put behind it.
TEST_F(AcquireHost, SparesWhatAnotherProgramPutsThereMeanwhile) {
  spoil = [this](AcquireRecord&) {
    if (calls.ends_with("continue ")) put("VererIrot.tif", "another's");
  };
  run("");
  EXPECT_EQ(readTextFile(at("VererIrot.tif")), "another's");
  EXPECT_EQ(error_, "Error while writing to image file");
}

TEST_F(AcquireHost, RefusesWhatNoFileCanHold) {
  const std::function<void(AcquireRecord&)> faults[] = {
      [](AcquireRecord& record) { record.theRect.left = -1; },
      [](AcquireRecord& record) { record.theRect.right = 601; },
      [](AcquireRecord& record) { record.theRect.bottom = 401; },
      [](AcquireRecord& record) { record.theRect.top = 32767; },
      [](AcquireRecord& record) { record.hiPlane = 3; },
      [](AcquireRecord& record) { record.hiPlane = -1; },
      [](AcquireRecord& record) { record.imageSize.h = 0; },
      [](AcquireRecord& record) { record.imageSize.v = -5; },
      [](AcquireRecord& record) { record.planes = 40; },
      [](AcquireRecord& record) { record.depth = 7; },
      // More than 4 GB.
      [](AcquireRecord& record) {
        // 32000 x 32000 pixels of 4 samples with 2 bytes each are 8192000000 bytes, beyond the
        // 32-bit offsets of a TIFF file.
        record.imageSize = {32000, 32000}, record.planes = 4, record.depth = 16;
      },
  };
  for (const auto& fault : faults) {
    spoil = fault;
    run("");
    EXPECT_EQ(error_, "Error while writing to image file") << &fault - faults;
    EXPECT_EQ(files(), "") << &fault - faults;
  }
}

TEST_F(AcquireHost, ProposesTheModulesNameAsAPlainFileName) {
  AcquireRecord record{};
  const auto propose = [&](const std::string& name) {
    cStringToPascal(name, std::span(reinterpret_cast<char*>(record.filename), sizeof record.filename));
    return proposeFileName(record, "sea.tiff", 4);
  };
  EXPECT_EQ(propose("Rahmen 1/2"), "Rahmen 1-2");
  EXPECT_EQ(propose(".."), "sea4.tiff");
  EXPECT_EQ(propose(""), "sea4.tiff");
}

/// Other programs read these files by position.
TEST_F(AcquireHost, FileHasItsFixedLayout) {
  run("width=8 height=1 mode=3");
  const std::vector<std::byte> file = readFile(at("VererIrot.tif")).value();
  // The pixels begin at 230, and 8 of 3 bytes end at 254, where the thumbnail's block follows up
  // to the end of the file.
  constexpr std::uint32_t thumbnail = 230 + 8 * 3;
  const auto thumbnailSize = static_cast<std::uint32_t>(file.size() - thumbnail);

  ByteReader header(file);
  EXPECT_EQ(header.characters(4), std::string_view("II*\0", 4));
  EXPECT_EQ(header.u32(), 8u);
  EXPECT_EQ(header.u16(), 15);
  const std::uint32_t fields[15][4] = {
      {254, 4, 1, 0},   {256, 3, 1, 8},   {257, 3, 1, 1},
      {258, 3, 3, 222}, {259, 3, 1, 1},   {262, 3, 1, 2},
      {273, 4, 1, 230}, {277, 3, 1, 3},   {278, 4, 1, 1},
      {279, 4, 1, 24},  {282, 5, 1, 206}, {283, 5, 1, 214},
      {284, 3, 1, 1},   {296, 3, 1, 2},   {34377, 1, thumbnailSize, thumbnail},
  };
  // Each field takes 12 bytes. A short value is read as 32 bits too, which works because the
  // unused upper half is 0.
  for (const auto& [tag, type, count, value] : fields) {
    EXPECT_EQ(header.u16(), tag);
    EXPECT_EQ(header.u16(), type) << tag;
    EXPECT_EQ(header.u32(), count) << tag;
    EXPECT_EQ(header.u32(), value) << tag;
  }
  // The header of 8 bytes, the count of 2 and the 15 fields end at 190, so this leads to 206,
  // where field 282 points. Two resolutions of 300 follow, each as 300 << 16 over 65536, and at
  // 222 the bits per sample, with a fourth 8 that fills the space up to 230.
  header.skip(16);
  for (const std::uint32_t value : {300u << 16, 65536u, 300u << 16, 65536u, 0x80008u, 0x80008u})
    EXPECT_EQ(header.u32(), value);

  // The block is big-endian inside the little-endian file.
  ByteReader block(file, ByteOrder::big);
  block.skip(thumbnail);
  EXPECT_EQ(block.characters(4), "8BIM");
  // The id shares its 32 bits with an empty name. 12 bytes precede the resource's data, and 28 of
  // a header within it precede the JPEG stream, hence 12 and 40 less than the whole.
  for (const std::uint32_t value :
       {1033u << 16, thumbnailSize - 12, 1u, 8u, 1u, 24u, 24u, thumbnailSize - 40, 24u << 16 | 1})
    EXPECT_EQ(block.u32(), value);
}

/// The thumbnail that viewers find in the file.
Bitmap readThumbnail(const std::string& path) {
  const std::unique_ptr<TIFF, decltype(&TIFFClose)> tiff(TIFFOpen(path.c_str(), "r"), TIFFClose);
  std::uint32_t size = 0;
  const std::byte* block = nullptr;
  if (!tiff || TIFFGetField(tiff.get(), TIFFTAG_PHOTOSHOP, &size, &block) != 1) return {};
  const auto resource = findImageResource({block, size}, ImageResourceId::thumbnailWithRedAndBlueSwapped);
  if (!resource) return {};
  return readJpegBitmap(std::span(resource->data).subspan(28));
}

TEST_F(AcquireHost, ThumbnailShowsThePicture) {
  struct Case {
    const char* order;
    int width, height;
    std::array<int, 3> redBar;  ///< with blue first
  };
  // Sizes are divided by a whole number and rounded down, but not below 1: 3000 x 2000 by 14 gives
  // 214 x 142, and 30000 x 1 by 3 gives 10000 x 1.
  const Case cases[] = {
      {"width=3000 height=2000 mode=3", 214, 142, {0, 0, 255}},
      {"width=300 height=200 mode=4", 150, 100, {0, 0, 255}},
      {"width=300 height=200 mode=11", 150, 100, {0, 0, 0}},
      {"width=300 height=200 mode=13", 100, 66, {255, 255, 255}},
      {"width=300 height=200 mode=10", 150, 100, {73, 73, 73}},
      {"width=300 height=200 mode=0", 300, 200, {0, 0, 0}},
      {"width=600 height=20000 mode=0", 150, 5000, {0, 0, 0}},
      {"width=30000 height=1 mode=13", 10000, 1, {255, 255, 255}},
  };
  for (const Case& c : cases) {
    run(c.order);
    const Bitmap thumbnail = readThumbnail(at("VererIrot.tif"));
    EXPECT_EQ(thumbnail.width(), c.width) << c.order;
    ASSERT_EQ(thumbnail.height(), c.height) << c.order;
    // The bar is met at 11/16 of the width: pixel 147 of 214, which is byte 441.
    const auto pixel = thumbnail.row(0).subspan(std::size_t(c.width * 11 / 16 * 3), 3);
    for (std::size_t i = 0; i < 3; ++i) EXPECT_NEAR(pixel[i], c.redBar[i], 3) << c.order;
  }
}

}  // namespace
