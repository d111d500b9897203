#include <gtest/gtest.h>

#include <string>

#include "retouch/software/automatic_detection.h"
#include "retouch/software/directional_scan.h"
#include "retouch/software/edge_pairs.h"
#include "retouch/software/software_detection.h"

namespace {

template <class Level>
Image<std::uint8_t> greyPicture(int size, Level levelAt) {
  Image<std::uint8_t> picture(size, size, 1);
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) picture.view().row(y)[x] = std::uint8_t(levelAt(x, y));
  }
  return picture;
}

std::string marksOf(std::span<const DefectCode> codes) {
  std::string marks;
  for (const DefectCode code : codes)
    marks += code == DefectCode::defect ? '#' : code == DefectCode::texture ? 't' : '.';
  return marks;
}

DefectMap detect(const Image<std::uint8_t>& picture, const DefectRemovalSettings& settings) {
  return detectDefects(picture.view(), {}, {settings}, Progress());
}

TEST(EdgePairs, LieBetweenTheSteepestPlacesOfOppositeEdges) {
  struct Case {
    std::vector<std::int32_t> levels;
    int width;
    DefectType type;
    std::string marks;
  };
  const Case cases[] = {
      {{50, 50, 30, 25, 25, 25, 40, 40}, 5, DefectType::black, "..####.."},
      {{50, 50, 30, 25, 25, 25, 40, 40}, 3, DefectType::black, "........"},
      {{50, 50, 30, 25, 25, 25, 40, 40}, 5, DefectType::white, "........"},
      {{50, 50, 40, 40, 50, 50, 50, 50}, 5, DefectType::all, "........"},
      {{0, 11, 50, 70, 55, 15, 0, 0}, 3, DefectType::all, "..###..."},
      {{90, 60, 60, 30, 30, 60, 60, 60}, 5, DefectType::all, "...##..."},
  };
  for (const Case& test : cases) {
    DefectMap map(1, 8, 1);
    findEdgePairs({test.levels.data(), 1, 8, 1}, {0, 0, 8, 1}, {{1, 0}, test.width, 10, test.type},
                  map.view());
    EXPECT_EQ(marksOf(map.view().row(0)), test.marks);
  }
}

TEST(SoftwareDetection, FindsLinesInEveryDirection) {
  DefectRemovalSettings settings = initDefectRemovalSettings(1, false);
  settings.correctionExtent = 0;
  for (const Point normal : {Point{1, 0}, {0, 1}, {1, 1}, {1, -1}}) {
    const auto picture = greyPicture(
        21, [&](int x, int y) { return (x - 10) * normal.x + (y - 10) * normal.y == 0 ? 80 : 150; });
    const DefectMap map = detect(picture, settings);
    EXPECT_EQ(marksOf(map.view().row(10)), normal.x == 0 ? ".###################." : "..........#..........");
  }
}

TEST(SoftwareDetection, ALowIntensitySparesBusyParts) {
  const auto picture = greyPicture(60, [](int x, int y) {
    return y % 24 == 6 && x % 30 == 15 ? 255 : x > 30 && y / 4 % 2 ? 10 : 120;
  });
  DefectRemovalSettings settings = initDefectRemovalSettings(1, false);
  settings.intensity = 40;
  const DefectMap map = detect(picture, settings);
  EXPECT_EQ(marksOf(map.view().row(30)).substr(13, 5), ".###.");
  for (const int row : {6, 30, 54}) EXPECT_EQ(marksOf(map.view().row(row)).substr(44, 3), "ttt") << row;
}

TEST(SoftwareDetection, FaintScratchesMustBeLong) {
  DefectRemovalSettings settings = initDefectRemovalSettings(1, false);
  settings.softwareRemoval = 0, settings.elongatedScratches = 1;
  const auto level = [](int across, int along) {
    return across / 2 == 3 || (across == 14 && along < 20) ? 110 : 100;
  };
  EXPECT_EQ(marksOf(detect(greyPicture(50, level), settings).view().row(0)).substr(0, 18),
            ".....####.........");
  settings.scratchOrientation = ScratchOrientation::horizontal;
  const DefectMap map = detect(greyPicture(50, [&](int x, int y) { return level(y, x); }), settings);
  EXPECT_EQ(marksOf(map.view().row(5)), std::string(50, '#'));
  EXPECT_EQ(marksOf(map.view().row(14)), std::string(50, '.'));
}

TEST(SoftwareDetection, ThresholdsAndAutomaticSettings) {
  for (const auto& [detection, threshold] : {std::pair{10, 124}, {25, 59}, {50, 17}, {75, 5}, {100, 2}}) {
    EXPECT_EQ(thresholdForDetection(detection), threshold);
  }
  DefectRemovalSettings settings;
  estimateDetectionSettings(settings, greyPicture(40, [](int x, int) { return x / 3 % 2 * 59; }).view(),
                            1200);
  EXPECT_EQ(std::tuple(settings.defectSize, settings.detection, settings.intensity), std::tuple(3, 25, 80));
  estimateDetectionSettings(settings, greyPicture(4, [](int x, int) { return x * 60; }).view(), 4401);
  EXPECT_EQ(std::tuple(settings.defectSize, settings.detection), std::tuple(12, 100));
}

TEST(DefectFill, ClosesFromTheRimAndBlendsInside) {
  const auto isInside = [](int x, int y) { return std::abs(x - 4) <= 1 && std::abs(y - 4) <= 1; };
  DefectMap map(9, 9, 1);
  for (int i = 0; i < 81; ++i)
    map.view().row(i / 9)[i % 9] = isInside(i % 9, i / 9) ? DefectCode::defect : DefectCode::clean;
  for (const auto& [blendLimit, centre] : {std::pair{0, 140}, {80, 120}}) {
    auto picture = greyPicture(9, [&](int x, int y) { return isInside(x, y) ? 100 : 140; });
    fillDefects(picture.view(), map.view(), {1, 3, blendLimit}, Progress());
    EXPECT_TRUE(picture ==
                greyPicture(9, [centre = centre](int x, int y) { return x == 4 && y == 4 ? centre : 140; }));
  }
}

}  // namespace
