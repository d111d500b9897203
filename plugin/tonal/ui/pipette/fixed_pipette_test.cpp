#include "tonal/ui/pipette/fixed_pipette.h"

#include "tonal/level_numbers.h"
#include "tonal/ui/test_tones.h"

namespace {

class MeasuringPoints : public ToneDialogTest {
 protected:
  PipettePanel& panel(int point) { return *item<PipettePanel>(pipette, FixedPipette::firstPanel + point); }

  std::vector<Point> points{{0, 0}, {100, 100}, {-5, 0}};
  FixedPipette pipette{
      tools,
      {.points = [this] { return points; },
       .spaces = {{"Rot", {"R"}}, {"Grau", {"K"}}},
       .asDelivered =
           [](const ColorReading& reading, int space) {
             return space == 0 ? reading : ColorReading{asGrey(reading.before), asGrey(reading.after)};
           },
       .read = [](RgbColor color, int) { return PipetteLinks::Numbers{{color.red}}; }}};
};

TEST_F(MeasuringPoints, EachHasAPanelWithItsOwnSpaceAndOneIsActive) {
  pipette.show();
  EXPECT_TRUE(panel(3).isHidden());
  EXPECT_TRUE(panel(2).readout().columns.empty()) << "lies outside the preview";
  drag(panel(1), {panel(1).rect().center()});
  EXPECT_EQ(panel(1).readout().columns.at(0).values, std::vector{110});
  EXPECT_EQ(panel(0).readout().space, "Rot");

  drag(panel(1), {panel(1).numberRect().center()});
  EXPECT_EQ(tools.measuredColor()->before, (RgbColor{80, 90, 160}));
  points.resize(1);
  pipette.refreshFixedPipetteDialog();
  EXPECT_TRUE(panel(0).readout().isActive);
  points.clear();
  pipette.refreshFixedPipetteDialog();
  EXPECT_FALSE(tools.measuredColor());
}

TEST_F(MeasuringPoints, ACorrectionIsComparedWithItsBeginning) {
  pipette.updateFixedPipetteValues();
  bench.drawPicture([](int, int) { return RgbColor{7, 7, 7}; });
  ASSERT_EQ(panel(0).readout().columns.size(), 3u);
  EXPECT_EQ(panel(0).readout().columns[1].values, std::vector{40});
  EXPECT_EQ(panel(0).readout().columns[2].values, std::vector{7});
  pipette.endComparison();
  EXPECT_EQ(panel(0).readout().columns.size(), 2u);
}

}  // namespace
