#include "imagefiles/output/image_writer.h"

#include <filesystem>

#include "imagefiles/output/output_settings.h"
#include "imagefiles/output/save_rules.h"
#include "imagefiles/output/test_output.h"
#include "platform/files/test_files.h"
#include "platform/record_text.h"
#include "platform/string_table.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using enum EblSaveType;

class EveryWriter : public FolderTest, public testing::WithParamInterface<EblSaveType> {
 protected:
  const RowFormat format{300, 1100, GetParam() == dcs ? PixelColor::cmyk : PixelColor::rgb};
  const WriterOptions options{.jpeg2000 = {.lossless = 1}, .dcs = {.multiFile = 1}};
  const std::string path = put("picture" + extensionOfSaveType(GetParam()), "old");
  Progress progress;

  Outcome write(Rows rows, const OutputMetadata& metadata = {}) {
    return runImageWriter(GetParam(), *rows, metadata, options, path, progress);
  }

  void TearDown() override {
    EXPECT_TRUE(readTextFile(path) == "old");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(at("")), {}), 1);
  }
};

TEST_P(EveryWriter, TellsOfAFullDisk) {
  const TemporaryFile whole("whole");
  ASSERT_TRUE(createFolderTree(whole.path()));
  ASSERT_TRUE(writeTestPicture(GetParam(), format, joinPath(whole.path(), getFileNamePart(path)), {}, options)
                  .isDone());
  std::uintmax_t largest = 0;
  for (const auto& file : std::filesystem::directory_iterator(whole.path()))
    largest = std::max(largest, file.file_size());
  for (const std::uintmax_t room : {std::uintmax_t(10), largest / 2, largest - 1}) {
    const FullDisk disk(room);
    EXPECT_THAT(write(testRows(format)).reason, HasSubstr(stringText(Text::diskFull))) << room;
  }
}

TEST_P(EveryWriter, EndsWithItsSource) {
  const auto failLate = [&](auto band, int firstRow) {
    if (firstRow + band.rows == format.height) throw WorkFailed("cut off");
  };
  EXPECT_EQ(write(changeRows(testRows(format), failLate)).reason, "cut off");
}

TEST_P(EveryWriter, CanBeCancelledInItsLastBand) {
  const auto cancelLate = [&](auto band, int firstRow) {
    if (firstRow + band.rows == format.height) progress.cancel();
  };
  EXPECT_TRUE(write(changeRows(testRows(format), cancelLate)).isCancelled());
}

TEST_P(EveryWriter, SparesAFileThatAppearsMeanwhile) {
  std::filesystem::remove(path);
  const auto putFile = [&](auto, int firstRow) {
    if (firstRow == 0) put(getFileNamePart(path), "old");
  };
  EXPECT_THAT(write(changeRows(testRows(format), putFile)).reason, HasSubstr("nicht ersetzt"));
}

TEST_P(EveryWriter, SparesTheSource) {
  OutputMetadata metadata;
  metadata.sourcePaths = {at("./" + getFileNamePart(path))};
  EXPECT_THAT(write(testRows(format), metadata).reason, HasSubstr(path));
}

INSTANTIATE_TEST_SUITE_P(Types, EveryWriter,
                         testing::Values(tiff, dcs, epsf, jpeg, jpeg2000, pdf, raw, rawWithHeader));

using RawWriter = FolderTest;

