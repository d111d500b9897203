#pragma once

#include <gmock/gmock.h>

#include <array>
#include <sstream>

#include "colormanagement/profiles/test_profiles.h"
#include "pipeline/test_orders.h"
#include "print/job/picture_rows.h"
#include "print/job/print_job.h"
#include "print/spooler/test_print_server.h"

using PrintedColor = std::array<int, 3>;

/// An RGB printer whose primaries and tones are far from those of sRGB.
inline CblIcmProfile testPrinterProfile() {
  const LcmsCurve curve(cmsBuildGamma(nullptr, 1.6));
  const std::array<cmsToneCurve*, 3> curves{curve.get(), curve.get(), curve.get()};
  const cmsCIExyYTRIPLE primaries{{0.68, 0.31, 1}, {0.21, 0.71, 1}, {0.14, 0.05, 1}};
  const LcmsProfile profile(cmsCreateRGBProfile(cmsD50_xyY(), &primaries, curves.data()));
  cmsSetProfileVersion(profile.get(), 2.1);
  cmsSetDeviceClass(profile.get(), cmsSigOutputClass);
  return CblIcmProfile(bytesOfProfile(profile.get()));
}

/// Sends samples from 0 to 1 through LittleCMS itself.
inline std::vector<double> convertByLcms(std::vector<double> samples, const CblIcmProfile& from,
                                         const CblIcmProfile& to, RenderingIntent intent = {}) {
  const auto open = [](const CblIcmProfile& profile) {
    const std::vector<std::byte> bytes = profile.readWholeProfile();
    return LcmsProfile(cmsOpenProfileFromMem(bytes.data(), cmsUInt32Number(bytes.size())));
  };
  const LcmsProfile source = open(from), target = open(to);
  const bool givesInks = cmsGetColorSpace(target.get()) == cmsSigCmykData;
  const LcmsTransform transform(cmsCreateTransform(
      source.get(), samples.size() == 4 ? TYPE_CMYK_16 : TYPE_RGB_16, target.get(),
      givesInks ? TYPE_CMYK_16 : TYPE_RGB_16, cmsUInt32Number(intent), cmsFLAGS_NOOPTIMIZE));
  std::array<std::uint16_t, 4> in{}, out{};
  std::ranges::transform(samples, in.begin(), [](double sample) { return std::lround(sample * 65535); });
  cmsDoTransform(transform.get(), in.data(), out.data(), 1);
  samples.resize(givesInks ? 4 : 3);
  for (std::size_t i = 0; i < samples.size(); ++i) samples[i] = out[i] / 65535.0;
  return samples;
}

inline std::vector<double> sharesOf(PrintedColor color) {
  return {color[0] / 255.0, color[1] / 255.0, color[2] / 255.0};
}

MATCHER_P2(IsWithinLevelsOf, levels, shares,
           "is within " + testing::PrintToString(levels) + " levels of " + testing::PrintToString(shares)) {
  for (std::size_t i = 0; i < 3; ++i)
    if (std::abs(arg[i] - std::lround(shares[i] * 255)) > levels) return false;
  return true;
}

/// The base of tests that print to a server of their own.
class PrintTest : public RoadTest {
 protected:
  /// These are the quarters of `quartersFile`, in the order of reading.
  static constexpr std::array<PrintedColor, 4> quarters{
      {{200, 40, 50}, {60, 180, 70}, {30, 70, 190}, {220, 200, 40}}};

  /// Writes a picture of 400 x 200 pixels at 100 ppi, without a profile, and asks for all of it.
  RunOrder quartersOrder(std::string_view name = "quarters.tif") {
    return orderFor(
        paint<std::uint8_t>(400, 200, 3,
                            [](int x, int y, int channel) {
                              return quarters[std::size_t(x / 200 + y / 100 * 2)][std::size_t(channel)];
                            }),
        name);
  }
  std::string quartersFile(std::string_view name = "quarters.tif") { return quartersOrder(name).image.path; }

  static PictureOrders plainOrders() {
    return plainPictureOrders({.colors = {.workingProfile = standardProfilePath(StandardProfile::sRgb)}}, {});
  }
  static PrintJob jobOf(std::vector<Page> pages) {
    return {.pages = std::move(pages), .orderFor = plainOrders()};
  }
  static PageElement pictureAt(const std::string& path, const DoubleRect& frame) {
    return {.frame = frame, .picture = PagePicture{path, frame}};
  }

  Outcome send(const PrintDocument& document) {
    return attempt([&] { printDocument(document, printer_, progress_); });
  }
  /// The first page as the driver got it.
  PrintedRaster print(const PrintDocument& document) {
    const Outcome outcome = send(document);
    EXPECT_TRUE(outcome.isDone()) << outcome.reason;
    return server_.printedPages().at(0);
  }
  /// The colour at a place of the page, which may lie turned on the sheet.
  PrintedColor colorOnPage(const PrintedRaster& raster, double x, double y) const {
    return printer_.isLandscape ? raster.at(y, printer_.sheet.height - x) : raster.at(x, y);
  }

  TestPrintServer server_;
  PrinterSetup printer_ = PrinterSetup().on(readPrintQueue("photo", progress_));
};
