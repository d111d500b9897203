#include "pipeline/preview/soft_proof.h"

#include "colormanagement/separation/output_preview_table.h"
#include "platform/outcome.h"

SoftProof::SoftProof(const RunOrder& order, unsigned outputChannels)
    : preferences_(order.preferences), space_(order.workingSpace), channels_(outputChannels) {
  problem_ = attempt([&] { table_ = buildOutputPreviewTable(preferences_, space_, channels_); }).reason;
}

bool SoftProof::serves(const RunOrder& order, unsigned outputChannels) const {
  return outputChannels == channels_ && order.preferences == preferences_ && order.workingSpace == space_;
}

void SoftProof::convertRow(ImageView<std::uint8_t> row) const {
  if (table_) applyColorTable(*table_, row, SampleLayout::interleaved);
}
