#pragma once

class MainWorkbench;

/// Sharpening, descreening, grain removal and adaptive contrast.
void wireFilters(MainWorkbench& workbench);
