#include "imagefiles/image_files.h"
#include "imaging/numbers/scramble.h"
#include "pipeline/preview/soft_proof.h"
#include "print/job/test_prints.h"
#include "print/proof/cmyk_files.h"
#include "print/proof/proof_page.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class ProofTest : public PrintTest {
 protected:
  static constexpr std::array<std::array<int, 4>, 3> patches{
      {{200, 0, 0, 0}, {30, 160, 90, 20}, {0, 0, 0, 128}}};

  ProofTest() {
    EXPECT_TRUE(writeFile(at("ISOtest.icc"), inkProfile().readWholeProfile()));
    writeWedge("MK_TEST.TIF", wedgeInks());
  }

  /// At 127 ppi these are three patches of 20 x 10 mm.
  static Image<std::uint8_t> wedgeInks() {
    return paint<std::uint8_t>(
        300, 50, 4, [](int x, int, int ink) { return patches[std::size_t(x / 100)][std::size_t(ink)]; });
  }
  void writeWedge(const std::string& name, const Image<std::uint8_t>& inks) {
    const Rows rows = rowsOfImage(inks.view(), PixelColor::cmyk, 127);
    EXPECT_TRUE(runImageWriter(EblSaveType::tiff, *rows, {}, {}, at(name), progress_).isDone());
  }

  /// The press prints on a yellowish paper.
  static CblIcmProfile tintedPress() {
    const std::vector<std::byte> bytes = inkProfile().readWholeProfile();
    const LcmsProfile profile(cmsOpenProfileFromMem(bytes.data(), cmsUInt32Number(bytes.size())));
    const cmsCIEXYZ paper{0.85, 0.88, 0.62};
    cmsWriteTag(profile.get(), cmsSigMediaWhitePointTag, &paper);
    return CblIcmProfile(bytesOfProfile(profile.get()));
  }

  PrintJob proofJob(std::vector<Page> pages) {
    PrintJob job = jobOf(std::move(pages));
    EXPECT_TRUE(writeFile(at("printer.icc"), testPrinterProfile().readWholeProfile()));
    job.colors.printerProfile = CblIcmProfile(at("printer.icc"));
    job.proof = loadProofSetup(settings_, folder_.path(), problem_);
    EXPECT_EQ(problem_, "");
    return job;
  }

  ProofSettings settings_{.wedgeName = "MK_TEST.TIF",
                          .referenceName = "ISOtest.icc",
                          .isActive = true,
                          .outputFolder = at("out")};
  std::string problem_;
};

TEST_F(ProofTest, PictureAndWedgeGoThroughThePress) {
  const CblIcmProfile press = tintedPress(), sRgb = standardProfile(StandardProfile::sRgb);
  ASSERT_TRUE(writeFile(at("ISOtest.icc"), press.readWholeProfile()));
  const Page page{printer_.paper(), {pictureAt(quartersFile(), {20, 20, 80, 40})}};
  const DoubleRect& area = page.paper.printable;
  const double left = area.x + area.width / 2 - 30, bottom = area.y + area.height;
  std::vector<PrintedColor> greys;
  for (const bool simulatesPaper : {true, false}) {
    settings_.simulatesPaper = simulatesPaper;
    const PrintedRaster raster = print(documentOf(proofJob({page})));
    const auto isPrintOf = [&](const std::vector<double>& inks) {
      return IsWithinLevelsOf(2, convertByLcms(inks, press, testPrinterProfile(), settings_.proofIntent()));
    };
    EXPECT_THAT(raster.at(40, 30), isPrintOf(convertByLcms(sharesOf(quarters[0]), sRgb, press)));
    EXPECT_THAT(raster.at(80, 50), isPrintOf(convertByLcms(sharesOf(quarters[3]), sRgb, press)));
    for (std::size_t i = 0; i < patches.size(); ++i) {
      const auto [cyan, magenta, yellow, black] = patches[i];
      const auto isPatch = isPrintOf({cyan / 255.0, magenta / 255.0, yellow / 255.0, black / 255.0});
      EXPECT_THAT(raster.at(left + 20 * double(i) + 0.2, bottom - 9.8), isPatch);
      EXPECT_THAT(raster.at(left + 20 * double(i) + 19.8, bottom - 0.2), isPatch);
    }
    for (const auto& [x, y] :
         {std::pair(left - 0.2, bottom - 5), {left + 60.2, bottom - 5}, {left + 5, bottom - 10.2}})
      EXPECT_THAT(raster.at(x, y), testing::Each(255));
    greys.push_back(raster.at(left + 50, bottom - 5));
  }
  EXPECT_LT(greys[0][2], greys[1][2] - 10);
  EXPECT_THAT(server_.options(1), HasSubstr("cm-calibration"));
  EXPECT_THAT(
      outputOfCommand("pdftotext " + server_.document(1) + " -"),
      testing::ContainsRegex("^Datum: [0-9.]{10} mit Brightlane Tessaly\nBild: quarters.tif \\(sRGB.*\\)\n"
                             "Referenzprofil: ISOtest.icc \\(wahrnehmungsgetreu rendern\\)\n"
                             "Proofdrucker: photo mit dem Profil printer.icc \\(absolut"));

  writeDocumentAsPdf(documentOf(proofJob({page})), at("page.pdf"), progress_);
  EXPECT_THAT(outputOfCommand("pdftotext " + at("page.pdf") + " -"), testing::Not(HasSubstr("Datum")));
  const ProofLegend unfinished{"photo", "", [](const std::string&) { return "sRGB"; }};
  EXPECT_THAT(proofAnnotationsOf(page, proofJob({page}).proof, unfinished).labels.back().text,
              HasSubstr("photo mit dem Profil <KEIN> ("));
  PrintJob withoutProfile = proofJob({page});
  withoutProfile.colors.printerProfile = {};
  EXPECT_THAT(send(documentOf(withoutProfile)).reason, HasSubstr("Druckerprofil"));
}

