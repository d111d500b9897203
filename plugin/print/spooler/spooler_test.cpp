#include "print/spooler/spooler.h"

#include <gmock/gmock.h>

#include <future>

#include "platform/files/test_files.h"
#include "print/spooler/ppd_file.h"
#include "print/spooler/test_print_server.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class SpoolerTest : public FolderTest {
 protected:
  Outcome submit(const std::string& queue, Progress& progress, std::size_t size = 1000) {
    const SpoolJob job{queue, "Test", put("job.pdf", "%PDF-1.4\n" + std::string(size, ' '))};
    return attempt([&] { submitToQueue(job, progress); });
  }

  TestPrintServer server_;
  Progress progress_;
};

TEST_F(SpoolerTest, TellsQueuesWithTheirPapersAndOptions) {
  server_.addQueue("wide", "-o PageSize=A3 -o Resolution=720dpi");
  server_.administer("lpadmin -d wide");
  server_.administer("lpadmin -p bare -E -v file:///dev/null");
  const PrinterList list = listPrintQueues(progress_);
  EXPECT_THAT(list.names, ElementsAre("bare", "photo", "wide"));
  EXPECT_EQ(list.defaultName, "wide");

  const PrintQueue wide = readPrintQueue("wide", progress_);
  EXPECT_EQ(wide.paper("Letter").key, "A3");
  const QueuePaper a4 = wide.paper("A4");
  EXPECT_NEAR(a4.left, 3.175, 0.001);
  EXPECT_NEAR(a4.top, 6.35, 0.001);
  EXPECT_NEAR(a4.right, 9.525, 0.001);
  EXPECT_NEAR(a4.bottom, 12.7, 0.001);
  EXPECT_EQ(wide.resolution({}), 720);
  EXPECT_EQ(wide.resolution({{"Resolution", "300dpi"}}), 300);
  EXPECT_EQ(wide.option("MediaType")->choiceIn({{"MediaType", "Glossy"}})->name, "Glossy paper");

  EXPECT_THAT(readPrintQueue("bare", progress_).papers, ElementsAre(usualPaper()));
  EXPECT_THAT(attempt([&] { readPrintQueue("gone", progress_); }).reason, HasSubstr("\"gone\""));
}

using PpdFile = FolderTest;

TEST_F(PpdFile, TellsTheLimitsOfCustomPapers) {
  PrintQueue queue;
  readPpdFile(put("custom.ppd", R"ppd(*PPD-Adobe: "4.3"
*OpenUI *PageSize: PickOne
*DefaultPageSize: A4
*PageSize A4: "x"
*CloseUI: *PageSize
*ImageableArea A4: "9 9 586 833"
*PaperDimension A4: "595 842"
*VariablePaperSize: True
*HWMargins: 9 18 9 9
*CustomPageSize True: "x"
*ParamCustomPageSize Width: 1 points 252 595
*ParamCustomPageSize Height: 2 points 360 842
)ppd"),
              queue);
  EXPECT_TRUE(queue.takesCustomSize(210, 297));
  EXPECT_TRUE(queue.takesCustomSize(89, 127));
  EXPECT_FALSE(queue.takesCustomSize(297, 420));
  EXPECT_FALSE(queue.takesCustomSize(76, 102));
  EXPECT_NEAR(queue.customPaper->largest.bottom, 6.35, 0.001);
}

TEST_F(SpoolerTest, RefusalsHaveTheirReasonAndLeaveNoJob) {
  EXPECT_THAT(submit("gone", progress_).reason, HasSubstr("\"gone\""));
  server_.administer("cupsreject photo");
  EXPECT_THAT(submit("photo", progress_, 3'000'000).reason, HasSubstr("not accepting"));
  EXPECT_EQ(server_.jobCount(), 0);
  server_.stop();
  EXPECT_THAT(submit("photo", progress_).reason, HasSubstr("nicht erreichbar"));
}

TEST_F(SpoolerTest, ACancelHalfwayLeavesNoJob) {
  Progress halfway([&](const ProgressState& state) {
    if (state.fraction > 0.5) halfway.cancel();
  });
  EXPECT_TRUE(submit("photo", halfway, 5'000'000).isCancelled());
  EXPECT_EQ(server_.jobCount(), 0);
}

TEST_F(SpoolerTest, ACancelEndsTheWaitForASilentServer) {
  server_.freeze(true);
  auto listing = std::async(std::launch::async, [&] { return attempt([&] { listPrintQueues(progress_); }); });
  ASSERT_EQ(listing.wait_for(std::chrono::milliseconds(1500)), std::future_status::timeout);
  progress_.cancel();
  EXPECT_EQ(listing.wait_for(std::chrono::seconds(3)), std::future_status::ready);
  server_.freeze(false);
  EXPECT_TRUE(listing.get().isCancelled());
}

}  // namespace
