#pragma once

class MainWorkbench;

/// The global and the selective colour correction, the grey conversion, and the outline of a layer's mask.
void wireColors(MainWorkbench& workbench);