TEST_F(ProofTest, CmykFilesTakeFreeNamesAndGoAfterAFailure) {
  put("out/Tessaly CMYK/quarters.tif", "foreign");
  PageElement turned = pictureAt(quartersFile(), {20, 80, 50.8, 25.4});
  turned.angle = 90;
  const Page page{printer_.paper(), {pictureAt(at("quarters.tif"), {20, 20, 50.8, 25.4}), turned}};
  const std::string inFolder = "cd '" + at("out/Tessaly CMYK") + "' && ";
  for (const bool isCancelled : {true, false}) {
    Progress progress([&](const ProgressState& state) {
      if (state.item == 2) progress.cancel();
    });
    const PrintJob job = proofJob(std::vector(isCancelled ? 2 : 1, page));
    auto files = std::make_shared<CmykFiles>(job.proof);
    if (attempt([&] { printDocument(documentOf(job, files), printer_, progress); }).isDone()) files->keep();
    files.reset();
    EXPECT_EQ(outputOfCommand(inFolder + "ls -A"),
              isCancelled ? "quarters.tif\n" : "quarters.tif\nquarters_1.tif\nquarters_2.tif\n");
  }
  EXPECT_EQ(readTextFile(at("out/Tessaly CMYK/quarters.tif")), "foreign");
  const std::string facts = outputOfCommand(inFolder + "tiffinfo quarters_2.tif 2>&1");
  for (const char* fact : {"Width: 300 Image Length: 600", "Resolution: 300, 300", "Samples/Pixel: 4",
                           "Bits/Sample: 8", "ICC Profile"})
    EXPECT_THAT(facts, HasSubstr(fact));

  settings_.outputFolder = at("quarters.tif");
  EXPECT_THROW(CmykFiles(proofJob({}).proof), WorkFailed);
}

TEST_F(ProofTest, FilesThatCannotBeUsedAreNamedAndSwitchProofingOff) {
  quartersFile("MK_RGB.TIF");
  put("MK_TEXT.TIF");
  writeWedge("MK_NORES.TIF", wedgeInks());
  outputOfCommand("tiffset -u 282 " + at("MK_NORES.TIF") + " 2>&1");
  ASSERT_TRUE(writeFile(at("ISOrgb.icc"), testPrinterProfile().readWholeProfile()));
  for (const std::string name :
       {"MK_RGB.TIF", "MK_TEXT.TIF", "MK_NORES.TIF", "MK_GONE.TIF", "ISOrgb.icc", "ISOgone.icc"}) {
    ProofSettings settings = settings_;
    (name.starts_with("MK") ? settings.wedgeName : settings.referenceName) = name;
    const ProofSetup setup = loadProofSetup(settings, folder_.path(), problem_);
    EXPECT_FALSE(setup.isUsable() || setup.settings.isActive) << name;
    EXPECT_THAT(problem_, HasSubstr(name));
  }
  for (const char* name : {"mk.tif", "MX_TEST.TIF", "MK_TEST.TIFF", "MK.ICM", "IS.ICC", "iso.ICM"}) put(name);
  EXPECT_THAT(listMediaWedges(folder_.path()), ElementsAre("MK_NORES.TIF", "MK_RGB.TIF", "MK_TEST.TIF",
                                                           "MK_TEXT.TIF", "mk.tif", drawnWedgeName));
  EXPECT_THAT(listReferenceProfiles(folder_.path()),
              ElementsAre("ISOrgb.icc", "ISOtest.icc", "iso.ICM", testing::Not(testing::StartsWith("ISO"))));
}

