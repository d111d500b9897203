/*
 * Builds a table once that shows working-space colours as the output or a press gives them, and
 * applies it to rows; if building fails, the reason is kept instead.
 */
#include "pipeline/preview/soft_proof.h"

#include "colormanagement/profiles/standard_profiles.h"
#include "colormanagement/separation/output_preview_table.h"
#include "platform/outcome.h"

namespace {

ProofingTransforms pressTransforms(const ColorSettings& colors, const PreviewView& view) {
  const std::string& chosen = colors.workingProfile;
  const CblIcmProfile working(chosen.empty() ? standardProfilePath(StandardProfile::sRgb) : chosen);
  // The user's intent governs only the way to the press; the way back is always relative
  // colorimetric.
  return {{working, view.press, view.pressIntent},
          {view.press, working, RenderingIntent::relativeColorimetric}};
}

}  // namespace

SoftProof::SoftProof(const RunOrder& order, const PreviewView& view)
    : colors_(order.settings.colors), space_(order.workingSpace), view_(view) {
  const Outcome built = attempt([&] {
    // A valid press takes precedence over the output.
    table_ = view.press.isValid()
                 ? buildOutputPreviewTable(pressTransforms(colors_, view), view.outputChannels)
                 : buildOutputPreviewTable(colors_, space_, view.outputChannels);
  });
  problem_ = built.reason;
}

bool SoftProof::serves(const RunOrder& order, const PreviewView& view) const {
  // Also true of a proof that failed, so it isn't tried again until something here changes.
  return view.outputChannels == view_.outputChannels && view.press.isSameAs(view_.press) &&
         view.pressIntent == view_.pressIntent && order.settings.colors == colors_ &&
         order.workingSpace == space_;
}

void SoftProof::convertRow(ImageView<std::uint8_t> row) const {
  // Without a table the row stays as it is.
  if (table_) applyColorTable(*table_, row, SampleLayout::interleaved);
}
