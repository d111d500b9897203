#pragma once

#include <functional>
#include <string>
#include <vector>

#include "settings/frames/frame_list.h"

// The layers of a frame's selective correction. What can't be done leaves them as they are.

ColorLayer& currentLayer(ColorLayerSet& set);
const ColorLayer& currentLayer(const ColorLayerSet& set);

/// An empty one of six sectors at the end, which becomes the current one.
void addLayer(ColorLayerSet& set);
void deleteCurrentLayer(ColorLayerSet& set);
/// `direction` is -1 or 1.
void moveCurrentLayer(ColorLayerSet& set, int direction);

/// Besides its layers a frame holds a copy of the current one, for those that know of one correction only.
void copyCurrentLayerToFrame(FrameSettings& frame);

/// Tells whether a layer or the automatic changes any colour.
bool hasSelectiveCorrection(const FrameSettings& frame);

/// Changes the names of all masks that the frame names, for whatever correction.
void renameMasks(FrameSettings& frame, const std::function<std::string(const std::string& name)>& nameFor);

/// Does `keepMask` for all of them.
bool keepMasks(FrameSettings frame, TaggedRecordFile& picture, const TaggedRecordFile& offered);

/// The masks that dust removal needs in any of the frames.
std::vector<std::string> dustMaskNames(const FrameList& frames);
/// Those that their layers of colour need.
std::vector<std::string> layerMaskNames(const FrameList& frames);
