#pragma once

class MainWorkbench;

/// Dust and scratches, red eyes and cloning.
void wireRetouch(MainWorkbench& workbench);
