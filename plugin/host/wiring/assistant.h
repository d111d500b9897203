#pragma once

class MainWorkbench;
class ToneTools;

void wireAssistant(MainWorkbench& workbench, ToneTools& tones);
