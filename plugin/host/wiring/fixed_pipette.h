#pragma once

class MainWorkbench;
class ToneTools;

/// The panel that is there while measuring points are set.
void wireFixedPipette(MainWorkbench& workbench, ToneTools& tools);
