#include <gtest/gtest.h>

#include "colormanagement/profiles/standard_profiles.h"
#include "imagefiles/output/image_writer.h"
#include "platform/files/test_files.h"
#include "qtdialogs/profiling/test_printer.h"
#include "qtdialogs/profiling/ui/chart_sheets.h"
#include "qtdialogs/profiling/ui/sample_picture.h"
#include "qtdialogs/profiling/ui/target_sheet.h"

namespace {

QImage paintedSheet(const Sheet& sheet, QSize size) {
  QImage page(size, QImage::Format_RGB32);
  page.fill(Qt::white);
  QPainter painter(&page);
  sheet(painter, page.rect());
  return page;
}

int widthOfInk(const QImage& page, int y) {
  int first = page.width(), last = 0;
  for (int x = 0; x < page.width(); ++x) {
    if (page.pixelColor(x, y) != Qt::white) first = std::min(first, last = x);
  }
  return last - first;
}

using SampleSheet = FolderTest;

}  // namespace

TEST(TargetSheet, IsNoLargerOnA3ThanAScannerTakes) {
  const int onA4 = widthOfInk(paintedSheet(targetSheet({}, {210, 297}), {756, 1085}), 500);
  const int onA3 = widthOfInk(paintedSheet(targetSheet({}, {297, 420}), {1085, 1550}), 500);
  EXPECT_NEAR(onA4, 0.88 * 756, 27);
  EXPECT_NEAR(onA3, onA4, 27);
}

TEST(ChartSheet, APatchHasTheColourThatItsIndexGivesTheProfile) {
  NeutralityEdit edit;
  edit.setSource(makePlainPrinterProfile().serialize());
  for (const GreyLevel level : allGreyLevels) {
    const QImage page = paintedSheet(singleChartSheet(edit, "name", level), {1000, 1000});
    const QPointF centre(499, 524), red(105, -51.7), green(-105, -51.7), blue(0, 103.4);
    for (const std::array<int, 3>& index : {std::array{0, 0, 0}, {0, 1, 1}, {4, 2, 0}, {1, 0, 3}}) {
      NeutralityEdit picked = edit;
      for (std::size_t channel = 0; channel < 3; ++channel) picked.setIndex(level, channel, index[channel]);
      const QColor seen =
          page.pixelColor((centre + index[0] * red + index[1] * green + index[2] * blue).toPoint());
      EXPECT_LT(vec3Distance({seen.redF(), seen.greenF(), seen.blueF()}, picked.levelColour(level)),
                1 / 255.0);
    }
  }
}

TEST_F(SampleSheet, AGreyJpegIsPrintedAsRgbThroughTheEditedProfile) {
  const Rows rows = makeRows({30, 20, PixelColor::grey, 8, 72, 72}, [](auto band, int) {
    for (int y = 0; y < band.rows; ++y) std::ranges::fill(band.row(y), 143);
  });
  OutputMetadata metadata;
  metadata.profile = standardProfile(StandardProfile::grey).readWholeProfile();
  Progress progress;
  ASSERT_TRUE(runImageWriter(EblSaveType::jpeg, *rows, metadata, {}, at("grey.jpg"), progress).isDone());

  NeutralityEdit edit;
  edit.setSource(makePlainPrinterProfile().serialize());
  edit.setIndex(GreyLevel::midtone, 2, 4);
  const QColor seen = paintedSheet(sampleSheet(readSamplePicture(at("grey.jpg"), progress), edit), {300, 400})
                          .pixelColor(290, 190);
  EXPECT_LT(vec3Distance({seen.redF(), seen.greenF(), seen.blueF()}, edit.levelColour(GreyLevel::midtone)),
            0.02);
  EXPECT_THROW(readSamplePicture(at("missing.jpg"), progress), WorkFailed);
}
