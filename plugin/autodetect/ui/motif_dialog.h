#pragma once

#include <functional>

#include "autodetect/image_automatic.h"
#include "workbench/workbench.h"

/// A frame of the open picture after the image automatic.
using ImageAutomatic = std::function<FrameSettings(const FrameSettings& frame, const AutomaticCall& call)>;

/// Lets the user try, save, delete and choose image types of their own. Gives the chosen type;
/// `motif::custom` after Cancel, without any change, and for values that aren't saved, which the frame keeps.
int runMotifDialog(Workbench& workbench, const ImageAutomatic& automatic);

/// Gives the current frame a type and runs the automatic; `motif::custom` asks for the type first.
void chooseImageType(Workbench& workbench, int type, const ImageAutomatic& automatic,
                     const AutomaticCall& call = {});
