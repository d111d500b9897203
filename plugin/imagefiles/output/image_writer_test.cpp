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

INSTANTIATE_TEST_SUITE_P(Types, EveryWriter, testing::Values(tiff, dcs, epsf, jpeg, jpeg2000, pdf));

TEST(SaveRules, OfferWhatCanHoldTheFrames) {
  FrameList frames(2);
  for (FrameSettings& frame : frames) {
    frame.bitDepth = 8;
    frame.colorMode = FrameColorMode::color;
  }
  frames.back().bitDepth = 16;
  PreferencesRecord preferences;
  const auto allowed = [&](bool isRgb) { return allowedSaveTypes(frames, preferences, isRgb); };
  EXPECT_THAT(allowed(true), ElementsAre(tiff, jpeg, pdf, jpeg2000, epsf));
  EXPECT_THAT(allowed(false), ElementsAre(tiff, jpeg, dcs, epsf));
  preferences.SaveFile_Batch = true;
  EXPECT_THAT(allowed(true), ElementsAre(tiff, jpeg, jpeg2000));
  EXPECT_THAT(allowed(false), ElementsAre(tiff));
  frames.back().bitDepth = 1;
  EXPECT_THAT(allowed(true), ElementsAre(tiff));
  frames.pop_back();
  preferences.CMS_Internal_to_Output = OutputColor::lab;
  EXPECT_THAT(allowed(false), ElementsAre(tiff, epsf));
  frames.front().keepInfrared = 1;
  EXPECT_THAT(allowed(false), ElementsAre(tiff));
}

TEST(OutputNames, StayInTheFolderAndNeverRepeat) {
  OutputNames names("/out/%nWScan%Ix03-0-01.tif", jpeg,
                    NamingSettings{.resetBeforeBatch = false, .startIndex = 7});
  const std::pair<const char*, const char*> cases[] = {{"", "/out/Scan008.jpg"},
                                                       {"../../Ha\nfen.tif", "/out/Hafen.jpg"},
                                                       {"Hafen", "/out/Hafen_1.jpg"},
                                                       {"Mai 20.06", "/out/Mai 20.06.jpg"},
                                                       {"..", "/out/Scan012.jpg"}};
  for (const auto& [name, path] : cases) {
    FrameSettings frame;
    frame.hasName = 1;
    textToField(name, frame.name);
    EXPECT_EQ(names.composeOutputFileName(frame), path);
  }
}

}  // namespace
