#include "tonal/ui/graphs/gradation_curves.h"

#include <algorithm>

#include "tonal/curve_block.h"
#include "tonal/curve_fixpoints.h"
#include "tonal/spline.h"
#include "tonal/ui/graphs/graph_look.h"

namespace {

constexpr int samples = 256;
constexpr int fineLevels = 65536, finePerLevel = 257;

std::vector<std::uint16_t> sampleFinely(const ChannelCurveBlock& block) {
  std::array<int, 7> inputs{}, outputs{};
  for (std::size_t index = 0; index < inputs.size(); ++index) {
    const CurvePoint point = adjustedCurvePoint(int(index), block);
    inputs[index] = point.input;
    outputs[index] = point.output * finePerLevel;
  }
  std::vector<std::uint16_t> table(samples);
  sampleIntSplineTo16BitTable(inputs, outputs, table);
  return table;
}

std::vector<double> toLevels(const std::vector<std::uint16_t>& table) {
  std::vector<double> levels(table.size());
  std::ranges::transform(table, levels.begin(), [](double fine) { return fine / finePerLevel; });
  return levels;
}

}  // namespace

std::vector<double> curveOfBlock(const ChannelCurveBlock& block) {
  return toLevels(sampleFinely(block));
}

std::vector<double> curveWithFixpoints(const FrameSettings& frame, int channel) {
  std::vector<std::uint16_t> table = sampleFinely(frame.toneBlocks.at(channel));
  const FixpointRange whole{
      .first = 0, .last = samples - 1, .low = 0, .high = fineLevels - 1, .levels = fineLevels};
  loadCurveFixpoints(frame).applyToTable(table, whole, channel);
  return toLevels(table);
}

void drawGradationCurve(CurveGraph& graph, const FrameSettings& frame, std::uint8_t selection,
                        bool rgbModel) {
  std::vector<CurveGraph::Curve> curves;
  const auto add = [&](const ChannelCurveBlock& block, int channel, bool isQuiet) {
    curves.push_back({curveOfBlock(block), graphChannelColor(channel, rgbModel, graph.palette()), isQuiet});
  };
  if (frame.colorMode != FrameColorMode::color) {
    add(frame.toneBlocks[0], 0, false);
  } else {
    for (int channel = 3; channel >= 1; --channel)
      add(frame.toneBlocks[channel], channel, !(selection >> channel & 1));
    std::ranges::stable_partition(curves, &CurveGraph::Curve::isQuiet);
    if ((selection & CurveEdit::allColors) == CurveEdit::allColors) {
      CurveEdit all;
      all.channelSelectionMask = CurveEdit::allColors;
      all.loadWorkingCurveBlock(frame);
      // A colour that lies under the average would only tint its edges.
      const std::vector<double> average = curveOfBlock(all.workingCurveBlock);
      std::erase_if(curves, [&](const CurveGraph::Curve& curve) { return curve.outputs == average; });
      add(all.workingCurveBlock, 0, false);
    }
  }
  graph.setCurves(std::move(curves));
  graph.setReversed(!rgbModel);
}
