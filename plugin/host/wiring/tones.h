#pragma once

class MainWorkbench;
class ToneTools;

/// The gradation, histogram and expert dialogs. The result lives as long as the workbench.
ToneTools& wireTones(MainWorkbench& workbench);
