#include "print/ui/proof/proof_dialogs.h"

#include "colormanagement/profiles/test_profiles.h"
#include "pipeline/test_orders.h"
#include "widgets/dialog_driver.h"
#include "widgets/dialog_items.h"

namespace {

class ProofDialogTest : public RoadTest {
 protected:
  enum Item { active = 1460, wedge = 1462, paperSimulation = 1464, adaptation = 1469 };

  ProofDialogTest() { EXPECT_EQ(store_.open(at("store")), StoreStatus::open); }

  void installFiles() {
    const Image<std::uint8_t> inks(4, 4, 4);
    EXPECT_TRUE(runImageWriter(EblSaveType::tiff, *rowsOfImage(inks.view(), PixelColor::cmyk), {}, {},
                               at("MK1.tif"), progress_)
                    .isDone());
    EXPECT_TRUE(writeFile(at("ISO1.icc"), inkProfile().readWholeProfile()));
  }
  static void run(Proofing& proofing, const std::function<void(CblDialog&)>& act, int end) {
    whenDialogOpens([&](CblDialog& dialog) { act(dialog), click(dialog, end); });
    runProofingSettings(nullptr, proofing);
  }

  TaggedRecordFile store_;
};

TEST_F(ProofDialogTest, ATickIsEnoughAndCancelTakesAllBack) {
  Proofing proofing(store_, folder_.path());
  run(
      proofing, [](CblDialog& dialog) { click(dialog, active); }, okCommand);
  EXPECT_TRUE(proofing.setup().isOn());
  EXPECT_EQ(loadProofSettings(store_).wedgeName, drawnWedgeName);
  ProofSettings none = proofing.setup().settings;
  none.isActive = false;
  none.wedgeName = "MKV20-", none.referenceName = "ISOcoated.icc";
  proofing.change(none, nullptr);

  installFiles();
  run(
      proofing, [](CblDialog& dialog) { click(dialog, active); }, okCommand);
  const ProofSettings chosen = loadProofSettings(store_);
  EXPECT_TRUE(proofing.setup().isOn() && chosen.isActive);
  EXPECT_EQ(chosen.referenceName, "ISO1.icc");

  run(
      proofing,
      [&](CblDialog& dialog) {
        click(dialog, paperSimulation);
        QTest::keyClick(dialog.findItem(adaptation), Qt::Key_Down);
        QTest::keyClick(dialog.findItem(wedge), Qt::Key_Up);
        EXPECT_FALSE(proofing.setup().isOn() || dialog.findItem(active)->isEnabled());
      },
      cancelCommand);
  EXPECT_TRUE(proofing.setup().isOn());
  EXPECT_EQ(loadProofSettings(store_), chosen);

  ASSERT_TRUE(moveFile(at("ISO1.icc"), at("ISO2.icc")));
  whenDialogOpens([](CblDialog& alert) { QTest::keyClick(&alert, Qt::Key_Return); });
  proofing.reload(nullptr);
  EXPECT_FALSE(proofing.setup().isOn() || loadProofSettings(store_).isActive);
  proofing.reload(nullptr);
  EXPECT_EQ(proofing.setup().settings.referenceName, "ISO2.icc");
  ASSERT_TRUE(moveFile(at("ISO2.icc"), at("ISO1.icc")));
  Proofing next(store_, folder_.path());
  next.reload(nullptr);
  EXPECT_EQ(next.setup().settings.referenceName, "ISO1.icc") << "the chosen one counts again";
}

}  // namespace
