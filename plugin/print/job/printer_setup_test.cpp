#include "print/job/printer_setup.h"

#include <gtest/gtest.h>

#include "platform/files/test_files.h"

namespace {

class PrinterSetupTest : public FolderTest {
 protected:
  PrinterSetupTest() { EXPECT_EQ(store_.open(at("store")), StoreStatus::open); }

  const PrintQueue queue_{
      .name = "photo",
      .papers = {{"A4", "A4", 210, 297, 1, 2, 3, 4}, {"A3", "DIN A3", 297.04, 420.1, 3, 3, 3, 3}},
      .defaultPaper = "A4",
      .options = {{"MediaType", "Sorte", {{"Plain", "Plain"}, {"Silk", "Seide"}}, "Plain"}}};
  TaggedRecordFile store_;
};

TEST_F(PrinterSetupTest, ComesBackFromTheStoreWithoutWhatTheQueueLacks) {
  const PrinterSetup setup{queue_, queue_.papers[1], true, {10, 0, 1 / 3.0, 20}, {{"MediaType", "Silk"}}};
  PrinterSetup stored = setup;
  stored.options["Gone"] = "Yes";
  ASSERT_TRUE(savePrinterSetup(store_, stored));
  const PrinterSetup loaded = loadPrinterSetup(store_);
  EXPECT_EQ(loaded.queue.name, "photo");
  EXPECT_EQ(loaded.paper(), setup.paper());
  EXPECT_EQ(loaded.on(queue_), setup);
  EXPECT_EQ(setup.describeMedia(), "Seide, DIN A3, Querformat");

  const PrinterSetup elsewhere = setup.on({.name = "other", .papers = {queue_.papers[0]}});
  EXPECT_EQ(elsewhere.describeMedia(), "Normalpapier, A4, Querformat");
  EXPECT_EQ(elsewhere.paper().printable, (DoubleRect{4, 1, 291, 206}));
  EXPECT_EQ(elsewhere.paper().pageRect, (DoubleRect{10, 1, 285, 189}));
}

TEST_F(PrinterSetupTest, CustomPapersEndWhereThePrinterDoes) {
  const QueuePaper a4 = queue_.papers[0], a3 = queue_.papers[1];
  const PrintQueue small{.name = "small",
                         .papers = {a4},
                         .customPaper = CustomPaper{{"", "", 209.9, 297.04, 3, 3, 3, 3}, 89, 127}};
  const auto movedTo = [&](const PrintQueue& queue, const QueuePaper& paper) {
    return PrinterSetup().on(queue).with({paper.key, paper.name, paper.width, paper.height});
  };
  const PrinterSetup tooLarge = movedTo(small, a3);
  EXPECT_TRUE(tooLarge.lacksPaper());
  EXPECT_EQ(tooLarge.sheet.name, "DIN A3");
  EXPECT_TRUE(movedTo(small, {"4x3", "4 x 3", 102, 76}).lacksPaper());
  const PrinterSetup fitting = movedTo(small, {"long", "lang", 100, 297});
  EXPECT_FALSE(fitting.lacksPaper());
  EXPECT_EQ(fitting.sheet.key, "Custom.100.0x297.0mm");

  PrintQueue large = small;
  large.customPaper->largest.width = large.customPaper->largest.height = 1000;
  EXPECT_EQ(movedTo(large, a3).on(small).sheet, a4);
}

TEST_F(PrinterSetupTest, ADamagedRecordGivesNoPrinter) {
  ASSERT_TRUE(savePrinterSetup(store_, PrinterSetup().on(queue_)));
  for (const std::string_view text :
       {"", "\xff\x01", "paper A4 210", "paper A4 nan 297 1 1 1 1 A4\nportrait\nmargins 0 0 0 0",
        "paper A4 210 297 150 1 150 1 A4\nportrait\nmargins 0 0 0 0",
        "paper A4 210 297 1 1 1 1 A4\nportrait\nmargins 0 0 -1 1e99"}) {
    ASSERT_TRUE(store_.writeRecord("POPr", 129, std::as_bytes(std::span(text)), {}));
    EXPECT_EQ(loadPrinterSetup(store_), PrinterSetup()) << text;
  }
}

}  // namespace
