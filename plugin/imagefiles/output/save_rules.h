#pragma once

#include <optional>
#include <vector>

#include "imagefiles/output/save_type.h"
#include "imaging/row_source.h"
#include "platform/string_table.h"
#include "settings/color_choices.h"
#include "settings/frames/frame_list.h"

// Which pictures a type of file can hold. The checks answer with the text that says why it can't,
// and with nothing when it can.

std::optional<Text> checkOutputType(EblSaveType type, PixelColor color, int sampleBits);
/// `isOutputRgb` is what the function of that name says of the preferences.
std::optional<Text> checkOutputTypeForFrame(EblSaveType type, const FrameSettings& frame, OutputColor output,
                                            bool isOutputRgb);

/// The types that this installation writes, in the order in which dialogs offer them.
std::vector<EblSaveType> availableSaveTypes();
/// Gives the types that can hold the current frame, or in a batch every frame.
std::vector<EblSaveType> allowedSaveTypes(const FrameList& frames, bool isBatch, OutputColor output,
                                          bool isOutputRgb);
