#include "workbench/detail/detail_view.h"

#include "widgets/dialog_driver.h"
#include "workbench/test_workbench.h"

namespace {

constexpr int detail = 1;

/// Its road gives black for a frame that is inverted, and fails for line art.
class DarkeningWorkbench : public TestWorkbench {
 public:
  Road road() const override {
    return [plain = TestWorkbench::road()](const FrameSettings& frame, Progress& progress) {
      if (frame.bitDepth == 1) throw WorkFailed("kaputt");
      return changeRows(plain(frame, progress), [dark = frame.invert](auto band, int) {
        for (int y = 0; dark && y < band.rows; ++y) std::ranges::fill(band.row(y), 0);
      });
    };
  }
};

struct Detail : testing::Test {
  Detail() {
    bench.frameList.front().resolution = 100;
    open();
  }
  void open() {
    dialog = std::make_unique<CblDialog>(nullptr, "", column({control<DetailView>(detail, &bench)}));
    view = item<DetailView>(*dialog, detail);
    dialog->show();
  }
  QWidget& pane(int id) { return *item<QWidget>(*view, id); }
  QColor middle(int id) {
    view->finish();
    return pane(id).grab().toImage().pixelColor(pane(id).width() / 2, pane(id).height() / 2);
  }
  QColor pictureAt(int x, int y) {
    const RgbColor color = bench.pictures.corrected->color(x, y);
    return {color.red, color.green, color.blue};
  }

  DarkeningWorkbench bench;
  std::unique_ptr<CblDialog> dialog;
  DetailView* view = nullptr;
};

TEST_F(Detail, ShowsBothFramesAndComparesWhileTheButtonIsHeld) {
  FrameSettings after = bench.frame();
  after.invert = 1;
  view->compare(bench.frame(), after);
  EXPECT_EQ(middle(DetailView::beforePane), pictureAt(200, 150));
  EXPECT_EQ(middle(DetailView::afterPane), QColor(Qt::black));
  QTest::mousePress(&pane(DetailView::afterPane), Qt::LeftButton);
  EXPECT_EQ(middle(DetailView::afterPane), pictureAt(200, 150));
  QTest::mouseRelease(&pane(DetailView::afterPane), Qt::LeftButton);
  EXPECT_EQ(middle(DetailView::afterPane), QColor(Qt::black));

  after.bitDepth = 1;
  view->compare(bench.frame(), after);
  EXPECT_NE(middle(DetailView::afterPane), QColor(Qt::black)) << "a failure doesn't leave the old picture";
}

TEST_F(Detail, FollowsThePreviewAndThePullingMouseAndKeepsItsPlace) {
  bench.dragOnPreview({{10, 10}, {120, 100}});
  EXPECT_EQ(middle(DetailView::afterPane), pictureAt(120, 100));
  click(*view, DetailView::zoomIn);
  QTest::mousePress(&pane(DetailView::beforePane), Qt::LeftButton, {}, {80, 80});
  QTest::mouseMove(&pane(DetailView::beforePane), {40, 60});
  QTest::mouseRelease(&pane(DetailView::beforePane), Qt::LeftButton);
  dialog->hide();
  EXPECT_TRUE(bench.tools.empty());
  open();
  EXPECT_EQ(middle(DetailView::afterPane), pictureAt(140, 110));
}

TEST(DetailGeometry, StaysInTheFrameAndLeadsBackFromTurnedPixels) {
  TestWorkbench bench;
  FrameSettings frame = bench.frame();
  frame.resolution = 100;
  frame.setUprightRect({0, 0, 2, 1});
  EXPECT_EQ(DetailGeometry(frame, bench.facts).viewAround({0.1, 0.1}, {100, 500}), (Rect{0, 0, 100, 100}));

  frame.quarterTurns = 1;
  const DetailGeometry turned(frame, bench.facts);
  const Rect view = turned.viewAround({1.005, 0.505}, {21, 41});
  EXPECT_EQ(frameGeometry(turned.frameOf(view, frame), describeDevice(bench.facts)).pixels,
            (Rect{80, 40, 121, 61}));
  EXPECT_EQ(turned.viewAround(turned.middleOf(view), {21, 41}), view);
}

TEST(DetailGeometry, DividesTheFrameAsItsFileDoes) {
  TestWorkbench bench;
  FrameSettings frame = bench.frame();
  frame.resolution = 75;
  for (const double width : {1.5, 1.508, 1.51}) {  // 112.5, 113.1 and 113.25 pixels
    const DoubleRect area{0.1075, 0.2095, width, 0.98};
    frame.setUprightRect(area);
    const DetailGeometry geometry(frame, bench.facts);
    const Rect whole = geometry.framePixels();
    const DoubleRect seen = geometry.areaOf(whole);
    EXPECT_NEAR(seen.x, area.x, 0.0005);
    EXPECT_NEAR(seen.y, area.y, 0.0005);
    EXPECT_NEAR(seen.width, area.width, 0.0005);
    for (Rect part = whole; part.left < part.right; ++part.left) {
      EXPECT_EQ(frameGeometry(geometry.frameOf(part, frame), describeDevice(bench.facts)).pixels, part);
    }
  }
}

TEST(DetailGeometry, BeginsWhereABlockOfTheSearchForTextBegins) {
  TestWorkbench bench;
  FrameSettings frame = bench.frame();
  frame.resolution = 300;
  frame.setUprightRect({0.1, 0.2, 3, 2});
  frame.inScanFilter = frame.descreenKeepEdges = frame.descreenKeepText = frame.flipX = 1;
  const DetailGeometry geometry(frame, bench.facts);
  const auto uprightOf = [&](const FrameSettings& of) {
    return frameGeometry(of, describeDevice(bench.facts)).pixels;
  };
  const Rect around = geometry.withSurroundings(geometry.viewAround({1.5, 1.2}, {50, 50}), frame);
  const Rect part = uprightOf(geometry.frameOf(around, frame)), whole = uprightOf(frame);
  EXPECT_GT(part.left, whole.left);
  EXPECT_EQ((part.left - whole.left) % 17, 0);
  EXPECT_EQ((part.top - whole.top) % 17, 0);
}

}  // namespace
