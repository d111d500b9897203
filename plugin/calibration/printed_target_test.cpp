/*
 * Paints synthetic scans of a target, measures them and compares the result with colours converted
 * directly by Little CMS. Each case varies one flaw or position of the sheet, and scan() and the
 * expected values both draw on colorOf(), so they agree on what was printed. Cases that can't be
 * measured must give nothing rather than wrong colours.
 */
#include "calibration/printed_target.h"

#include <gtest/gtest.h>
#include <lcms2.h>

#include <cmath>
#include <random>

#include "colormanagement/lcms_handles.h"
#include "colormanagement/profiles/standard_profiles.h"

namespace {

// The grid has 1026 cells, so the last 18 stay bare paper. A tenth of 1008, rounded down, is the
// limit that the cases with 100 and 101 spoilt patches probe from both sides.
constexpr PatchLayout sheetLayout{27, 38, 1008};
constexpr int patchPixels = 12;

/// A scan in Adobe RGB that is just the target, at one pixel an inch.
struct SheetCase {
  const char* name;
  bool isMeasured = true;
  int quarterTurns = 0;  ///< clockwise
  double black = 0.06;
  int spoilt = 0;  ///< patches from the second row on
  bool isMirrored = false, isGrey = false, isBlank = false;
  double frameShift = 0, frameShare = 1;  ///< of its height

  bool isSpoilt(int patch) const {
    // Starting at the second row keeps the marker whole, so only the number of spoilt patches can
    // decide such a case.
    return patch >= sheetLayout.columns && patch < sheetLayout.columns + spoilt;
  }

  Vector3 colorOf(int patch) const {
    if (patch < 4 && !isBlank) return {black, black, black};
    if (patch < 8 || patch >= sheetLayout.count || isBlank) return {0.93, 0.93, 0.95};
    // The seed depends on the patch alone, so repeated calls give the same colour. The unsigned
    // product may wrap round, which is well defined.
    std::minstd_rand random(unsigned(patch) * 2654435761U);
    std::uniform_real_distribution<double> level(0.1, 0.9);
    const Vector3 color{level(random), level(random), level(random)};
    return isGrey ? Vector3{color[0], color[0], color[0]} : color;
  }

  TargetPicture scan() const {
    int width = sheetLayout.columns * patchPixels, height = sheetLayout.rows * patchPixels;
    if (quarterTurns % 2 != 0) std::swap(width, height);
    TargetPicture picture{Image<std::uint16_t>(height, width, 3), {0, 0, double(width), double(height)}};
    for (int i = 0; i < width * height; ++i) {
      const int x = i % width, y = i / width;
      DoublePoint place{(x + 0.5) / width, (y + 0.5) / height};
      // Leads from the scan back to the sheet, a quarter turn at a time. For a sheet turned
      // clockwise, the upper right corner (1, 0) becomes (0, 0), where patch 0 lies.
      for (int turn = 0; turn < quarterTurns; ++turn) place = {place.y, 1 - place.x};
      // Mirroring comes after turning back, so it swaps left and right on the sheet itself.
      if (isMirrored) place.x = 1 - place.x;
      const int patch =
          int(place.y * sheetLayout.rows) * sheetLayout.columns + int(place.x * sheetLayout.columns);
      // A chequerboard with white can't be avoided by measuring a smaller middle. Channels reach
      // 0.9 at most, so half white gives a variance of at least 0.05 squared, 0.0025, above the
      // 0.001 that counts as even.
      const Vector3 color = isSpoilt(patch) && (x + y) % 2 == 0 ? Vector3{1, 1, 1} : colorOf(patch);
      for (int channel = 0; channel < 3; ++channel)
        picture.samples.view().plane(y, channel)[std::size_t(x)] =
            std::uint16_t(65535 * color[std::size_t(channel)]);
    }
    return picture;
  }
};

}  // namespace

TEST(PrintedTarget, IsMeasuredInTheOrderOfPrintingOrRefused) {
  // A mirrored sheet has its marker at the wrong end of the row in either turn. With the last row
  // cut off, the cells drift against the patches, by half a patch at mid-height, and too many
  // become uneven.
  const SheetCase cases[] = {
      {.name = "upright"},
      {.name = "turned right", .quarterTurns = 1},
      {.name = "upside down", .quarterTurns = 2},
      {.name = "turned left", .quarterTurns = 3},
      {.name = "matt black of L* 18", .black = 0.188},
      {.name = "black of 0", .black = 0},
      {.name = "100 spoilt", .spoilt = 100},
      {.name = "101 spoilt", .isMeasured = false, .spoilt = 101},
      {.name = "mirrored", .isMeasured = false, .isMirrored = true},
      {.name = "mirrored, turned", .isMeasured = false, .quarterTurns = 1, .isMirrored = true},
      {.name = "grey", .isMeasured = false, .isGrey = true},
      {.name = "blank", .isMeasured = false, .isBlank = true},
      {.name = "frame beside it", .isMeasured = false, .frameShift = 0.5},
      {.name = "last row cut off", .isMeasured = false, .frameShare = 37 / 38.0}};
  const CblIcmProfile profile = standardProfile(StandardProfile::adobeRgb);
  const LcmsProfile rgb = openColorProfile(profile), lab(cmsCreateLab4Profile(nullptr));
  // Works in floating point and gives plain L*a*b* units, so the expected values don't share the
  // 16-bit rounding and decoding of the tested code.
  const LcmsTransform toLab(cmsCreateTransform(rgb.get(), TYPE_RGB_DBL, lab.get(), TYPE_Lab_DBL, 1, 0));

  for (const SheetCase& sheet : cases) {
    SCOPED_TRACE(sheet.name);
    const TargetPicture picture = sheet.scan();
    const DoubleRect frame{0, sheet.frameShift * picture.area.height, picture.area.width,
                           sheet.frameShare * picture.area.height};
    const auto measured = measureTargetPatchesLab(picture, {frame, 0}, sheetLayout, {profile});
    ASSERT_EQ(measured.has_value(), sheet.isMeasured);
    if (!measured) continue;
    ASSERT_EQ(int(measured->size()), sheetLayout.count);
    double largest = 0;
    for (int patch = 0; const Vector3& found : *measured) {
      // Stays 0 for a spoilt patch, which is what the measurement has to report for it.
      Vector3 expected{};
      if (!sheet.isSpoilt(patch))
        cmsDoTransform(toLab.get(), sheet.colorOf(patch).data(), expected.data(), 1);
      largest = std::max(largest,
                         std::hypot(found[0] - expected[0], found[1] - expected[1], found[2] - expected[2]));
      ++patch;
    }
    // The worst patch counts, not the mean, so a single patch in the wrong place fails the case.
    EXPECT_LT(largest, 0.3);
  }
}
