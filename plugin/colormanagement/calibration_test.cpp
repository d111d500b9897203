/*
 * Checks the loading of calibration files, the grey curve made from a calibration and the
 * interpolation of colour tables. The file tests write generated files into a data folder of their
 * own and read them back by name through loadCalibrationFile. The curve and table tests need no
 * files and fill the structures directly.
 */
#include "colormanagement/calibration.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "colormanagement/test_calibration.h"
#include "platform/files/files.h"
#include "platform/files/folders.h"
#include "platform/files/temporary_file.h"

namespace {

class CalibrationFile : public testing::Test {
 protected:
  // The member `home` is made before this body runs, so its path can be used here. The variable
  // stays set after the test.
  CalibrationFile() { setenv("XDG_DATA_HOME", home.path().c_str(), 1); }
  void write(const std::string& name, const std::vector<std::byte>& bytes) {
    // A failed ASSERT leaves only write(); the test goes on after the call.
    ASSERT_TRUE(writeFile(getAppDataFolder() + name, bytes));
  }
  const TemporaryFile home{"home"};
};

TEST_F(CalibrationFile, IsReadInBothByteOrders) {
  write("Little.itp", calibrationFile({}));
  write("Big.itp", calibrationFile({ByteOrder::big}));
  for (const char* name : {"Little", "Big"}) {
    const auto calibration = loadCalibrationFile(name);
    ASSERT_TRUE(calibration);
    EXPECT_TRUE(calibration->isValid && calibration->hasLab && !calibration->isMeasured);
    // Exact comparison works, because 285/16 fits the fixed-point format without rounding.
    EXPECT_EQ(calibration->reference[12][21].xyz[0], 285 / 16.0);
    EXPECT_EQ(calibration->measured[12][21], (Vector3{0.25, 0.25, 0.25}));
    EXPECT_EQ(calibration->blackMeasured[2], 0.5);
    EXPECT_THAT(calibration->greySteps[1], testing::ElementsAre(76, 77, 78, 79));
    EXPECT_EQ(calibration->grid.values().back(), 0.5);
  }
}

TEST_F(CalibrationFile, OfVersionOneChangesNoColour) {
  write("Old.itp", calibrationFile({.version = 1}));
  const auto calibration = loadCalibrationFile("Old");
  ASSERT_TRUE(calibration);
  EXPECT_EQ(calibration->twelveSectorValues[71], 71);
  EXPECT_EQ(calibration->grid.values(), ColorTable<double>().values());
}

TEST_F(CalibrationFile, IsRefusedWhenDamaged) {
  std::vector<std::vector<std::byte>> files{{},
                                            calibrationFile({.version = 3}),
                                            calibrationFile({.patchValues = 1583}),
                                            calibrationFile({.patchRows = 12}),
                                            calibrationFile({.gridNodes = 32})};
  // Each number must be smaller than the file, or the unsigned size below would wrap.
  for (const std::ptrdiff_t missing : {1, 1000, 400000, 449700}) {
    files.push_back(calibrationFile({}));
    files.back().resize(files.back().size() - std::size_t(missing));
  }
  for (std::size_t i = 0; i < files.size(); ++i) {
    write("Damaged.itp", files[i]);
    EXPECT_FALSE(loadCalibrationFile("Damaged")) << i;
  }
  EXPECT_FALSE(loadCalibrationFile("Missing"));
  EXPECT_FALSE(loadCalibrationFile("../Brightlane/Damaged"));
}

TEST(GreySteps, FormARisingCurve) {
  It8Calibration calibration;
  EXPECT_EQ(calibration.greySteps[21][0], 0);
  EXPECT_EQ(calibration.greySteps[1][3], 243);
  // Points are added from dark to light, so once 250 is in, steps 4 to 1 with 207 to 243 are
  // dropped and only 255 follows.
  calibration.greySteps[5][0] = 250;  // brighter than the steps before it
  const auto red = greyStepCurvePoints(calibration, 256, 256, 0, false);
  const auto green = greyStepCurvePoints(calibration, 256, 256, 1, false);
  // Steps 18 to 0 make 19 points, and the start and the end add two.
  EXPECT_EQ(green.size(), 21U);
  EXPECT_LT(red.size(), green.size());
  EXPECT_EQ(red.front(), (DoublePoint{0, 0}));
  EXPECT_EQ(red.back(), (DoublePoint{256, 256}));
  for (std::size_t i = 1; i < red.size(); ++i) EXPECT_GT(red[i].x, red[i - 1].x);
  // With the limit, steps 15 to 0 make 16 points, again with two ends.
  EXPECT_EQ(greyStepCurvePoints(calibration, 256, 256, 2, true).size(), 18U);

  calibration.isMeasured = calibration.hasLab = true;
  // No other patch is present, so the measured branch gives a single point between the ends.
  calibration.reference[12][3].isPresent = true;
  calibration.measured[12][3] = {0.5, 0.4, 0.3};
  calibration.linearised[12][3] = {0.6, 0.6, 0.6};
  EXPECT_THAT(greyStepCurvePoints(calibration, 101, 100, 1, false),
              testing::ElementsAre(DoublePoint{0, 0}, DoublePoint{40, 60}, DoublePoint{101, 100}));
}

/// Red at the corners and between the nodes of a table that turns red into the square of it.
template <class Sample>
Sample squareOf(Sample value) {
  ColorTable<Sample> table;
  // Red is the first of the three values of a node; green and blue stay as they are.
  for (std::size_t i = 0; i < table.values().size(); i += 3) {
    const double red = double(table.values()[i]) / double(ColorTable<Sample>::nodeValue(32));
    table.values()[i] = Sample(red * red * double(ColorTable<Sample>::nodeValue(32)));
  }
  return table({value, value, 0})[0];
}

TEST(ColorTable, InterpolatesBetweenItsNodes) {
  EXPECT_EQ(squareOf<std::uint8_t>(128), 64);
  EXPECT_EQ(squareOf<std::uint8_t>(132), 68) << "half way from 64 to 72.5, cut off";
  // 0.7 lies 0.4 of the way from node 22 to node 23, where a straight line exceeds the square by
  // 0.4 * 0.6 / (32 * 32), about 0.00023.
  EXPECT_NEAR(squareOf<double>(0.7), 0.49, 0.0003);

  // Every kind of tetrahedron.
  const ColorTable<std::uint8_t> identity;
  for (const std::array<std::uint8_t, 3> color :
       {std::array<std::uint8_t, 3>{1, 2, 3}, {1, 7, 6}, {6, 1, 7}, {7, 6, 1}, {5, 4, 3}, {0, 0, 247}}) {
    EXPECT_EQ(identity(color), color);
  }
}

}  // namespace