TEST_F(RawWriter, WritesPlanesOrPixelsBehindAHeader) {
  constexpr int width = 5, height = 4, headerBytes = 96, rowBytes = 16, reducedRowBytes = 8;
  for (const PixelColor color : {PixelColor::rgb, PixelColor::grey}) {
    const RowFormat format{width, height, color};
    const int last = format.channels() - 1;
    const auto sample = [&](int x, int y) { return std::byte(testSample(format, x, y, last)); };
    ASSERT_TRUE(writeTestPicture(raw, format, at("plain")).isDone());
    const auto planes = readFile(at("plain")).value();
    EXPECT_EQ(planes.size(), std::size_t(width * height * format.channels()));
    EXPECT_EQ(planes[std::size_t(width * format.channels() + last * width + 3)], sample(3, 1));

    WriterOptions options{.raw = {.area = {0, 0, 4, 2.5},
                                  .scaleY = 150,
                                  .screenRuling = 133,
                                  .resolution = 300,
                                  .qualityFactor = 1.5,
                                  .developmentValues = {0.25, 7.9, 0, 0, 1}}};
    ASSERT_TRUE(writeTestPicture(rawWithHeader, format, at("alone"), {}, options).isDone());
    EXPECT_EQ(readFile(at("alone"))->size(), std::size_t(headerBytes + height * rowBytes));
    options.raw.reducedThreshold = 10, options.raw.reducedBudget = 4;
    ASSERT_TRUE(writeTestPicture(rawWithHeader, format, at("headed"), {}, options).isDone());
    const auto file = readFile(at("headed")).value();
    ASSERT_EQ(file.size(), std::size_t(headerBytes + height * rowBytes + 2 * reducedRowBytes));
    ByteReader header(file);
    const auto in = [&](std::size_t position) -> ByteReader& { return header.seek(position), header; };
    EXPECT_EQ(in(0).i32(), headerBytes);
    for (const auto& [position, value] :
         {std::pair{4, width}, {6, height}, {12, 2}, {14, 2}, {56, 133}, {58, 300}})
      EXPECT_EQ(in(std::size_t(position)).i16(), value) << position;
    for (const auto& [position, value] : {std::pair{8, rowBytes}, {60, 0}, {72, 2500}, {76, 8}, {88, 10'000}})
      EXPECT_EQ(in(std::size_t(position)).i32(), value) << position;
    EXPECT_EQ(in(40).f64(), 2.5);
    EXPECT_EQ(in(52).f32(), 150);
    EXPECT_EQ(in(64).f64(), 1.5);
    EXPECT_EQ(file[headerBytes + rowBytes + 3 * 3], sample(3, 1)) << "The last colour comes first.";
    EXPECT_EQ(file[headerBytes + rowBytes - 1], std::byte(0));
    EXPECT_EQ(file[headerBytes + height * rowBytes + reducedRowBytes + 3], sample(2, 2));
  }
}

TEST(SaveRules, OfferWhatCanHoldTheFrames) {
  FrameList frames(2);
  for (FrameSettings& frame : frames) {
    frame.bitDepth = 8;
    frame.colorMode = FrameColorMode::color;
  }
  frames.back().bitDepth = 16;
  bool isBatch = false;
  OutputColor output = OutputColor::rgb;
  const auto allowed = [&](bool isRgb) { return allowedSaveTypes(frames, isBatch, output, isRgb); };
  EXPECT_THAT(allowed(true), ElementsAre(tiff, jpeg, pdf, jpeg2000, epsf));
  EXPECT_THAT(allowed(false), ElementsAre(tiff, jpeg, dcs, epsf));
  isBatch = true;
  EXPECT_THAT(allowed(true), ElementsAre(tiff, jpeg, jpeg2000));
  EXPECT_THAT(allowed(false), ElementsAre(tiff));
  frames.back().bitDepth = 1;
  EXPECT_THAT(allowed(true), ElementsAre(tiff));
  frames.pop_back();
  output = OutputColor::lab;
  EXPECT_THAT(allowed(false), ElementsAre(tiff, epsf));
  frames.front().keepInfrared = 1;
  EXPECT_THAT(allowed(false), ElementsAre(tiff));
}

TEST(OutputNames, StayInTheFolderAndNeverRepeat) {
  OutputNames names("/out/%nWScan%Ix03-0-01.tif", jpeg,
                    NamingSettings{.resetBeforeBatch = false, .startIndex = 7});
  const std::pair<const char*, const char*> cases[] = {
      {"", "/out/Scan008.jpg"},      {"../../Ha\nfen.tif", "/out/Hafen.jpg"},
      {"Hafen", "/out/Hafen_1.jpg"}, {"Mai 20.06", "/out/Mai 20.06.jpg"},
      {"..", "/out/Scan012.jpg"},    {"Mole  ", "/out/Mole.jpg"}};
  for (const auto& [name, path] : cases) {
    FrameSettings frame;
    frame.hasName = 1;
    textToField(name, frame.name);
    EXPECT_EQ(names.composeOutputFileName(fileNameOfFrame(frame, "")), path);
  }
}

TEST(OutputNames, AFrameNamedAfterItsPictureHasTheWholeNameOfThatFile) {
  const std::string name = "2024-08-17 Hochzeit Anna und Bernd, Feier in der alten Mühle 0013";
  FrameSettings frame;
  frame.hasName = 1;
  nameToField(name, frame.name);
  EXPECT_EQ(fileNameOfFrame(frame, "/in/" + name + ".tif"), name);
  EXPECT_NE(fileNameOfFrame(frame, "/in/another.tif"), name);
  nameToField(name + ".tif", frame.name);
  EXPECT_EQ(fileNameOfFrame(frame, "/in/" + name + ".tif"), name);
}

}  // namespace
