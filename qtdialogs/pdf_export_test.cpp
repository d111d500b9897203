/*
 * Exports tiny raw files and checks both outcomes. After a success the pictures are read back with
 * the `pdfimages` tool; after each failure the old target and the raw files must be untouched.
 */
#include "qtdialogs/pdf_export.h"

#include <gmock/gmock.h>

#include <cstdlib>

#include "platform/files/test_files.h"

namespace {

using PdfExportTest = FolderTest;

TEST_F(PdfExportTest, EveryRawFileBecomesAPageAndIsDeleted) {
  const std::string color = put("color", "abcdef"), grey = put("grey", "gh"), pages = at("pages.pdf");
  // Two pixels with 6 bytes make a colour page, two pixels with 2 bytes a grey one.
  const PdfPageNode second{grey.c_str(), 1, 2}, first{color.c_str(), 2, 1, {}, &second};
  ASSERT_TRUE(exportPdf({&first}, {pages.c_str()}));
  EXPECT_FALSE(fileExists(color) || fileExists(grey));

  ASSERT_EQ(std::system(("pdfimages " + at("pages.pdf") + " " + at("page") + " 2>" + at("errors")).c_str()),
            0);
  EXPECT_EQ(readTextFile(at("errors")), "");
  // The raw bytes are blue first, so the pixels abc and def come out as cba and fed.
  EXPECT_THAT(*readTextFile(at("page-000.ppm")), testing::EndsWith("\ncbafed"));
  // PPM has three samples per pixel, so each grey value appears three times.
  EXPECT_THAT(*readTextFile(at("page-001.ppm")), testing::EndsWith("\nggghhh"));
}

TEST_F(PdfExportTest, AFailureLeavesAllFilesAsTheyWere) {
  // Four bytes for 2 x 1 pixels are neither the 2 of grey nor the 6 of colour, so reading the row
  // fails.
  const std::string good = put("good", "abcdef"), cutOff = put("short", "abcd"), missing = at("missing");
  const std::string old = put("old.pdf", "old");
  const PdfPathHolder pdf{old.c_str(), true};
  for (const std::string& bad : {cutOff, missing}) {
    // The bad page is the second, so the failure comes after a good page has been written.
    const PdfPageNode second{bad.c_str(), 2, 1}, first{good.c_str(), 2, 1, {}, &second};
    EXPECT_FALSE(exportPdf({&first}, pdf));
  }
  EXPECT_FALSE(exportPdf({}, pdf));
  const PdfPageNode page{good.c_str(), 2, 1};
  EXPECT_FALSE(exportPdf({&page, [](auto, auto) { return true; }}, pdf));
  EXPECT_EQ(errno, ECANCELED);
  {
    const FullDisk disk(300);
    EXPECT_FALSE(exportPdf({&page}, pdf));
    EXPECT_EQ(errno, EFBIG);
  }
  EXPECT_FALSE(exportPdf({&page}, {old.c_str()}));
  EXPECT_EQ(errno, EEXIST);
  EXPECT_EQ(readTextFile(old), "old");
  EXPECT_TRUE(fileExists(good) && fileExists(cutOff));
}

}  // namespace
