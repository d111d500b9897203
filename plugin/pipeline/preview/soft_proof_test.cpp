/*
 * Renders a CMYK order twice, once as delivered ink rows and once as a soft proof on the screen,
 * and compares the two in the middle of each flat patch. The delivered inks are taken back to the
 * working space through the delivery's own profile, so both sides are in comparable colours. A
 * second test checks that a failing run and the preview give the same reason.
 */
#include "colormanagement/transforms/color_transform.h"
#include "pipeline/image_run.h"
#include "pipeline/preview/test_preview.h"

namespace {

class CmykOutput : public PreviewTest {
 protected:
  CmykOutput() {
    order.settings.colors.outputColor = OutputColor::cmyk;
    order.workingSpace = setupWorkingSpace(working);
  }

  RenderedPreview render(unsigned inks) {
    return renderer.render(load(), order, {}, {.softProof = true, .outputChannels = inks}, progress);
  }

  Image<std::uint8_t> deliver() {
    const Rows rows = prepareImageRun(order, progress);
    EXPECT_EQ(rows->format().color, PixelColor::cmyk);
    Image<std::uint8_t> inks(fileHeight, fileWidth, 4);
    rows->read(inks.view());
    return inks;
  }

  /// The mean difference in the middles of the patches, between a channel of delivered rows and the green or
  /// the same channel of the screen.
  static double difference(const Image<std::uint8_t>& rows, int channel, const Bitmap& screen, bool isInk) {
    double sum = 0, count = 0;
    for (int y = patchSide / 2; y < patchRows * patchSide; y += patchSide) {
      for (int x = patchSide / 2; x < fileWidth; x += patchSide, ++count) {
        // The preview has half the file's pixels, so file pixel 100, 60 is found at 50, 30.
        const std::uint8_t* pixel = screen.pixel(x / 2, y / 2);
        // Much ink looks dark, so 255 minus green turns the screen back into an amount: green 55
        // stands for ink 200.
        sum += std::abs(rows.view().plane(y, channel)[x] - (isInk ? 255 - pixel[1] : pixel[channel]));
      }
    }
    return sum / count;
  }

  // Initialised after the base constructor has set workingProfile, and before the constructor's
  // body uses it.
  CblIcmProfile working{order.settings.colors.workingProfile};
  PreviewRenderer renderer;
};

TEST_F(CmykOutput, TheSoftProofShowsWhatTheRowsHold) {
  const Image<std::uint8_t> inks = deliver();
  Image<std::uint8_t> printed(fileHeight, fileWidth, 3);
  ColorTransform(describeDelivery(order).profile, working, RenderingIntent::relativeColorimetric)
      .convert<std::uint8_t>(inks.view(), printed.view(), SampleLayout::linePlanar);
  const RenderedPreview proof = render(0xF);
  for (int channel = 0; channel < 3; ++channel) {
    EXPECT_LT(difference(printed, channel, *proof.screen, false), 1.5);
    // Without this lower bound, a proof that merely repeated the corrected picture could pass.
    EXPECT_GT(difference(printed, channel, *proof.pictures.corrected, false), 3);
  }
  // Each bit of outputChannels admits one ink: 0xF shows all four together, and 1 << 2 = 4 only
  // the third.
  for (int ink = 0; ink < 4; ++ink)
    EXPECT_LT(difference(inks, ink, *render(1U << ink).screen, true), 1.5) << ink;
}

TEST_F(CmykOutput, WithoutItsSeparationTheRunFailsAndThePreviewSaysWhy) {
  order.settings.colors.separation = "gone.ast";
  const Outcome outcome = attempt([&] { deliver(); });
  EXPECT_NE(outcome.reason.find("gone.ast"), std::string::npos);
  EXPECT_EQ(render(0xF).softProofProblem, outcome.reason);
}

}  // namespace