TEST_F(ProofTest, WithoutFilesThereIsADrawnWedgeAndAFreeProfile) {
  ProofSettings settings = withListedNames({}, at("none"));
  settings.isActive = true;
  const ProofSetup setup = loadProofSetup(settings, at("none"), problem_);
  ASSERT_TRUE(setup.isOn()) << problem_;
  EXPECT_EQ(setup.wedge->width, 140);
  const auto patch = [&](int row, int column) {
    std::vector<int> inks;
    for (int ink = 0; ink < 4; ++ink)
      inks.push_back(sampleAt(setup.wedge->inks, column * 70 + 35, row * 70 + 35, ink));
    return inks;
  };
  EXPECT_THAT(patch(0, 9), ElementsAre(255, 0, 0, 0));
  EXPECT_THAT(patch(1, 14), ElementsAre(0, 0, 0, 128));
  EXPECT_THAT(patch(2, 0), ElementsAre(0, 255, 255, 0));
  EXPECT_THAT(patch(2, 16), ElementsAre(128, 102, 102, 0));
}

TEST_F(ProofTest, AScrambledWedgeIsReadBackAndAWideOneIsCut) {
  Image<std::uint8_t> scrambled = wedgeInks();
  for (int y = 0; y < scrambled.rows(); ++y) {
    std::vector<std::uint8_t> pixels;
    for (int i = 0; i < 1200; ++i) pixels.push_back(std::uint8_t(sampleAt(scrambled, i / 4, y, i % 4)));
    scrambleBytes(std::as_writable_bytes(std::span(pixels)), y + 1);
    for (std::size_t i = 0; i < 1200; ++i) scrambled.view().plane(y, int(i % 4))[i / 4] = pixels[i];
  }
  writeWedge("MK_BL.TIF", scrambled);
  EXPECT_EQ(loadMediaWedge(at("MK_BL.TIF")).inks, wedgeInks());

  const Page narrow{{50, 100, {5, 5, 40, 90}}};
  const Page printed = proofAnnotationsOf(narrow, proofJob({}).proof, {});
  EXPECT_EQ(printed.elements.at(0).frame.width, 40);
  EXPECT_NEAR(printed.elements.at(0).picture->rect.x, -5, 1e-9);
  EXPECT_EQ(proofAnnotationsOf(narrow, proofJob({}).proof, {{}, {}, {}, true}).labels.size(),
            printed.labels.size() + 1);
}

TEST_F(ProofTest, ThePreviewShowsThePressAndFollowsTheWorkingSpace) {
  RunOrder order = quartersOrder();
  const PreviewView view{.press = inkProfile()};
  const SoftProof inSRgb(order, view);
  const CblIcmProfile wide = standardProfile(StandardProfile::wideGamut);
  order.settings.colors.workingProfile = wide.getPath();
  EXPECT_FALSE(inSRgb.serves(order, view));
  const SoftProof proof(order, view);
  EXPECT_FALSE(proof.serves(order, {}));

  std::array<std::uint8_t, 4> pixel{0, 255, 0, 255};
  proof.convertRow({pixel.data(), 1, 1, 4});
  const auto printed = convertByLcms(convertByLcms({0, 1, 0}, wide, view.press), view.press, wide,
                                     RenderingIntent::relativeColorimetric);
  EXPECT_GT(printed[0], 0.2);
  EXPECT_THAT((PrintedColor{pixel[0], pixel[1], pixel[2]}), IsWithinLevelsOf(3, printed));
}

TEST_F(ProofTest, SettingsComeBackAndARecordOfAnotherSizeIsIgnored) {
  TaggedRecordFile store;
  ASSERT_EQ(store.open(at("store")), StoreStatus::open);
  const ProofSettings defaults = loadProofSettings(store);
  settings_.adaptation = RenderingIntent::relativeColorimetric;
  settings_.simulatesPaper = false;
  ASSERT_TRUE(saveProofSettings(store, settings_));
  EXPECT_EQ(loadProofSettings(store), settings_);
  ASSERT_TRUE(store.writeRecord("TQPr", 128, std::vector<std::byte>(787, std::byte('x')), {}));
  EXPECT_EQ(loadProofSettings(store), defaults);
}

}  // namespace
