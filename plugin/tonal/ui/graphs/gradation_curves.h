#pragma once

#include <cstdint>
#include <vector>

#include "settings/frame_settings.h"
#include "tonal/ui/graphs/curve_graph.h"

/// The smooth curve through the seven points of a block, for `CurveGraph::Curve`.
std::vector<double> curveOfBlock(const ChannelCurveBlock& block);
/// The same for a channel of the frame, bent through the frame's fixpoints.
std::vector<double> curveWithFixpoints(const FrameSettings& frame, int channel);

/// Shows the tone curves of a frame with the selected channels on top, and their average over all when all
/// three colours are selected. Handles and marks stay as they are.
void drawGradationCurve(CurveGraph& graph, const FrameSettings& frame, std::uint8_t selection, bool rgbModel);
