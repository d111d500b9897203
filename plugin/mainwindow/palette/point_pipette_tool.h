#pragma once

#include "widgets/node.h"

class CommandRegistry;
class MainWorkbench;

/// The command `highlightShadow`: the next click on the preview sets the white, a neutral or the black point.
void addPointPipettes(MainWorkbench& workbench);

/// Its button has a band for each of the three, from the top left to the bottom right.
Node pointPipetteButton(CommandRegistry& commands);
