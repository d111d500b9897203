#pragma once

class MainWorkbench;
class ToneTools;

/// Adds the image-settings window.
void wireImageSettings(MainWorkbench& workbench, ToneTools& tones);
