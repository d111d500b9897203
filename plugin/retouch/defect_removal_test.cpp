/*
 * Plants dust in a picture whose clean state is known, runs the removal over it and measures how
 * much of the damage is gone and how much sound picture was harmed. infraredOrder and
 * softwareOrder give the starting orders, which the tests vary, and cleaned runs an order and
 * reads out the result. Several tests set bandRows, since the seams between bands must not show in
 * the result. The DefectDetail tests call the preview functions on an image in memory instead, and
 * compare the corrected view with the full run.
 */
#include "retouch/defect_removal.h"

#include <gtest/gtest.h>
#include <oneapi/tbb/global_control.h>

#include "retouch/defect_detail.h"
#include "retouch/test_dusty_scan.h"

namespace {

constexpr Point shift{-20, 7};

DefectRemovalOrder infraredOrder() {
  return {.layers = {{initDefectRemovalSettings(1, true)}},
          .isAutomatic = true,
          .scan = {.resolution = 2400, .makerId = 8, .modelNumber = 501, .isScannedAlongRows = true}};
}

DefectRemovalOrder softwareOrder() {
  DefectRemovalSettings settings = initDefectRemovalSettings(1, false);
  settings.defectSize = 6;
  settings.detection = 45;
  return {.layers = {{settings}}};
}

template <class Sample>
Image<Sample> cleaned(const DustyScan<Sample>& scan, const DefectRemovalOrder& order) {
  Progress progress;
  return readAllRows<Sample>(*removeDefects(scan.visibleRows(), scan.infraredRows(), order, progress));
}

template <class Sample>
class PlantedDust : public testing::Test {
 protected:
  const DustyScan<Sample> scan_{520, 400, shift};
};
using Depths = testing::Types<std::uint8_t, std::uint16_t>;
TYPED_TEST_SUITE(PlantedDust, Depths);

TYPED_TEST(PlantedDust, InfraredRemovesNineTenthsAndTouchesNothingElse) {
  // The fixture is a template, so its member is found only through this->.
  const auto& scan = this->scan_;
  DefectRemovalOrder order = infraredOrder();
  order.bandRows = 100;
  const auto result = cleaned(scan, order);
  // The errors of all areas are summed before dividing, so one area without dust does no harm. An
  // error of 500 before and 40 after gives 0.08, which passes the limit of 0.1.
  const auto shareLeft = [&](const std::vector<Rect>& areas) {
    double before = 0, after = 0;
    for (const Rect& area : areas)
      before += scan.errorOf(scan.dusty, area), after += scan.errorOf(result, area);
    return after / before;
  };
  EXPECT_LT(shareLeft({scan.bounds()}), 0.1);
  // With 100 rows to a band the seams lie at rows 100, 200 and 300. Each strip takes the 8 rows on
  // either side, where a band that saw too little of its neighbour would leave dust.
  EXPECT_LT(shareLeft({{0, 92, 520, 108}, {0, 192, 520, 208}, {0, 292, 520, 308}}), 0.1)
      << "at the edges of bands";
  EXPECT_LT(scan.harmedShare(result), 0.01);
}

TYPED_TEST(PlantedDust, SoftwareRemovesTwoThirdsOfTheSpecksAndKeepsDetail) {
  const auto& scan = this->scan_;
  const auto result = cleaned(scan, softwareOrder());
  // A speck counts as gone when less than a quarter of the error is left in the 9 by 9 pixels
  // around it.
  const auto gone = std::ranges::count_if(scan.specks, [&](Point speck) {
    const Rect area{speck.x - 4, speck.y - 4, speck.x + 5, speck.y + 5};
    return scan.errorOf(result, area) < scan.errorOf(scan.dusty, area) / 4;
  });
  // Multiplied out to stay in whole numbers: of 30 specks 21 must be gone, for 3 * 20 is not more
  // than 2 * 30.
  EXPECT_GT(3 * gone, 2 * std::ssize(scan.specks));
  EXPECT_LT(scan.harmedShare(result), 0.01);
}

TEST(DefectRemoval, GivesTheSameForAllBandsAndThreads) {
  const DustyScan<std::uint8_t> scan(230, 420, {-6, 7}, 1);
  std::vector<DefectRemovalOrder> orders{infraredOrder(), infraredOrder(), softwareOrder(), softwareOrder(),
                                         softwareOrder()};
  orders[1].scan = {.resolution = 2000, .makerId = 24, .modelNumber = 9000};  // with a blurred infrared
  for (const int i : {2, 3}) {
    DefectRemovalSettings& settings = orders[i].layers[0].settings;
    settings.detection = 65, settings.intensity = 25, settings.correctionExtent = 2;
    // The divisor i * 3 - 5 is 1 for order 2 and 4 for order 3, so the vertical order gets a
    // length of 70 and the horizontal one 70 / 4 = 17.
    settings.elongatedScratches = 1, settings.scratchType = 0, settings.scratchLength = 70 / (i * 3 - 5);
    settings.scratchOrientation = i == 2 ? ScratchOrientation::vertical : ScratchOrientation::horizontal;
  }
  DefectRemovalSettings& large = orders[4].layers[0].settings;
  large.defectSize = 12, large.detection = 65, large.intensity = 40;
  for (DefectRemovalOrder& order : orders) {
    const auto whole = cleaned(scan, order);
    // A removal that did nothing would pass the comparison below, so the picture must have
    // changed.
    EXPECT_FALSE(whole == scan.dusty);
    // The limit ends with the loop body. The whole picture is thus done without it and the bands
    // on one thread, and the next order starts unlimited again.
    const tbb::global_control oneThread(tbb::global_control::max_allowed_parallelism, 1);
    order.bandRows = 59;
    EXPECT_TRUE(cleaned(scan, order) == whole) << "order " << &order - orders.data();
  }
}

/// A negative whose picture is white where less than a third of the light passes.
InfraredScan negativeScan() {
  constexpr double white = 0.3, full = 65535;
  InfraredScan scan{.isInverted = true};
  // The tables undo each other: inverse turns black, 0, into the full light 65535 and white,
  // 65535, into 0.3 of it, 19660. forward leads back, and holds any smaller light at 65535.
  for (int c = 0; c < 3; ++c) {
    for (int i = 0; i <= full; ++i) {
      scan.forward[c].push_back(std::uint16_t(std::min((full - i) / (1 - white), full)));
      scan.inverse[c].push_back(std::uint16_t(full - i * (1 - white)));
    }
  }
  return scan;
}

TEST(DefectRemoval, FillsABlotInASoftSmearWithTheSkyAroundIt) {
  constexpr Point middle{260, 200};
  constexpr std::array sky{110, 160, 230};
  constexpr double lightExponent = 0.8;
  struct Case {
    int blot, smear;
    InfraredScan scan = {};
  };
  for (const auto& [blot, smear, film] :
       {Case{25, 30}, {25, 120}, {12, 60}, {25, 30, negativeScan()}, {12, 60, negativeScan()}}) {
    DustyScan<std::uint8_t> scan(520, 400, {});
    // The painted square reaches some 190 pixels from the middle. The widest smear ends at 25 +
    // 120 = 145, so the square's border is plain sky.
    for (int y = 10; y < 390; ++y) {
      for (int x = 70; x < 450; ++x) {
        // At the blot's rim the share that passes jumps from 0.03 to 0.45 and then rises evenly.
        // For a blot of 25 and a smear of 30 it is 0.725 at distance 40 and 1 from 55 on, where
        // min stops the lerp.
        const double distance = std::hypot(x - middle.x, y - middle.y);
        const double passed =
            distance < blot ? 0.03 : std::min(std::lerp(0.45, 1.0, (distance - blot) / smear), 1.0);
        scan.infrared.view().row(y)[x] = std::uint8_t(220 * passed);
        for (int c = 0; c < 3; ++c) {
          // Dust dims light, not tone, so the sky is turned into light, dimmed and turned back. On
          // the negative, less light makes the picture whiter. Where 0.45 of the infrared passes,
          // 0.45 to the power of 0.8, about 0.53, of the visible light is left.
          const double light = throughTable<std::uint8_t>(film.inverse[c], sky[c]);
          scan.dusty.view().plane(y, c)[x] = std::uint8_t(
              throughTable<std::uint8_t>(film.forward[c], int(light * std::pow(passed, lightExponent))));
        }
      }
    }
    DefectRemovalOrder order = infraredOrder();
    order.scan = film;
    order.scan.resolution = 2400;
    order.scan.makerId = 26;  // whose infrared never lies beside the picture
    order.scan.lightExponent = lightExponent;
    const auto result = cleaned(scan, order);
    // The places run outwards on a slant. For a blot of 25, place 0.5 is 13 pixels from the middle
    // and inside the blot, 1.1 is 30 pixels out in the smear, and 3.0 is 84 pixels out.
    for (const double place : {0.0, 0.5, 1.1, 1.5, 2.0, 3.0}) {
      const int down = int(place * blot), across = int(place * blot / 2);
      EXPECT_NEAR(result.view().plane(middle.y + down, 1)[middle.x + across], sky[1], 10)
          << blot << " " << smear << " " << film.isInverted << " " << place;
    }
    order.bandRows = 70;
    EXPECT_TRUE(cleaned(scan, order) == result);
  }
}

TEST(DefectRemoval, EachLayerKeepsToItsMask) {
  const DustyScan<std::uint8_t> scan(300, 240, {});
  const Rect first{0, 0, 150, 120}, second{150, 120, 300, 240};
  DefectRemovalOrder order = infraredOrder();
  order.layers[0].mask = first;
  order.layers.push_back({softwareOrder().layers[0].settings, second});
  order.bandRows = 50;
  const auto result = cleaned(scan, order);
  for (const Rect& area : {first, second})
    EXPECT_LT(scan.errorOf(result, area), scan.errorOf(scan.dusty, area) / 2);
  for (const Rect& area : {Rect{150, 0, 300, 120}, Rect{0, 120, 150, 240}}) {
    // The errors must be exactly equal, for outside both masks no pixel may change.
    EXPECT_EQ(scan.errorOf(result, area), scan.errorOf(scan.dusty, area));
  }
}

TEST(DefectRemoval, SurvivesTinyPictures) {
  DefectRemovalOrder order = infraredOrder();
  order.layers.push_back(softwareOrder().layers[0]);
  order.layers[1].settings.elongatedScratches = 1, order.layers[1].settings.intensity = 50;
  // A picture one pixel wide or high holds no block of two by two at all.
  for (const Point size : {Point{1, 1}, {1, 40}, {40, 1}, {3, 30}}) {
    const DustyScan<std::uint16_t> scan(size.x, size.y, {});
    EXPECT_TRUE(cleaned(scan, order) == scan.dusty);
  }
}

TEST(DefectRemoval, RefusesAnInfraredChannelThatDoesNotFit) {
  const DustyScan<std::uint8_t> scan(60, 50, {}), lower(60, 49, {});
  const DustyScan<std::uint16_t> deeper(60, 50, {});
  // In turn: no channel, one row too few, 16 bits instead of 8, and colour instead of a single
  // channel.
  Rows channels[] = {nullptr, lower.infraredRows(), deeper.infraredRows(), scan.visibleRows()};
  for (Rows& infrared : channels) {
    Progress progress;
    const Outcome outcome =
        attempt([&] { removeDefects(scan.visibleRows(), std::move(infrared), infraredOrder(), progress); });
    // The reason has to name the infrared channel, or a failure from some other cause would pass
    // as well.
    EXPECT_TRUE(outcome.hasFailed() && outcome.reason.find("Infrarotkanal") != std::string::npos);
  }
}

TEST(DefectDetail, ShowsWhatIsDeliveredOrMarksIt) {
  const DustyScan<std::uint8_t> scan(200, 160, {});
  Progress progress;
  const auto visible = keepWholePicture(*scan.visibleRows(), {}, progress),
             infrared = keepWholePicture(*scan.infraredRows(), {}, progress);
  const InfraredStatistics statistics = gatherStatistics(*visible, *infrared, {}, progress);
  for (DefectRemovalOrder order : {softwareOrder(), infraredOrder()}) {
    // The preview functions are not told of isAutomatic and work with the layer's own settings, so
    // the full run is comparable only with it switched off.
    order.isAutomatic = false;
    const auto detailIn = [&](DefectView view) {
      auto detail = scan.dusty;
      if (usesSoftwareRemoval(order.layers[0].settings)) {
        removeDefectsInPreview(detail, {}, order.layers[0], view, progress);
      } else {
        removeInfraredDefectsInPreview(detail, readInfraredUnder<std::uint8_t>(*infrared, scan.bounds(), {}),
                                       {}, order.layers[0], order.scan, statistics, view, progress);
      }
      return detail;
    };
    EXPECT_TRUE(detailIn(DefectView::corrected) == cleaned(scan, order));
    const auto marked = detailIn(DefectView::marked);
    const Point speck = scan.specks[0];
    EXPECT_GT(marked.view().plane(speck.y, 0)[speck.x], 0);
    EXPECT_EQ(marked.view().plane(speck.y, 1)[speck.x], 0);
    EXPECT_LT(scan.harmedShare(marked), 0.01);
  }
}

TEST(DefectDetail, MarksInRedOnGreyToo) {
  Image<std::uint8_t> detail(100, 100, 1);
  for (int y = 0; y < detail.rows(); ++y) std::ranges::fill(detail.view().row(y), 60);
  detail.view().row(50)[50] = 250;
  removeDefectsInPreview(detail, {}, softwareOrder().layers[0], DefectView::marked, Progress());
  // A red mark needs colour, so grey comes back with three channels. The speck keeps its 250 in
  // red and loses its green, while the plain 60 is repeated in the green plane.
  ASSERT_EQ(detail.channels(), 3);
  EXPECT_EQ(detail.view().plane(50, 0)[50], 250);
  EXPECT_EQ(detail.view().plane(50, 1)[50], 0);
  EXPECT_EQ(detail.view().plane(10, 1)[10], 60);
}

}  // namespace
